import { expect, test } from 'vitest';
import { engineDirectories } from './engine-directories.ts';
import { buildEngineEnv } from './engine-env.ts';

const input = { directories: engineDirectories('/account/engine'), home: '/home/anna', serverPassword: 'secret' };

test.each([
  ['D:\\Windows', 'D:\\Windows'],
  [undefined, 'C:\\Windows'],
  ['Windows', 'C:\\Windows'],
  ['C:\\Windows;C:\\Elsewhere', 'C:\\Windows'],
])('on Windows, the system folder %s is taken as %s', (systemRoot, settled) => {
  const { SystemRoot, PATH } = buildEngineEnv({ ...input, platform: 'win32', systemRoot, ripgrepDir: 'ripgrep' });
  expect(SystemRoot).toBe(settled);
  expect(PATH).toBe(
    ['\\System32', '', '\\System32\\Wbem', '\\System32\\WindowsPowerShell\\v1.0'].map((at) => settled + at).join(';'),
  );
});

test.each([
  ['linux', '/orvanta/ripgrep', true],
  ['linux', '/with:colon/ripgrep', false],
  ['darwin', 'orvanta/ripgrep', false],
  ['win32', 'C:\\Orvanta\\ripgrep', true],
  ['win32', '\\\\server\\Orvanta\\ripgrep', true],
  ['win32', 'C:\\with;semicolon', false],
  ['win32', '/orvanta/ripgrep', false],
] as const)('on %s, the search program in %s is found: %s', (platform, ripgrepDir, found) => {
  const { PATH } = buildEngineEnv({ ...input, platform, ripgrepDir });
  const without = buildEngineEnv({ ...input, platform, ripgrepDir: '' }).PATH;
  expect(PATH).toBe(found ? `${ripgrepDir}${platform === 'win32' ? ';' : ':'}${without}` : without);
});

test('the engine is told nothing of the environment that the application runs in', () => {
  process.env.HTTPS_PROXY = 'http://anna:password@proxy';
  const env = buildEngineEnv({ ...input, platform: 'linux', ripgrepDir: '/rg' });
  delete process.env.HTTPS_PROXY;
  const inherited = Object.keys(env).filter((name) => !/^(OPENCODE|XDG|npm_config)_/.test(name));
  expect(inherited).toEqual(['HOME', 'TMPDIR', 'PATH']);
});
