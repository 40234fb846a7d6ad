/*
 * Writes a workbook of 100,000 rows into a temporary folder, then in each round opens it anew,
 * reads the sheet and sorts it through the same document. Opening and reading together are the
 * measure that the sort is divided by. The folder is removed even when a round throws.
 */
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { SPREADSHEET_EDIT, SPREADSHEET_READ } from '../src/contract/spreadsheet-driver.ts';
import { excel } from '../stand-ins/drivers/excel/excel.ts';
import { openWorkbook } from '../stand-ins/drivers/excel/workbook.ts';
import { type Figure, medianAndSpread } from './figure.ts';

const SAMPLE = join(import.meta.dirname, '../stand-ins/drivers/samples/Продажи.xlsx');
const SHEET = 'Ставки';
const ROWS = 100_000;
const ROUNDS = 3;

/** Sorting a long table in the practice Excel, as a ratio to opening and reading it. */
export async function benchSortWorkbook(): Promise<Figure[]> {
  const folder = await mkdtemp(join(tmpdir(), 'orvanta-bench-'));
  const path = join(folder, 'Продажи.xlsx');
  await writeFile(path, await longWorkbook());
  try {
    const ratios: number[] = [];
    // Round -1 runs like the others but is not counted, so three ratios of four runs are kept.
    for (let round = -1; round < ROUNDS; round += 1) {
      const started = performance.now();
      const document = await excel.open(path);
      await document.answer(SPREADSHEET_READ, { key: path, sheet: SHEET, maxChars: 60_000 });
      const read = performance.now();
      // The direction changes from round to round: the counted ones sort down, up, down.
      const keys = [{ column: 'B', descending: round % 2 === 0 }];
      // The range starts at row 1 because the sheet has no heading: its first row holds numbers
      // like the rest.
      const operations = [{ op: 'sort', sheet: SHEET, range: `A1:C${ROWS}`, keys }];
      await document.answer(SPREADSHEET_EDIT, { key: path, undoLabel: 'порядок', operations, confirmed: false });
      if (round >= 0) ratios.push((performance.now() - read) / (read - started));
    }
    return [{ name: 'sort 100,000 rows / read the workbook', ...medianAndSpread(ratios) }];
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}

async function longWorkbook(): Promise<Buffer> {
  const book = await openWorkbook(await readFile(SAMPLE));
  const data = book.find(SHEET)?.cells.root.child('sheetData');
  for (const row of data?.elements ?? []) row.remove();
  const cell = (column: string, row: number, value: number) => `<c r="${column}${row}"><v>${value}</v></c>`;
  // Column B holds each number from 0 to 99,999 once, as 7919 shares no factor with 100,000: row 1
  // gets 7919, row 13 gets 102,947 − 100,000 = 2947, and the last row 0. The sort thus meets no
  // equal keys and no order made beforehand.
  const rows = Array.from({ length: ROWS }, (_, index) => {
    const row = index + 1;
    return `<row r="${row}">${cell('A', row, row)}${cell('B', row, (row * 7919) % ROWS)}${cell('C', row, row % 7)}</row>`;
  });
  data?.append(rows.join(''));
  return book.toBytes();
}
