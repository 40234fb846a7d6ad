import { expect, test } from 'vitest';
import { z } from 'zod';
import { numbersFromText } from './numbers-from-text.ts';

const schema = z.object({
  slices: z.record(z.string(), z.object({ limit: z.int(), label: z.string().optional() })).optional(),
  cells: z.array(z.union([z.number(), z.object({ size: z.number() })])).optional(),
});

test('numbers written as text are read where the form wants numbers', () => {
  const input = { slices: { s: { limit: ' 20', label: '5' } }, cells: ['1\u00a0200,5', { size: '-3.50' }, 7] };
  const before = JSON.stringify(input);
  const { result, repaired } = numbersFromText(schema, input);
  expect(result.data).toEqual({ slices: { s: { limit: 20, label: '5' } }, cells: [1200.5, { size: -3.5 }, 7] });
  expect(repaired).toEqual([
    'slices.s.limit: the number was written as text " 20"; read it as 20',
    'cells[0]: the number was written as text "1\u00a0200,5"; read it as 1200.5',
    'cells[1].size: the number was written as text "-3.50"; read it as -3.5',
  ]);
  expect(JSON.stringify(input)).toBe(before);
});

test.each(['5%', '1e3', '1,200,000', '5 ₽', '', '9'.repeat(400)])('%j is no number', (text) => {
  const { result, repaired } = numbersFromText(schema, { cells: [text] });
  expect([result.success, repaired]).toEqual([false, []]);
});
