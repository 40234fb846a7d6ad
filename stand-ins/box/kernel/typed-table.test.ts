/*
 * Checks how `typedTable` picks one type for a whole column of texts and how it names columns.
 * Each case feeds a single column through the generator and compares the type and cells that come
 * out.
 */
import { expect, test } from 'vitest';
import { atOnce } from '../dashboards/in-steps.ts';
import { typedTable } from './typed-table.ts';

// One text that doesn't fit turns the whole column back into strings, unchanged, while blanks and
// failed formulas become null beside real values. «007» stays text for its leading zeros.
test.each([
  ['numbers as people write them', ['100,5', '1 200', '—', '-3'], 'number', [100.5, 1200, null, -3]],
  ['results, of which one has failed', ['1.5', '#DIV/0!', '#Н/Д'], 'number', [1.5, null, null]],
  ['nothing but failed results', ['#N/A'], 'string', ['#N/A']],
  ['shares written in two ways', ['0.2', '20%'], 'string', ['0.2', '20%']],
  ['whole numbers', ['5', '1 200 000'], 'integer', [5, 1_200_000]],
  ['amounts with a mark', ['1,5 млн ₽', '20 ₽'], 'number', [1_500_000, 20]],
  ['days of either kind', ['31.12.2026', ''], 'date', ['2026-12-31', null]],
  ['days from a workbook', ['2026-12-31'], 'date', ['2026-12-31']],
  ['moments', ['31.12.2026 23:59'], 'timestamp', ['2026-12-31T23:59']],
  ['codes', ['007', '12'], 'string', ['007', '12']],
  ['a day that no calendar has', ['31.02.2026'], 'string', ['31.02.2026']],
  ['a number among words', ['1,50', 'нет'], 'string', ['1,50', 'нет']],
])('reads a column of %s', (_, texts, type, cells) => {
  const columns = atOnce(typedTable({ columns: ['A'], rows: texts.map((text) => [text]) }));
  expect(columns).toEqual([{ name: 'A', type, cells }]);
});

test('gives every column a name of its own', () => {
  // The empty name is in second place, hence «column 2».
  const columns = atOnce(typedTable({ columns: ['Сумма', '', 'Сумма'], rows: [] }));
  expect(columns.map(({ name }) => name)).toEqual(['Сумма', 'column 2', 'Сумма (2)']);
});
