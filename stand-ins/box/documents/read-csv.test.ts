import { expect, test } from 'vitest';
import { readCsv } from './read-csv.ts';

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
  expect(readCsv(text)).toEqual({ columns: ['Город', 'Сумма'], rows });
});

test('cells beyond the named columns are kept', () => {
  expect(readCsv('a,b\n1,2,3')).toEqual({ columns: ['a', 'b', ''], rows: [['1', '2', '3']] });
});

test.each(['', '\n\n', ',,'])('%j is no table', (text) => {
  expect(readCsv(text)).toBeNull();
});
