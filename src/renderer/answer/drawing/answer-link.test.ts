/*
 * Checks which addresses `parseCellLink` takes for cells of a workbook.
 */
import { expect, test } from 'vitest';
import { parseCellLink } from './answer-link.tsx';

// Encoded slashes belong to a name, while plain ones separate exactly three parts. Broken encoding
// gives null instead of throwing.
test.each([
  ['Book.xlsx/Sheet1/A1', { book: 'Book.xlsx', sheet: 'Sheet1', range: 'A1' }],
  [
    `${encodeURIComponent('Отчёт 1/2.xlsx')}/${encodeURIComponent('Лист 1')}/$A$1:xfd1048576`,
    { book: 'Отчёт 1/2.xlsx', sheet: 'Лист 1', range: '$A$1:xfd1048576' },
  ],
  ['Book.xlsx/Sheet1/A1:B', null],
  ['Book.xlsx/Sheet1/AAAA1', null],
  ['Book.xlsx/Sheet1/A1:B2:C3', null],
  ['Book.xlsx/a/b/A1', null],
  ['/Sheet1/A1', null],
  ['%E0%A4%A/Sheet1/A1', null],
])('the cells of %j', (cells, link) => {
  expect(parseCellLink(`#excel-cell/${cells}`)).toEqual(link);
});
