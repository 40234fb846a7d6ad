/*
 * Lays empty files where findBlender looks and deletes each winner in turn, so every search has to
 * fall through to the next place in the order.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { expect, test } from 'vitest';
import { findBlender } from './find-blender.ts';

test('of several places the newest installation counts, then who opens scenes, then the store', async () => {
  const root = mkdtempSync(join(tmpdir(), 'programs '));
  const put = (...path: string[]) => {
    const file = join(root, ...path);
    mkdirSync(dirname(file), { recursive: true });
    writeFileSync(file, '');
    return file;
  };
  const store = put('local', 'Microsoft', 'WindowsApps', 'blender-launcher.exe');
  const opener = put('Свои программы', 'blender.exe');
  const older = put('64', 'Blender Foundation', 'Blender 5.9', 'blender.exe');
  // Compared as text, 5.10 would lose to 5.9. By rank it is 5 * 1000 + 10 = 5010 against 5009,
  // even though the two lie under different roots.
  const newer = put('32', 'Blender Foundation', 'Blender 5.10', 'blender.exe');
  // Uninstalled, but for its folder.
  mkdirSync(join(root, '64', 'Blender Foundation', 'Blender 6.0'));
  const env = {
    ProgramW6432: join(root, '64'),
    ProgramFiles: join(root, '64'),
    'ProgramFiles(x86)': join(root, '32'),
    LOCALAPPDATA: join(root, 'local'),
  };
  // This launcher is never created: the search swaps the last part of the path for blender.exe,
  // which does exist beside it.
  let command = `"${join(dirname(opener), 'blender-launcher.exe')}" "%1"`;
  const registry = {
    read: async (key: string) =>
      ({ 'HKCR\\.blend': 'blendfile', 'HKCR\\blendfile\\shell\\open\\command': command })[key] ?? null,
  };
  const found = async () => (await findBlender({ env, registry }))?.path;

  for (const expected of [newer, older, opener]) {
    expect(await found()).toBe(expected);
    rmSync(expected);
  }
  expect(await found()).toBe(store);
  put('Свои программы', 'blender.exe');
  // Without quotes the path must be cut after .exe, not at the first blank, as its folders have
  // blanks in their names.
  command = `${join(dirname(opener), 'blender-launcher.exe')} "%1"`;
  expect(await found()).toBe(opener);
  rmSync(root, { recursive: true });
  expect(await found()).toBeUndefined();
});
