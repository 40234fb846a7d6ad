/*
 * Pieces of text are laid out as on a page, joined to lines by `readLines`, cut by `splitCells`
 * and compared as blocks. Two rows hold pieces that run over several columns, so the cuts have to
 * come from the rows above them.
 */
import { expect, test } from 'vitest';
import { readLines, seenBlocks } from './pdf-lines.ts';
import { splitCells } from './split-cells.ts';

const SIZE = 12;
/** As the reader gives them: it joins what stands closer than about half a letter. */
const piece = (row: number, left: number, str: string, right = left + str.length * 6) => ({
  ...{ str, width: right - left, hasEOL: false },
  transform: [SIZE, 0, 0, SIZE, left, 700 - row * 16],
});

test('cells that stand close are told apart by the rows beside them, and a text below the table stays whole', () => {
  // In the fourth row `20 1 300` is no single number but `1 300` is, so the cut falls before the
  // 1, estimated at 111, close enough to the column at 113.
  const page = readLines([
    ...[piece(0, 50, 'Товар'), piece(0, 113, 'Цена'), piece(0, 180, 'Сдан')],
    ...[piece(1, 50, 'Стол'), piece(1, 113, '100,5'), piece(1, 180, '01.02.2026')],
    ...[piece(2, 50, 'Табуретка'), piece(2, 113, '1 250,0000 03.02.2026', 240)],
    piece(3, 50, 'Кресло 20 1 300', 142),
    piece(5, 50, 'Цены на 2026 год действуют до 31 мая и могут измениться'),
  ]);
  expect(seenBlocks([splitCells(page)]).flat()).toMatchObject([
    {
      rows: [
        ['Товар', 'Цена', 'Сдан'],
        ['Стол', '100,5', '01.02.2026'],
        ['Табуретка', '1 250,0000', '03.02.2026'],
        ['Кресло 20', '1 300', ''],
      ],
    },
    { text: 'Цены на 2026 год действуют до 31 мая и могут измениться' },
  ]);
});
