import { boxOf } from '../../cursor/spirit/box-of.ts';
import { groupBy } from '../../shared/group-by.ts';
import { shownText } from './element-names.ts';
import type { PageScan } from './page-scan.ts';
import { CELLS, cellAt, TABLES } from './text-blocks.ts';

export interface GridCell {
  readonly element: Element;
  readonly x: number;
  readonly y: number;
}

/** Many small things of one size in rows and columns: a board, a calendar, a palette. */
export interface IconGrid {
  readonly host: Element;
  readonly rows: number;
  readonly cols: number;
  readonly tag: string;
  readonly cells: readonly GridCell[];
}

/** What a cell of a board may say by itself. */
export const SIGN_CHARS = 3;
const SMALLEST_PX = 8;
const LARGEST_PX = 90;
const FEWEST_CELLS = 9;
const FEWEST_LINES = 3;
/** Of the places, most must be taken. */
const ROOM = 1.25;

export function findGrids({ elements, images }: PageScan): IconGrid[] {
  const pressable = elements.filter(
    ({ element, kind, context }) =>
      !context.hidden &&
      (element.localName === 'img' || kind === 'B' || kind === 'L' || (kind === 'b' && !!tableAround(element))),
  );
  const candidates = new Set([...pressable, ...images].map(({ element }) => element));
  const cells = Array.from(candidates, (element) => {
    const { left, top, width, height } = boxOf(element);
    return { element, x: Math.round(left), y: Math.round(top), width, height };
  }).filter(({ width, height }) => Math.min(width, height) >= SMALLEST_PX && Math.max(width, height) <= LARGEST_PX);

  const grids: IconGrid[] = [];
  for (const [host, around] of groupBy(cells, ({ element }) => hostOf(element))) {
    const sizeOf = ({ element, width, height }: (typeof cells)[number]) =>
      `${element.localName} ${Math.round(width)} ${Math.round(height)}`;
    for (const alike of groupBy(around, sizeOf).values()) {
      const rows = new Set(alike.map(({ y }) => y)).size;
      const cols = new Set(alike.map(({ x }) => x)).size;
      if (alike.length < FEWEST_CELLS || Math.min(rows, cols) < FEWEST_LINES || rows * cols > ROOM * alike.length)
        continue;
      if (isOfTable(host, alike)) continue;
      grids.push({ host, rows, cols, tag: alike[0]?.element.localName ?? '', cells: alike });
    }
  }
  return grids;
}

/** Whether a table has other things to tell: these are its texts, or the buttons at the end of its rows. */
function isOfTable(host: Element, alike: readonly GridCell[]): boolean {
  const cells = host.matches(TABLES) ? host.querySelectorAll(CELLS).length : 0;
  if (cells === 0 || cells > 2 * alike.length) return cells > 0;
  // A board has one thing in each cell.
  if (new Set(alike.map(({ element }) => cellAt(element))).size < alike.length) return true;
  return 2 * alike.filter(({ element }) => shownText(element).length > SIGN_CHARS).length > alike.length;
}

const tableAround = (element: Element) => element.closest('table, [role="grid"]');

const hostOf = (element: Element) =>
  tableAround(element) ?? element.parentElement?.parentElement ?? element.ownerDocument.body;
