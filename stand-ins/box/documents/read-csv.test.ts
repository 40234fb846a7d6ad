/*
 * Checks readCsv on short texts without any files: how it finds the separator and undoes quotes,
 * how it tells the names from lines above them, and when it gives null instead of a table.
 */
import { expect, test } from 'vitest';
import { readCsv } from './read-csv.ts';

// Every case has the same two columns, so just the rows differ. A line with only a separator
// disappears, while ",7" stays as a row with an empty first cell, and a short line is filled up to
// the number of columns.
test.each([
  ['commas', 'Город,Сумма\nПермь,10\n', [['Пермь', '10']]],
  [
    'semicolons with decimal commas, as Russian spreadsheets write them',
    'Город;Сумма\r\nПермь;1,5\r\n',
    [['Пермь', '1,5']],
  ],
  [
    'separators, quotes and line breaks in quotes',
    'Город,Сумма\n"Пермь, ""старая""\nчасть",3',
    [['Пермь, "старая"\nчасть', '3']],
  ],
  ['tabs', 'Город\tСумма\nПермь\t1,5', [['Пермь', '1,5']]],
  ['bars', 'Город|Сумма\nПермь|1,5', [['Пермь', '1,5']]],
  ['a first line that names the separator', 'sep=;\r\nГород;Сумма\r\nПермь;1,5', [['Пермь', '1,5']]],
  [
    'short lines and empty ones',
    'Город,Сумма\n\nПермь\n,\n,7',
    [
      ['Пермь', ''],
      ['', '7'],
    ],
  ],
  [
    'a quote inside a cell',
    'Город,Сумма\nТруба 5",2\n"а"б,3',
    [
      ['Труба 5"', '2'],
      ['"а"б', '3'],
    ],
  ],
])('a table is read with %s', (_, text, rows) => {
  expect(readCsv(text)).toEqual({ notes: [], columns: ['Город', 'Сумма'], rows });
});

// A comma may belong to a name, an address or a decimal and must not split these. "1,5" stays as
// written, but the English "1,234" loses its comma.
test.each([
  ['a title above the names', 'Отчёт, май 2027\n\nГород;Сумма\nПермь;1,5', ['Город', 'Сумма'], ['Пермь', '1,5']],
  ['commas in names and numbers', 'Город;Сумма, руб\nПермь;1,5', ['Город', 'Сумма, руб'], ['Пермь', '1,5']],
  ['sums above the names', 'Итого;30\nГород;Сумма\nПермь;30', ['Город', 'Сумма'], ['Пермь', '30']],
  ['years for names', 'Отчёт\nСтатья;2025\nСвет;5', ['Статья', '2025'], ['Свет', '5']],
  ['commas in the only column', 'Адрес\nПермь, Мира 7', ['Адрес'], ['Пермь, Мира 7']],
  ['decimal commas alone', 'Сумма\n1,5', ['Сумма'], ['1,5']],
  ['thousands as in English', 'City,Sum\nPerm,"1,234"', ['City', 'Sum'], ['Perm', '1234']],
])('finds names and numbers with %s', (_, text, columns, row) => {
  expect(readCsv(text)).toMatchObject({ columns, rows: [row] });
});

test('cells beyond the named columns are kept', () => {
  expect(readCsv('a,b\n1,2,3')).toMatchObject({ columns: ['a', 'b', ''], rows: [['1', '2', '3']] });
});

// Null covers both an empty text and one of mere separators.
test.each(['', '\n\n', ',,'])('%j is no table', (text) => {
  expect(readCsv(text)).toBeNull();
});
