/*
 * Checks the condition language by printing parsed trees with explicit brackets, so that the
 * binding of operators can be read off a string. Refused sources are compared by their full
 * message, and the last test makes sure that very long input still gets an answer.
 */
import { expect, test } from 'vitest';
import { exprRefs, parseCondition, type SliceExpression } from './slice-condition.ts';

/** With brackets around everything that binds together. */
function told(node: SliceExpression): string {
  // JSON quoting keeps the string "3" distinct from the number 3 in the output.
  if (node.k === 'num' || node.k === 'str') return JSON.stringify(node.v);
  if (node.k === 'ref') return node.ref.text;
  return node.k === 'bin' ? `(${told(node.l)} ${node.op} ${told(node.r)})` : `(${node.k} ${told(node.e)})`;
}

// The last row also covers escapes: a backslash just keeps the character after it, so \n within
// quotes is the letter n and not a line break.
test.each([
  ["a.x > 10 AND NOT b.y == 'да'", '((a.x > 10) and (not (b.y = "да")))'],
  ['a.x >= -(b.y + 1) * 2', '(a.x >= ((neg (b.y + 1)) * 2))'],
  ['a or b and c or d', '((a or (b and c)) or d)'],
  ['a[0] - 2.5 - --3 != "\\"\\n"', '(((a[0] - 2.5) - (neg (neg 3))) != "\\"n")'],
])('%s binds as people read it', (source, bound) => {
  const condition = parseCondition(source);
  expect(condition.ok && told(condition.expr)).toBe(bound);
});

test.each([
  ['a < b < c', 'unexpected "<"'],
  ['a.x >', 'unexpected end of condition'],
  ['', 'unexpected end of condition'],
  ['(a.x > 1', 'missing ")"'],
  ['and', 'unexpected "and"'],
  ['a == == b', 'unexpected "="'],
  [
    'a > выручка > 1',
    'unexpected character at 3: "выручка > "; names in references must be latin, so give a non-latin group column an alias with "as"',
  ],
])('%j is refused: %s', (source, error) => {
  expect(parseCondition(source)).toEqual({ ok: false, error: `condition ${JSON.stringify(source)}: ${error}` });
});

test('a very long condition is answered, too', () => {
  // A sum of 20,000 terms nests that deep on its left side, so exprRefs would exhaust the call
  // stack if it recursed. The row numbers also prove the order from left to right.
  const rows = Array.from({ length: 20_000 }, (_, row) => row);
  const sum = parseCondition(rows.map((row) => `a[${row}]`).join(' + '));
  expect(sum.ok && exprRefs(sum.expr).map(({ row }) => row)).toEqual(rows);
  // Brackets do recurse in the parser. Running out of tokens and running out of stack both throw
  // inside parseCondition, which turns them into a refusal.
  expect(parseCondition('('.repeat(20_000)).ok).toBe(false);
});
