/*
 * Pins the arithmetic behind the level lane: how many bars fit, how a track is padded or cut, how
 * samples become a level, and how time is written.
 */
import { expect, test } from 'vitest';
import { barHeight, barsThatFit, elapsedLabel, fitTrack, pushLevel } from './level-track.ts';
import { levelOf } from './microphone.ts';

test('the lane holds as many bars as fit, the newest at its end', () => {
  // With bars of 3 and gaps of 2, a width of 8 holds two: (8 + 2) / 5.
  expect([2, 3, 8, 8000].map(barsThatFit)).toEqual([0, 1, 2, 1600]);
  expect(fitTrack([0.1, 0.2, 0.3], 5)).toEqual([0, 0, 0.1, 0.2, 0.3]);
  expect(fitTrack([0.1, 0.2, 0.3], 2)).toEqual([0.2, 0.3]);
  expect(fitTrack([0.1], 0)).toEqual([]);
  expect(pushLevel(Array<number>(1600).fill(0), 2)).toHaveLength(1600);
  expect(pushLevel([], 2)).toEqual([1]);
  expect([0, 0.5, 1].map(barHeight)).toEqual(['8%', '54%', '100%']);
});

test('silence has no level, and speech doesn’t have to be loud to be seen', () => {
  expect(levelOf(new Uint8Array(0))).toBe(0);
  expect(levelOf(new Uint8Array(4).fill(128))).toBe(0);
  // Each sample is 16 away from 128, which is 0.125, and the gain of 4 makes that 0.5.
  expect(levelOf(new Uint8Array([112, 144, 112, 144]))).toBe(0.5);
  expect(levelOf(new Uint8Array([0, 255]))).toBe(1);
});

test.each([
  [-5, '0:00'],
  [7999, '0:07'],
  [595_000, '9:55'],
  [720_000, '12:00'],
])('%i ms read %s', (ms, label) => {
  expect(elapsedLabel(ms)).toBe(label);
});
