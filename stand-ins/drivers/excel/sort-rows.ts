import type { SpreadsheetOperation } from '../../../src/contract/spreadsheet-driver.ts';
import { escapeXml, XmlElement } from '../files/xml-tree.ts';
import { OperationFailure } from '../operation-failure.ts';
import { type CellArea, type CellPlace, columnNumber, overlaps } from './addresses.ts';
import { movedFormula } from './formulas.ts';
import { type CellValue, hasContent, isError, type SheetCells } from './sheet-cells.ts';

type Sort = Extract<SpreadsheetOperation, { op: 'sort' }>;

const collator = new Intl.Collator('ru', { sensitivity: 'accent', numeric: false });

/** Puts the rows of an area in order; formulas in them go on to refer to their own row. */
export function sortRows(
  cells: SheetCells,
  whole: CellArea,
  { keys, hasHeader }: Sort,
  touch: (place: CellPlace) => void,
): void {
  const used = cells.used();
  const area = { ...whole, top: whole.top + (hasHeader ? 1 : 0), bottom: Math.min(whole.bottom, used?.bottom ?? 0) };
  const columns = keys.map(({ column, descending }) => ({ column: columnNumber(column), descending }));
  if (columns.some(({ column }) => column < area.left || column > area.right)) {
    throw new OperationFailure('invalid_operation', 'The columns to sort by are not all in the range.');
  }
  if (cells.merged().some((one) => overlaps(one, area))) {
    throw new OperationFailure('invalid_operation', 'The range holds merged cells, which cannot be sorted.');
  }

  const rows = Array.from({ length: Math.max(0, area.bottom - area.top + 1) }, (_, index) => {
    const row = area.top + index;
    const own = new Map<number, XmlElement>();
    for (const [{ column }, cell] of cells.filled({ ...area, top: row, bottom: row })) own.set(column, cell);
    return { row, own };
  });
  const sorted = rows.toSorted((one, other) => {
    for (const { column, descending } of columns) {
      const order = compare(cells, one.own.get(column), other.own.get(column), descending ?? false);
      if (order !== 0) return order;
    }
    return 0;
  });
  for (const [index, { row: from, own }] of sorted.entries()) {
    const row = area.top + index;
    if (row === from) continue;
    for (let column = area.left; column <= area.right; column += 1) {
      if (own.has(column) || rows[index]?.own.has(column)) touch({ row, column });
    }
  }
  // First everything leaves its place: a cell can't stand in two.
  for (const { row, own } of rows) for (const column of own.keys()) cells.place({ row, column }, null);
  for (const [index, { row: from, own }] of sorted.entries()) {
    const row = area.top + index;
    for (const [column, cell] of own) {
      const formula = cells.formula(cell);
      if (formula !== null && row !== from) {
        cell.child('f')?.remove();
        cell.prepend(new XmlElement('f').append(escapeXml(movedFormula(formula, row - from, 0, true))));
      }
      cells.place({ row, column }, cell);
    }
  }
}

/** Numbers, texts, truths, errors; empty cells always come last. */
function compare(
  cells: SheetCells,
  one: XmlElement | undefined,
  other: XmlElement | undefined,
  descending: boolean,
): number {
  const [left, right] = [one, other].map((cell) => ({ kind: kindOf(cells, cell), value: cells.value(cell ?? null) }));
  if (!left || !right) return 0;
  if (left.kind === EMPTY || right.kind === EMPTY) return left.kind - right.kind;
  const order = left.kind - right.kind || compareValues(left.value, right.value);
  return descending ? -order : order;
}

const EMPTY = 4;

function kindOf(cells: SheetCells, cell: XmlElement | undefined): number {
  if (!cell || !hasContent(cell)) return EMPTY;
  if (isError(cell)) return 3;
  return ['number', 'string', 'boolean'].indexOf(typeof cells.value(cell));
}

const compareValues = (one: CellValue, other: CellValue) =>
  typeof one === 'string' ? collator.compare(one, String(other)) : Number(one) - Number(other);
