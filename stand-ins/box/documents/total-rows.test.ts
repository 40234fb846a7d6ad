/*
 * Rows written as short strings go through `setTotalsApart`, which has to part totals from the
 * rest without changing the order of either.
 */
import { expect, test } from 'vitest';
import { setTotalsApart } from './total-rows.ts';

const tableOf = (lines: readonly string[]) => ({ columns: [], rows: lines.map((line) => line.split('|')) });

// «ООО Итог» is a total only where «Общий итог» closes the table. Without such words the last row
// has to add up: 5 + 2 = 7 and 1,5 + 1 = 2,5.
test.each([
  ['between the rows, above a signature', 'Стол||5 Итого_за_май||5 Стул||2 Всего_за_год||7 Директор|Котов|', [1, 3]],
  ['behind a number and a group', '1|Юг|А|5 2|Юг|Итого|5 3|Север|Б|7', [1]],
  ['by Excel, for each group', 'Пермь|5 Пермь_Итог|5 ООО_Итог|7 Общий_итог|12', [1, 2, 3]],
  ['without a word', 'Стол|5|1,5 Стул|2|1 |7|2,5', [2]],
  ['nowhere: a company of that name', 'ООО_Итог|7 Пермь|5', []],
  ['nowhere: a row without a name', 'Стол|5 Стул|2 |4', []],
  ['nowhere: there is nothing else', 'Итого_план|5 Итого_факт|6', []],
])('totals stand %s', (_, written, places) => {
  // A space parts the rows, so `_` stands for a space inside a cell.
  const table = tableOf(written.split(' ').map((line) => line.replaceAll('_', ' ')));
  const { rows, totals } = setTotalsApart(table);
  expect(totals).toEqual(places.map((place) => table.rows[place]));
  expect(rows).toEqual(table.rows.filter((row) => !totals.includes(row)));
});

test('a table beside another keeps its row where the other has its total', () => {
  // The second table begins at column 2, so the last row is cut there and blanks keep both halves
  // in their columns.
  const table = { ...tableOf(['А|1|X|5', 'Б|2|Y|6', 'Итого|3|Z|7']), besides: [2] };
  const { rows, totals } = setTotalsApart(table);
  expect([rows[2], totals]).toEqual([['', '', 'Z', '7'], [['Итого', '3', '', '']]]);
});
