/** Counted from 1, as Excel counts rows. */
export interface CellPlace {
  readonly row: number;
  readonly column: number;
}

/**
 * All four edges belong to the area and count from 1; a single cell has the same top and bottom,
 * left and right.
 */
export interface CellArea {
  readonly top: number;
  readonly left: number;
  readonly bottom: number;
  readonly right: number;
}

export const LAST_ROW = 1_048_576;
export const LAST_COLUMN = 16_384;

/**
 * The letters have no zero, hence the 1 taken off in each round. For 28, 27 % 26 is 1 and gives
 * "B", then the rest of 1 gives "A": "AB". 26 gives "Z" and leaves 0.
 */
export function columnName(column: number): string {
  let name = '';
  for (let rest = column; rest > 0; rest = Math.floor((rest - 1) / 26)) {
    name = String.fromCharCode(65 + ((rest - 1) % 26)) + name;
  }
  return name;
}

/**
 * The reverse of columnName: "AB" is 1 * 26 + 2 = 28. It doesn't check its letters; parseCell does
 * so before calling it.
 */
export const columnNumber = (name: string) =>
  Array.from(name.toUpperCase()).reduce((number, letter) => number * 26 + letter.charCodeAt(0) - 64, 0);

export const cellName = ({ row, column }: CellPlace) => columnName(column) + row;

/** Null for what no sheet has. */
export function parseCell(address: string): CellPlace | null {
  // Dollar signs and case make no difference: "$B$3" and "b3" are both row 3, column 2. An address
  // with a sheet's name doesn't match.
  const [, letters, digits] = /^\$?([A-Z]{1,3})\$?(\d{1,7})$/i.exec(address) ?? [];
  if (!letters) return null;
  const place = { row: Number(digits), column: columnNumber(letters) };
  // The pattern alone would let through "A0", "A9999999" and "XFE1", whose column is 16385.
  return place.row >= 1 && place.row <= LAST_ROW && place.column <= LAST_COLUMN ? place : null;
}

export function parseArea(address: string): CellArea | null {
  // A single cell is its own end. The corners may come in any order: "C3:A1" gives the same area
  // as "A1:C3". Whole columns such as "A:A" give null, since parseCell wants a row.
  const [from = '', to = from] = address.split(':');
  const [one, other] = [parseCell(from), parseCell(to)];
  if (!one || !other) return null;
  return {
    top: Math.min(one.row, other.row),
    left: Math.min(one.column, other.column),
    bottom: Math.max(one.row, other.row),
    right: Math.max(one.column, other.column),
  };
}

export function areaName({ top, left, bottom, right }: CellArea): string {
  const first = cellName({ row: top, column: left });
  const last = cellName({ row: bottom, column: right });
  return first === last ? first : `${first}:${last}`;
}

export const isInside = ({ row, column }: CellPlace, { top, left, bottom, right }: CellArea) =>
  row >= top && row <= bottom && column >= left && column <= right;

/**
 * Touching is not enough: A1:A2 and A3 share no cell.
 */
export const overlaps = (one: CellArea, other: CellArea) =>
  one.top <= other.bottom && one.bottom >= other.top && one.left <= other.right && one.right >= other.left;

/** The smallest area with all of them; null for none. */
export function areaAround(places: Iterable<CellPlace>): CellArea | null {
  // Starts inside out, so that the first place replaces every edge. Rows count from 1, so a bottom
  // of 0 means there was no place.
  const area = { top: LAST_ROW, left: LAST_COLUMN, bottom: 0, right: 0 };
  for (const { row, column } of places) {
    area.top = Math.min(area.top, row);
    area.left = Math.min(area.left, column);
    area.bottom = Math.max(area.bottom, row);
    area.right = Math.max(area.right, column);
  }
  return area.bottom > 0 ? area : null;
}

/** What is left of an area when another is taken out of it. */
export function without(area: CellArea, cut: CellArea): CellArea[] {
  if (!overlaps(area, cut)) return [area];
  // The strips beside the cut get only the rows that both areas share, so that they don't repeat
  // cells of the strips above and below.
  const top = Math.max(area.top, cut.top);
  const bottom = Math.min(area.bottom, cut.bottom);
  // Above, below, left and right of the cut. A1:C3 without B2 leaves A1:C1, A3:C3, A2 and C2. A
  // strip without cells has its edges crossed and is filtered out, so a cut that covers the area
  // leaves an empty list.
  return [
    { ...area, bottom: cut.top - 1 },
    { ...area, top: cut.bottom + 1 },
    { ...area, top, bottom, right: cut.left - 1 },
    { ...area, top, bottom, left: cut.right + 1 },
  ].filter((rest) => rest.top <= rest.bottom && rest.left <= rest.right);
}
