/*
 * Checks the sizes read from the bytes of data URLs against what the browser itself makes of the
 * same pictures, then the answers for cut or broken data, and last the frames worked out from a
 * size and a height limit.
 */
import { expect, test } from 'vitest';
import { drawnPhoto, drawnPicture } from '../testing/drawn-picture.ts';
import { imageSize, thumbnailBox } from './picture-size.ts';

const PNG = drawnPicture(640, 480);
/**
 * Counts the characters before the base64 digits, so slices below can be given in digits.
 */
const BYTE = 'data:image/png;base64,'.length;

test.each([
  ['PNG', PNG],
  ['GIF', 'data:image/gif;base64,R0lGODlhAgADAIAAAAAAAP///yH5BAAAAAAALAAAAAACAAMAAAICRF4AOw=='],
  ['JPEG', drawnPicture(1000, 700, 'image/jpeg')],
  ['upright photo', drawnPhoto(400, 300, 6)],
  ['upright photo of another camera', drawnPhoto(400, 300, 8, 'MM')],
  ['photo upside down', drawnPhoto(400, 300, 3)],
  ['WebP', drawnPicture(333, 222, 'image/webp', 0.5)],
  ['lossless WebP', drawnPicture(333, 222, 'image/webp', 1)],
])('the size of a %s is what the browser will draw', async (_kind, url) => {
  const image = new Image();
  image.src = url;
  // Natural sizes are 0 until the image has loaded, and they already include the turn a photo asks
  // for.
  await image.decode();
  expect(imageSize(url)).toEqual({ width: image.naturalWidth, height: image.naturalHeight });
});

test('the size is known from the beginning, and unknown where that is broken', () => {
  // Of 43 digits 40 are used, which make 30 bytes; width and height end at byte 24. The 20 digits
  // below make 15 bytes, too few.
  expect(imageSize(PNG.slice(0, BYTE + 43))).toEqual({ width: 640, height: 480 });
  const sizes = [
    PNG.slice(0, BYTE + 20),
    'data:image/png;base64,????',
    'data:image/png,abcd',
    'https://example.org/a.png',
    // No width.
    `data:image/png;base64,${btoa('\x89PNG\r\n\x1a\n\0\0\0\rIHDR\0\0\0\0\0\0\0\x01')}`,
    // A segment that begins nowhere.
    `data:image/jpeg;base64,${btoa('\xff\xd8\xff\xe0\0\x02\x01\x02\x03\x04')}`,
  ].map(imageSize);
  expect(new Set(sizes)).toEqual(new Set([null]));
});

// In the second row the height of 10 is below the limit, so the width stays 1000 and only the
// height is raised to 48. In the third the width shrinks to 1 and is raised.
test.each([
  [{ width: 1000, height: 500 }, 200, { width: 400, height: 200 }],
  [{ width: 1000, height: 10 }, 120, { width: 1000, height: 48 }],
  [{ width: 10, height: 1000 }, 120, { width: 48, height: 120 }],
  [null, 120, { width: 120, height: 120 }],
])('a picture of %j under %i px has a frame of %j', (size, limit, box) => {
  expect(thumbnailBox(size, limit)).toEqual(box);
});
