import { execFileSync } from 'node:child_process';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { resolveEngineBinary, ripgrepFileName } from './engine-executable.ts';

test('a developer may name another engine, a packaged build runs its own', () => {
  const input = { resourcesPath: '/orvanta', overridePath: '/mine/engine', platform: 'linux', arch: 'none' } as const;
  const ripgrepDir = '/orvanta/ripgrep';
  const own = { path: '/orvanta/opencode', overrideActive: false, ripgrepDir };
  expect(resolveEngineBinary({ ...input, packaged: true })).toEqual(own);
  expect(resolveEngineBinary({ ...input, packaged: false, overridePath: '' })).toEqual(own);
  const named = { path: '/mine/engine', overrideActive: true, ripgrepDir };
  expect(resolveEngineBinary({ ...input, packaged: false })).toEqual(named);

  const windows = { packaged: true, resourcesPath: 'C:\\Orvanta\\resources', platform: 'win32' } as const;
  expect(resolveEngineBinary(windows)).toEqual({
    path: 'C:\\Orvanta\\resources\\opencode.exe',
    overrideActive: false,
    ripgrepDir: 'C:\\Orvanta\\resources\\ripgrep',
  });
});

test('a development run has the search program of the installed packages', () => {
  const { ripgrepDir } = resolveEngineBinary({ packaged: false, resourcesPath: '/nowhere' });
  const version = execFileSync(join(ripgrepDir, ripgrepFileName(process.platform)), ['--version'], {
    encoding: 'utf8',
  });
  expect(version).toMatch(/^ripgrep \d/);
});
