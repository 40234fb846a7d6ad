/*
 * Checks that a remembered folder moves to the front of the stored list, where text of the wrong
 * shape counts as empty, non-strings and repeats drop out, and the seventh entry falls off.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { rememberFolder } from './recent-folders.ts';

test.each([
  [null, ['/new']],
  ['{"damaged": true}', ['/new']],
  ['["/a", 7, "/new", "/b"]', ['/new', '/a', '/b']],
  ['["/1", "/2", "/3", "/4", "/5", "/6"]', ['/new', '/1', '/2', '/3', '/4', '/5']],
])('of the folders %s and a new one stay %j', (stored, remembered) => {
  const setItem = vi.fn();
  vi.stubGlobal('localStorage', { getItem: () => stored, setItem });
  onTestFinished(() => void vi.unstubAllGlobals());
  rememberFolder('/new');
  expect(setItem.mock.calls).toEqual([['orvanta.recent-folders', JSON.stringify(remembered)]]);
});
