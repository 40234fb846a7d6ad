/*
 * Covers how a single reference is read and how a text with placeholders is split. The second part
 * compares parts and errors together, since a bad placeholder must both show a dash to the reader
 * and explain itself to the author.
 */
import { expect, test } from 'vitest';
import { parseSliceRef, textParts } from './slice-references.ts';

test.each([
  ['s', { slice: 's' }],
  [' sales.total ', { slice: 'sales', column: 'total' }],
  ['s[2]', { slice: 's', row: 2 }],
  ['s.total[-1]', { slice: 's', column: 'total', row: -1 }],
])('%j names a value', (text, ref) => {
  // The text is kept as written except for the spaces around it.
  expect(parseSliceRef(text)).toEqual({ ...ref, text: text.trim() });
});

// A reference has to fill the whole text: a digit in front, a third name, a row that is no number
// or a space before the bracket all refuse it.
test.each(['', 'выручка', '2s', 's.', 's.a.b', 's[a]', 's[1] x', 's [1]'])('%j names none', (text) => {
  expect(parseSliceRef(text)).toBeNull();
});

/**
 * Written out and not imported, so that a change to the hint has to be made here, too.
 */
const HINT = '; names in references must be latin, so give a non-latin group column an alias with "as"';

test('a text is split at the values it names, and its author told what can’t be shown', () => {
  const ref = { slice: 's', column: 'x', text: 's.x' };
  expect(textParts('Итог {{ s.x }}{{s.x}} ₽')).toEqual({
    parts: [{ text: 'Итог ' }, { ref }, { ref }, { text: ' ₽' }],
    errors: [],
  });
  // The two placeholders fail for different reasons: the slash gets the advice on arithmetic, the
  // Cyrillic name the hint on latin names.
  expect(textParts('{{s.x / 2}} и {{выручка}}')).toEqual({
    parts: [{ text: '—' }, { text: ' и ' }, { text: '—' }],
    errors: [
      '{{s.x / 2}}: arithmetic inside {{…}} is not computed, the reader would see it raw; compute the number in a slice (a measure with "share": true gives a percent of the total) and reference it as {{slice.measure[row]}}',
      `{{выручка}} is not a slice reference; use {{slice}}, {{slice.column}} or {{slice.column[row]}}${HINT}`,
    ],
  });
  // The pairs stand the wrong way round, so no placeholder matches and the braces remain in the
  // text.
  expect(textParts('}} и {{').errors).toEqual([
    'unpaired "{{" or "}}" — braces inside braces or a lone pair — would be shown raw; write each number as one {{slice.measure[row]}} and no other double braces',
  ]);
});
