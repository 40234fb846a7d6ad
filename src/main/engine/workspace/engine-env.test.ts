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
  const { SystemRoot, PATH } = buildEngineEnv({ ...input, platform: 'win32', systemRoot });
  expect(SystemRoot).toBe(settled);
  expect(PATH).toBe(
    ['\\System32', '', '\\System32\\Wbem', '\\System32\\WindowsPowerShell\\v1.0'].map((at) => settled + at).join(';'),
  );
});
