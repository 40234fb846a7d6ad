/*
 * Feeds given names and picture types to `imageFileName` and compares the whole proposed name,
 * with the fallback for names that leave nothing usable.
 */
import { expect, test } from 'vitest';
import { imageFileName } from './image-file-name.ts';

test.each([
  ['Снимок.JPG', 'image/jpeg', 'Снимок.JPG'],
  ['photo.png', 'image/jpeg', 'photo.png.jpg'],
  ['.png', 'image/png', 'png.png'],
  ['/home/anna/вид', 'image/webp', 'вид.webp'],
  ['?*<>', 'image/png', 'Картинка.png'],
  ['', 'image/gif', 'Картинка.gif'],
] as const)('%j of the type %s is proposed as %j', (given, type, name) => {
  expect(imageFileName(given, type)).toBe(name);
});
