/*
 * Sorts the rows of an area by moving their cell elements into other rows. Keys are read once for
 * each row, then the visible rows are ordered and paired with the visible places from top to
 * bottom. `touch` hears of the changing places before any cell moves. All cells are then taken out
 * and put back, with their formulas shifted.
 */
import type { SpreadsheetOperation } from '../../../src/contract/spreadsheet-driver.ts';
import { escapeXml, XmlElement } from '../files/xml-tree.ts';
import { OperationFailure } from '../operation-failure.ts';
import { type CellArea, type CellPlace, cellName, columnNumber, overlaps } from './addresses.ts';
import { movedFormula } from './formulas.ts';
import { type CellValue, hasContent, isError, type SheetCells } from './sheet-cells.ts';

type Sort = Extract<SpreadsheetOperation, { op: 'sort' }>;

/**
 * Texts that differ only in case count as equal. Digits compare as characters, so the text "10"
 * comes before "9".
 */
const collator = new Intl.Collator('ru', { sensitivity: 'accent', numeric: false });

/** Puts the rows of an area in order; formulas in them go on to refer to their own row. */
export function sortRows(
  cells: SheetCells,
  whole: CellArea,
  { keys, hasHeader }: Sort,
  touch: (place: CellPlace) => void,
): void {
  const used = cells.used();
  // The header stays out of the sort. A sheet without used cells gives a bottom of 0 and so no
  // rows.
  const area = { ...whole, top: whole.top + (hasHeader ? 1 : 0), bottom: Math.min(whole.bottom, used?.bottom ?? 0) };
  const columns = keys.map(({ column, descending }) => ({ column: columnNumber(column), descending }));
  if (columns.some(({ column }) => column < area.left || column > area.right)) {
    throw new OperationFailure('invalid_operation', 'The columns to sort by are not all in the range.');
  }
  if (cells.merged().some((one) => overlaps(one, area))) {
    throw new OperationFailure('invalid_operation', 'The range holds merged cells, which cannot be sorted.');
  }

  // What a filter hides stays where it is hidden.
  const hidden = new Set(cells.hiddenRows());
  // These rows are the places to fill as well as the source of the cells: with rows 2 to 5 and row
  // 4 hidden, the third row in order lands in row 5.
  const rows = Array.from({ length: Math.max(0, area.bottom - area.top + 1) }, (_, index) => ({
    row: area.top + index,
    own: new Map<number, XmlElement>(),
  })).filter(({ row }) => !hidden.has(row));
  const byNumber = new Map(rows.map(({ row, own }) => [row, own]));
  for (const [{ row, column }, cell] of cells.filled(area)) byNumber.get(row)?.set(column, cell);
  const sorted = rows
    .map(({ row, own }) => ({ row, own, keys: columns.map(({ column }) => keyOf(cells, own.get(column))) }))
    .sort((one, other) => {
      // A later column decides only where all earlier ones are equal. Rows equal in every column
      // keep their order, as the sort is stable.
      for (const [place, { descending }] of columns.entries()) {
        const order = compare(one.keys[place]!, other.keys[place]!, descending ?? false);
        if (order !== 0) return order;
      }
      return 0;
    });
  for (const [index, { row: from, own }] of sorted.entries()) {
    const { row } = rows[index]!;
    if (row === from) continue;
    for (let column = area.left; column <= area.right; column += 1) {
      // Places that lose a cell are reported as well as those that get one.
      if (own.has(column) || rows[index]?.own.has(column)) touch({ row, column });
    }
  }
  // First everything leaves its place: a cell can't stand in two.
  for (const { row, own } of rows) for (const column of own.keys()) cells.place({ row, column }, null);
  for (const [index, { row: from, own }] of sorted.entries()) {
    const { row } = rows[index]!;
    for (const [column, cell] of own) {
      const formula = cells.formula(cell);
      // A formula moving from row 5 to row 2 shifts by -3, so B5*2 becomes B2*2.
      if (formula !== null && row !== from) {
        // Has to be read before the formula element is removed. An array formula also names its
        // cell, which is now another one.
        const isArray = cell.child('f')?.get('t') === 'array';
        cell.child('f')?.remove();
        const moved = new XmlElement('f').append(escapeXml(movedFormula(formula, row - from, 0, true)));
        cell.prepend(isArray ? moved.set('t', 'array').set('ref', cellName({ row, column })) : moved);
      }
      cells.place({ row, column }, cell);
    }
  }
}

interface Key {
  readonly kind: number;
  readonly value: CellValue;
}

const keyOf = (cells: SheetCells, cell: XmlElement | undefined): Key => ({
  kind: kindOf(cells, cell),
  value: cells.value(cell ?? null),
});

/** Numbers, texts, truths, errors; empty cells always come last. */
function compare(left: Key, right: Key, descending: boolean): number {
  // Decided before the direction is applied, so empty cells stay last in descending order too.
  if (left.kind === EMPTY || right.kind === EMPTY) return left.kind - right.kind;
  const order = left.kind - right.kind || compareValues(left.value, right.value);
  return descending ? -order : order;
}

const EMPTY = 4;

/**
 * The kinds rank as number 0, text 1, truth 2, error 3. Errors are told apart first, whatever type
 * their value has.
 */
function kindOf(cells: SheetCells, cell: XmlElement | undefined): number {
  if (!cell || !hasContent(cell)) return EMPTY;
  if (isError(cell)) return 3;
  return ['number', 'string', 'boolean'].indexOf(typeof cells.value(cell));
}

/**
 * Called only for two values of the same kind; false and true compare as 0 and 1.
 */
const compareValues = (one: CellValue, other: CellValue) =>
  typeof one === 'string' ? collator.compare(one, String(other)) : Number(one) - Number(other);
