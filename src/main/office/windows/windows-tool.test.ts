/*
 * Runs the registry reader against a shell script that takes the place of reg.exe under a
 * temporary SystemRoot. The script prints the key it was given as the value's data, in code page
 * 866, so one read shows both that arguments arrive untouched and that the output is decoded.
 */
import { chmodSync, mkdirSync, mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, expect, test, vi } from 'vitest';
import { createWindowsRegistry } from './windows-registry.ts';
import { windowsTool } from './windows-tool.ts';

afterEach(() => vi.unstubAllEnvs());

/** "    (по умолчанию)    REG_SZ    D:\Мои $1\blender.exe", in the code page of a Russian console. */
const ANSWER = String.raw`printf '    (\257\256 \343\254\256\253\347\240\255\250\356)    REG_SZ    D:\\\214\256\250 %s\r\n' "$2"`;

test('a program of the system gets its arguments as they are, and is read in the code page of its console', async () => {
  const root = mkdtempSync(join(tmpdir(), 'Windows '));
  mkdirSync(join(root, 'System32'));
  const file = join(root, 'System32', 'reg.exe');
  writeFileSync(file, `#!/bin/sh\n[ "$1" = query ] || exit 1\n${ANSWER}\n`);
  chmodSync(file, 0o700);
  vi.stubEnv('SystemRoot', root);
  const registry = createWindowsRegistry(windowsTool('reg'));
  expect(await registry.read('$HOME "and" more')).toBe('D:\\Мои $HOME "and" more');
  await expect(registry.write('key', 'value')).rejects.toThrow();
  // `windowsTool` fixes the program's path when it is called, so a new tool is needed after this
  // change. ENOENT is a string and no exit code, so `read` throws instead of giving null.
  vi.stubEnv('SystemRoot', join(root, 'gone'));
  await expect(createWindowsRegistry(windowsTool('reg')).read('key')).rejects.toThrow('ENOENT');
});
