/*
 * Checks how paths are resolved through links, whole and broken, and beyond the point where they
 * exist, then how `isSandbox` uses that to compare places.
 */
import { mkdirSync, mkdtempSync, realpathSync, symlinkSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, relative } from 'node:path';
import { expect, test } from 'vitest';
import { isSandbox, resolveDeepest } from './real-place.ts';

/**
 * The temporary directory may itself lie behind a link; without its real path the expected values
 * would differ from the resolved ones.
 */
const root = realpathSync(mkdtempSync(join(tmpdir(), 'orvanta-resolve-')));
mkdirSync(join(root, 'chats', 'x1'), { recursive: true });
mkdirSync(join(root, 'chats-old'));
symlinkSync(join(root, 'chats'), join(root, 'link'));
symlinkSync(join(root, 'gone'), join(root, 'broken'));

test('links are followed as far as the path exists', () => {
  expect(resolveDeepest(join(root, 'link', 'x1'))).toBe(join(root, 'chats', 'x1'));
  expect(resolveDeepest(join(root, 'link', 'new', 'a.txt'))).toBe(join(root, 'chats', 'new', 'a.txt'));
  // The link's target is missing, so the link counts as missing too and keeps its own name.
  expect(resolveDeepest(join(root, 'broken', 'a.txt'))).toBe(join(root, 'broken', 'a.txt'));
  expect(resolveDeepest(relative(process.cwd(), root))).toBe(root);
  // With nothing found up to the root of the disk, the absolute path comes back, its `..` already
  // folded.
  expect(resolveDeepest('Q:\\none\\..\\a.txt', 'win32')).toBe('Q:\\a.txt');
});

test('a sandbox lies below the folder of the chats, whatever leads there', async () => {
  const chats = join(root, 'chats');
  const inside = [join(chats, 'x1'), join(root, 'link', 'x1'), join(chats, 'deleted', 'deep')];
  // `chats-old` begins with the same letters as `chats`, so a comparison without the separator
  // would let it in.
  const outside = [chats, join(root, 'link'), join(root, 'chats-old'), join(chats, '..', 'other'), root];
  for (const directory of inside)
    expect([directory, await isSandbox(join(root, 'link'), directory)]).toEqual([directory, true]);
  for (const directory of outside) expect([directory, await isSandbox(chats, directory)]).toEqual([directory, false]);
});
