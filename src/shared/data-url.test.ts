/*
 * Checks which media type and bytes come out of a data address, and which addresses give null.
 */
import { expect, test } from 'vitest';
import { decodeDataUrl, PICTURE_DATA_URL_LIMIT } from './data-url.ts';

test.each([
  ['data:image/PNG;base64,AAH/', 'image/png', [0, 1, 255]],
  ['data:image/png;name=a;base64,AA\r\nH/\n', 'image/png', [0, 1, 255]],
  ['data:,a%20b', 'application/octet-stream', [97, 32, 98]],
  ['data:;base64,', 'application/octet-stream', []],
  ['data: text/plain ;charset=utf-8,%D1%8F,\nя', 'text/plain', [0xd1, 0x8f, 44, 10, 0xd1, 0x8f]],
])('%j holds %s', (url, mime, bytes) => {
  expect(decodeDataUrl(url)).toEqual({ mime, bytes: new Uint8Array(bytes) });
});

test.each(['', 'data:image/png;base64', 'https://a.example/,', 'data:;base64,?', 'data:,%E2%8'])(
  '%j holds nothing',
  (url) => {
    expect(decodeDataUrl(url)).toBeNull();
  },
);

// Base64 takes four characters for three bytes: 52,428,800 bytes need 69,905,067 characters,
// rounded up, and the 64 of overhead make 69,905,131.
test('a picture as large as a library file fits', () => {
  expect(PICTURE_DATA_URL_LIMIT).toBe(69_905_131);
});
