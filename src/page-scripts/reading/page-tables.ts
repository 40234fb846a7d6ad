/*
 * Tells a table or an icon board of the page as lines of text. `showTable` scans the page, settles
 * which element is meant and hands it to the grid drawing or to `showRows`; if the choice is open,
 * it answers with a list to choose from. Nothing is kept here between calls: the answers carry
 * element numbers and a next `from`, and the caller sends these back to go on. Rows are counted
 * from 1 among the visible ones, so a filter changed between two calls shifts what `from` means.
 */
import type { ArgumentsOf } from '../commands/page-commands.ts';
import { NO_TABLES } from '../commands/reading-commands.ts';
import { shortText } from '../seeing/clean-text.ts';
import { kindOf } from './element-kinds.ts';
import { labelOf, nameOf, shownText } from './element-names.ts';
import { elementOf, refOf } from './element-numbers.ts';
import { isOff } from './element-token.ts';
import { drawGrid, listGrid } from './grid-picture.ts';
import { findGrids, type IconGrid } from './icon-grids.ts';
import { type ScannedTable, scanPage } from './page-scan.ts';
import { isSelected } from './selected-items.ts';
import { isOnScreen, isVisible } from './shown-elements.ts';
import { cellsIn, cellsOf, isLaidOut, LONGEST_CELL_CHARS, partsOf, rowsIn } from './table-rows.ts';

/**
 * Both the default and the upper limit: a request for 100 rows still gets 40.
 */
const MOST_ROWS = 40;
const TITLE_CHARS = 60;
const HEAD_CELLS = 6;

/**
 * `element` is what a number from the caller is compared with, by identity; for a grid it is the
 * host.
 */
interface ListedTable {
  readonly element: Element;
  /** One of the two. */
  readonly grid?: IconGrid;
  /**
   * Its size is told in the list of tables only; `showRows` counts rows and columns itself.
   */
  readonly table?: ScannedTable;
}

/** One table or grid of the page; where there are several and none is named, the list of them. */
export function showTable({ n, from, rows, as }: ArgumentsOf<'table'>): string {
  const tables = listTables();
  // A lone table needs no number. A number that is given still decides, and a wrong one gets an
  // error, not the lone table.
  let shown = tables.length === 1 ? tables[0] : undefined;
  if (n) {
    const element = elementOf(n);
    // Instead of an element, a string comes back that says what is wrong with the number.
    if (typeof element === 'string') return `✗ ${element}`;
    shown = tables.find((table) => table.element === element);
    if (!shown) return `✗ ${n} — не таблица и не сетка на этой странице`;
  }
  if (!shown) return tables.length > 0 ? chooseTable(tables) : NO_TABLES;
  const { element, grid } = shown;
  if (grid && as !== 'rows') return drawGrid(grid).join('\n');
  // A board asked for as rows is told like a table if its host has table rows, and cell by cell
  // otherwise.
  if (grid && rowsIn(element).length === 0) return listGrid(grid).join('\n');
  return showRows(element, wholeNumber(from) ?? 1, wholeNumber(rows) ?? MOST_ROWS);
}

/**
 * "81" gives 81 and 2.9 gives 2. Missing, unreadable and zero values give undefined, so the
 * caller's default applies; negative ones pass and are raised to 1 in `showRows`.
 */
const wholeNumber = (value: number | string | undefined) => Math.floor(Number(value)) || undefined;

function listTables(): ListedTable[] {
  const scan = scanPage();
  const grids = findGrids(scan).map((grid) => ({ element: grid.host, grid }));
  // An element found both as a grid and as a table is listed once, as the grid.
  const hosts = new Set(grids.map(({ element }) => element));
  const tables = scan.tables
    .filter(({ element }) => !hosts.has(element))
    .map((table) => ({ element: table.element, table }));
  // Page order, with an outer table before those inside it. The lists come joined by kind, so
  // without this all tables would stand before all grids.
  return [...tables, ...grids].sort((one, other) =>
    one.element.compareDocumentPosition(other.element) & Node.DOCUMENT_POSITION_PRECEDING ? 1 : -1,
  );
}

