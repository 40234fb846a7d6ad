/*
 * Checks that bytes and their canonical base64 text convert both ways without loss, and that other
 * spellings of the same bytes are turned down.
 */
import { expect, test } from 'vitest';
import { base64ByteLength, base64ToBytes, bytesToBase64, isCanonicalBase64 } from './base64-text.ts';

test.each([
  ['', 0],
  ['QQ==', 1],
  ['QUE=', 2],
  ['QUFB', 3],
  ['+/+/', 3],
])('%j is the one text of %i bytes', (text, bytes) => {
  expect(isCanonicalBase64(text)).toBe(true);
  expect(base64ByteLength(text)).toBe(bytes);
  expect(bytesToBase64(base64ToBytes(text))).toBe(text);
});

// In "QR==" the digit R is 17, binary 010001; its low four bits belong to no byte, so they must be
// zero.
test.each(['QR==', 'QUF=', 'QQ=', 'Q===', '====', 'QQ', 'Q=Q=', 'QUFB\n', 'QU\nB', '-_-_', 'ЯЯЯЯ'])(
  '%j is not canonical',
  (text) => {
    expect(isCanonicalBase64(text)).toBe(false);
  },
);

test('a file larger than one slice keeps every byte', () => {
  // Makes three full slices of 32,768 bytes and a rest of 1,697, so a byte lost or doubled at a
  // seam would show.
  const bytes = Uint8Array.from({ length: 100_001 }, (_, index) => index * 7);
  const text = bytesToBase64(bytes);
  expect(base64ByteLength(text)).toBe(bytes.length);
  expect(base64ToBytes(text).every((byte, index) => byte === bytes[index])).toBe(true);
});
