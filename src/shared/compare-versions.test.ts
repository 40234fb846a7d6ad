/*
 * Checks the ranking of versions both ways round, so that swapped arguments must give the opposite
 * sign, and that build data and leading zeros don't count.
 */
import { expect, test } from 'vitest';
import { compareVersions } from './compare-versions.ts';

test.each([
  ['1.2.10', '1.2.9'],
  ['2.0.0', '1.9.9'],
  ['1.2.3', '1.2.3-beta.2'],
  ['1.2.3-beta.10', '1.2.3-beta.9'],
  ['1.2.3-alpha', '1.2.3-1'],
  ['1.2.3-beta.1', '1.2.3-beta'],
  ['1.2.3-beta', '1.2.3-Beta'],
  ['1.2.3-a..b', '1.2.3-a.1.b'],
])('%s is newer than %s', (newer, older) => {
  expect([compareVersions(newer, older), compareVersions(older, newer)]).toEqual([1, -1]);
});

test.each([
  [' 1.2.3+build 7', '1.2.3'],
  ['01.2.3-rc.01', '1.2.3-rc.1'],
])('%s ranks with %s', (one, other) => {
  expect(compareVersions(one, other)).toBe(0);
});

test.each(['', '1.2', 'v1.2.3', '1.2.3.4', '1.2.3-', '1.2.3-бета'])('%j is no version', (text) => {
  // One unreadable text is enough for null, on whichever side it stands.
  expect([compareVersions(text, '1.2.3'), compareVersions('1.2.3', text)]).toEqual([null, null]);
});
