/*
 * Feeds `attachedFileOf` various metadata: a complete reference comes back without extra fields
 * such as `size`, and an incomplete or absent one gives null.
 */
import { expect, test } from 'vitest';
import { attachedFileOf } from './tool-names.ts';

test.each([
  [{ libraryFile: { fileId: 'fil_1', name: 'план.docx', size: 3 } }, { fileId: 'fil_1', name: 'план.docx' }],
  [{ libraryFile: { fileId: '', name: 'план.docx' } }, null],
  [{ libraryFile: { fileId: 'fil_1' } }, null],
  [{}, null],
  [undefined, null],
])('a call with the metadata %j took the file %j', (metadata, file) => {
  expect(attachedFileOf(metadata)).toEqual(file);
});
