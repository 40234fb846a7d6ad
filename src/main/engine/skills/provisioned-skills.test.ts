/*
 * Tries skillsOutOfDate with one skill on disk, of hash 1, against different offers, seen names
 * and switches.
 */
import { expect, test } from 'vitest';
import { skillsOutOfDate } from './provisioned-skills.ts';

const onDisk = [{ name: 'a', hash: '1' }];
const a = { name: 'a', contentHash: '1' };
const b = { name: 'b', contentHash: '2' };

// Each row gives the offer, the names seen before and the expected answer. An offered b that was
// seen but isn't on disk counts as tried, hence false.
test.each([
  ['nothing has changed', [a], ['a'], false],
  ['a skill is new', [a, b], ['a'], true],
  ['a new skill is switched off', [a, { ...b, name: 'off' }], ['a'], false],
  ['a skill could not be written last time', [a, b], ['a', 'b'], false],
  ['a skill was taken away', [], ['a'], true],
  ['a skill was replaced under its name', [{ ...a, contentHash: '3' }], ['a'], true],
  ['the server does not say what a skill holds', [{ ...a, contentHash: null }], ['a'], false],
])('%s', (_, offered, seen, outOfDate) => {
  expect(skillsOutOfDate(onDisk, offered, (name) => name !== 'off', new Set(seen))).toBe(outOfDate);
});

test('a skill on disk that was switched off', () => {
  expect(skillsOutOfDate(onDisk, [a], () => false, new Set(['a']))).toBe(true);
});
