/*
 * Checks that admitImages stops reading whole files once the places are taken, and gives each
 * refusal reason once however many files it applies to.
 */
import { expect, test } from 'vitest';
import { admitImages } from './report-images.ts';

test('of a folder full of pictures only those that have a place are read whole', async () => {
  let readWhole = 0;
  // Counts whole reads only: slice() returns a plain Blob, whose arrayBuffer isn't this override.
  class Picture extends File {
    override arrayBuffer() {
      readWhole += 1;
      return super.arrayBuffer();
    }
  }
  const folder = Array.from({ length: 50 }, (_, index) => new Picture(['GIF89a', `${index}`], `${index}.gif`));
  const { pictures, refusals } = await admitImages(2, [new File(['text'], 'notes.gif'), ...folder]);
  expect(await Promise.all(pictures.map((picture) => picture.text()))).toEqual(['GIF89a0', 'GIF89a1', 'GIF89a2']);
  expect(refusals).toEqual(['not_image', 'too_many']);
  expect(readWhole).toBe(3);
});