function chooseTable(tables: readonly ListedTable[]): string {
  const lines = tables.map(({ element, grid, table }) => {
    const ref = refOf(element, 't');
    const where = isOnScreen(element) ? 'видно' : 'вне экрана';
    if (grid) return `[${ref} сетка ${grid.rows}×${grid.cols} (${grid.cells.length} ${grid.tag})] · ${where}`;
    const cells = cellsOf(partsOf(element, true).head).slice(0, HEAD_CELLS);
    return `[${ref} таблица ${table?.rows}×${table?.cols}${tableTitle(element)}] ${cells.join(' | ')} · ${where}`;
  });
  return [`таблиц ${tables.length} — выбери номер: table{n:"tK"}`, ...lines].join('\n');
}

function tableTitle(table: Element): string {
  // Only a real table element has a caption; one built of other elements falls back to its label.
  // Without either the title is empty and adds nothing to the line.
  const { caption } = table as Partial<HTMLTableElement>;
  const title = (caption && shownText(caption)) || labelOf(table);
  return title && ` «${shortText(title, TITLE_CHARS)}»`;
}

/**
 * With 125 body rows, 5 of them hidden, `from` 81 and `most` 100: the slice is 80 to 120, `next`
 * becomes 121, which is past 120, and so the pager of the site is looked for instead of naming a
 * further call.
 */
function showRows(table: Element, from: number, most: number): string {
  const { head, body } = partsOf(table);
  // Hidden rows go before any counting, so that `from`, the total and the count of selected rows
  // all speak of the same rows.
  const shown = body.filter((row) => isVisible(row) && isLaidOut(row));
  const start = Math.max(1, from);
  const part = shown.slice(start - 1, start - 1 + Math.min(Math.max(1, most), MOST_ROWS));
  const next = start + part.length;
  const filtered = body.length - shown.length;
  const selected = shown.filter(isSelected).length;
  const ref = refOf(table, 't');
  const rows = rowsIn(table);
  // Without a head the first row tells the number of columns.
  const [top = head] = head ? [head] : rows;
  const cols = top ? cellsIn(top).length : 0;
  // The fewer rows, the more of each.
  const chars = Math.floor(LONGEST_CELL_CHARS / Math.max(1, part.length));
  return [
    `[${ref} таблица ${rows.length}×${cols}${tableTitle(table)}] строки ${start}–${next - 1} из ${shown.length}${
      filtered > 0 ? ` (скрыто фильтром ${filtered})` : ''
    }${selected > 0 ? ` · выделено ${selected}` : ''}`,
    ...(head ? [`     ${cellsOf(head).join(' | ')}`] : []),
    ...part.map((row) => `[${refOf(row, 'r')}]${isSelected(row) ? ' ✓ ' : ' '}${cellsOf(row, chars).join(' | ')}`),
    ...(next <= shown.length
      ? [`ещё ${shown.length - next + 1} строк → table{n:"${ref}", from:${next}}`]
      : otherPages(table)),
  ].join('\n');
}

const PAGES = '[class*="pagina" i], [aria-label*="pagina" i], [aria-label*="страниц" i]';
const PAGES_LEVELS = 5;
const MOST_PAGES = 10;

/** Sites give long tables in pages: what is shown here isn't all there is. */
function otherPages(table: Element): string[] {
  // Climbs from the parent of the table, at most five levels, so that the nearest pager wins over
  // one that belongs to another part of the page.
  let around = table.parentElement;
  for (let level = 0; around && level < PAGES_LEVELS; level += 1, around = around.parentElement) {
    const pages = Array.from(around.querySelectorAll(PAGES)).find((each) => !table.contains(each) && isVisible(each));
    if (!pages) continue;
    // The current page is left out, whether it is marked itself or lies within a marked item, as
    // in a list item with the class "active".
    const others = Array.from(pages.querySelectorAll('a, button, [role="button"]')).filter(
      (each) => isVisible(each) && !isOff(each) && !each.closest('[aria-current], .active'),
    );
    const tokens = others.slice(0, MOST_PAGES).map((each) => `[${refOf(each, kindOf(each) ?? 'b')} ${nameOf(each)}]`);
    // The first visible pager ends the search, even when it has no other page to offer.
    return tokens.length > 0 ? [`на сайте это одна из страниц таблицы, другие: ${tokens.join(' ')}`] : [];
  }
  return [];
}
