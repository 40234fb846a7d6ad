/*
 * Runs rejectRecording over a table of sizes, lengths and types, with values on both sides of both
 * upper limits.
 */
import { expect, test } from 'vitest';
import { rejectRecording } from './check-recording.ts';

const WEBM = 'audio/webm;codecs=opus';

// The fifth row breaks two rules at once and pins that the type is reported before the length.
test.each([
  [0, 1000, WEBM, 'empty'],
  [100, 0, WEBM, 'empty'],
  [100, 1000, WEBM, null],
  [100, 1000, 'AUDIO/OGG', null],
  [100, 600_001, 'audio/aac', 'unsupported_type'],
  [100, 600_000, WEBM, null],
  [100, 600_001, WEBM, 'too_long'],
  [4_800_000, 1000, WEBM, null],
  [4_800_001, 1000, WEBM, 'too_large'],
])('of %i bytes, %i ms and the type %s: %s', (byteLength, durationMs, mime, rejection) => {
  expect(rejectRecording({ byteLength, durationMs, mime })).toBe(rejection);
});
