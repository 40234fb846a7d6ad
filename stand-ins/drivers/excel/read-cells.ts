/*
 * Turns cells into the plain records that reading requests return. `readArea` goes through one
 * area and names the cell to go on from, while `readErrors` collects the error cells of several
 * sheets. Both build their records with `describe` and stop when the JSON so far is longer than
 * `maxChars`.
 */
import { RPC_INVALID_REQUEST } from '../../../src/contract/document-driver.ts';
import { RpcError } from '../../../src/contract/rpc-error.ts';
import type { ReadCell } from '../../../src/contract/spreadsheet-driver.ts';
import { cutText } from '../../../src/shared/cut-text.ts';
import type { XmlElement } from '../files/xml-tree.ts';
import { areaName, type CellArea, type CellPlace, cellName, isInside, parseArea, parseCell } from './addresses.ts';
import { shownFormula } from './newer-functions.ts';
import { hasContent, isError } from './sheet-cells.ts';
import type { Sheet, Workbook } from './workbook.ts';

const MAX_CELL_CHARS = 2000;

interface Asked {
  readonly range?: string | undefined;
  /** The cell with which to go on. */
  readonly from?: string | undefined;
  readonly maxChars: number;
}

export function readArea(book: Workbook, sheet: Sheet, { range, from, maxChars }: Asked) {
  const used = sheet.cells.used();
  // Without a range the used area is read. On an empty sheet that is null, which gives no cells
  // and a complete answer.
  const area = range ? parseArea(range) : used;
  const begin = from ? parseCell(from) : null;
  if ((range && !area) || (from && !begin))
    throw new RpcError(RPC_INVALID_REQUEST, 'range and from are cells such as B2.');
  const cells: ReadCell[] = [];
  let next: string | null = null;
  let spent = 0;
  const merged = sheet.cells.merged();
  // What stands under a merged cell can be neither seen nor written.
  const isHidden = (place: CellPlace) => merged.some((one) => isInside(place, one) && !isFirst(place, one));
  for (const [place, cell] of area ? sheet.cells.filled(area) : []) {
    // Row by row: going on from B3 skips C2 and A3, and B3 itself is read.
    const isBefore = begin && (place.row < begin.row || (place.row === begin.row && place.column < begin.column));
    if (isBefore || !hasContent(cell) || isHidden(place)) continue;
    // The hub cuts to the letter.
    if (spent > maxChars) {
      // The limit is checked before a cell is described, so the last record may go beyond it. As
      // `spent` starts at 0, a call gets at least one cell further if any is left, and going on
      // from `next` can't stand still.
      next = cellName(place);
      break;
    }
    const read = describe(book, sheet, place, cell);
    spent += JSON.stringify(read).length;
    cells.push(read);
  }
  return {
    sheet: sheet.name,
    used: used && areaName(used),
    area: area && areaName(area),
    cells,
    complete: next === null,
    next,
  };
}

export function readErrors(book: Workbook, sheets: readonly Sheet[], maxChars: number) {
  const cells: (ReadCell & { readonly sheet: string })[] = [];
  let spent = 0;
  for (const sheet of sheets) {
    for (const [place, cell] of sheet.cells.filled()) {
      if (!isError(cell)) continue;
      // Reached only at a further error cell, so an incomplete answer means that at least one more
      // exists.
      if (spent > maxChars) return { cells, complete: false, skipped: [] };
      const read = { sheet: sheet.name, ...describe(book, sheet, place, cell) };
      spent += JSON.stringify(read).length;
      cells.push(read);
    }
  }
  return { cells, complete: true, skipped: [] };
}

const isFirst = ({ row, column }: CellPlace, { top, left }: CellArea) => row === top && column === left;

/**
 * Leaves out what doesn't apply: `f` without a formula, `t` without a shown text, `cut` unless the
 * value was a text of more than 2000 characters.
 */
function describe({ looks }: Workbook, { cells }: Sheet, place: CellPlace, cell: XmlElement): ReadCell {
  const value = cells.value(cell);
  const formula = cells.formula(cell);
  const shown = looks.shownText(cell, value);
  const isLong = typeof value === 'string' && value.length > MAX_CELL_CHARS;
  return {
    a: cellName(place),
    v: isLong ? cutText(value, MAX_CELL_CHARS) : value,
    ...(formula !== null && { f: `=${shownFormula(formula)}` }),
    ...(shown !== null && { t: shown }),
    ...(isLong && { cut: true }),
  };
}
