/*
 * Checks that code read in growing prefixes ends up coloured like code read at once.
 */
import { python } from '@codemirror/legacy-modes/mode/python';
import { expect, test } from 'vitest';
import { createCodeReader } from './read-code.ts';

const CODE = `def growth(plan):\n    """Рост\n\n    к плану."""\n    return 1  # итог\n`.repeat(30);

test('growing code is coloured as if it had come at once, and its finished lines are not read again', () => {
  const read = createCodeReader(python);
  let earlier = read('');
  for (let length = 1; length <= CODE.length; length += 7) {
    const chunks = read(CODE.slice(0, length));
    // The last chunk is still growing; those before it must be the same objects, not equal copies.
    for (const [index, chunk] of earlier.slice(0, -1).entries()) expect(chunks[index]).toBe(chunk);
    earlier = chunks;
  }
  const chunks = read(CODE);
  expect(chunks).toEqual(createCodeReader(python)(CODE));
  expect(
    chunks
      .flat()
      .map(({ text }) => text)
      .join(''),
  ).toBe(CODE);
  // The string's colour lasts across the empty line, and the indentation after it joins its piece.
  expect(chunks.flat()).toContainEqual({ text: '"""Рост\n\n    к плану."""\n    ', tint: 'text-code-string' });
});
