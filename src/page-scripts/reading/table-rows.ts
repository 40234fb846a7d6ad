import { shortText } from '../seeing/clean-text.ts';
import type { SeenRead } from '../seeing/seen-text.ts';
import { shownText } from './element-names.ts';
import { seen } from './page-sight.ts';
import { isRendered } from './shown-elements.ts';
import { CELLS, ROWS, TABLES } from './text-blocks.ts';

const CELL_CHARS = 40;
/** No call tells more of a cell: what is longer is read as a text. */
export const LONGEST_CELL_CHARS = 1600;

export function rowsIn(table: Element): readonly Element[] {
  if (table.localName === 'table') return Array.from((table as HTMLTableElement).rows);
  return Array.from(table.querySelectorAll(ROWS)).filter((row) => row.parentElement?.closest(TABLES) === table);
}

export function cellsIn(row: Element): readonly Element[] {
  if (row.localName === 'tr') return Array.from((row as HTMLTableRowElement).cells);
  return Array.from(row.querySelectorAll(CELLS)).filter((cell) => cell.parentElement?.closest(ROWS) === row);
}

/** The texts of a row. */
export const cellsOf = (row: Element | undefined, chars = CELL_CHARS) =>
  row ? cellsIn(row).map((cell) => shortText(shownText(cell) || pictureIn(cell), chars)) : [];

const PICTURES = 'img, svg, canvas, [role="img"]';

/** What a cell shows that has no text; empty: nothing. */
export function pictureIn(cell: Element): string {
  const picture = Array.from(cell.querySelectorAll(PICTURES)).find((each) => isRendered(each));
  if (!picture) return '';
  const [file] = picture.getAttribute('src')?.match(/[^/]+(?=\.\w+(?:[?#]|$))/) ?? [];
  const name =
    ['alt', 'aria-label', 'title'].map((attribute) => picture.getAttribute(attribute)).find(Boolean) ||
    picture.querySelector('title')?.textContent ||
    picture.querySelector('use')?.getAttribute('href')?.split('#')[1] ||
    file;
  return name ? `[картинка: ${shortText(name, CELL_CHARS)}]` : '[картинка]';
}

export interface TableParts {
  readonly head: Element | undefined;
  /** Also those that aren't shown now. */
  readonly body: readonly Element[];
}

/** `plainHead`: without any headings the first row counts as the head. */
export function partsOf(table: Element, plainHead = false): TableParts {
  const { tHead } = table as Partial<HTMLTableElement>;
  const rows = rowsIn(table);
  const [first] = rows;
  const isHead = plainHead || first?.querySelector(':scope > th, [role="columnheader"]');
  const head = tHead?.rows[0] ?? (isHead ? first : undefined);
  return { head, body: rows.filter((row) => row !== head && (!tHead || row.parentElement !== tHead)) };
}

/** Whether a table lays out texts that are longer than it could tell. */
export const holdsLongText = (table: Element) =>
  rowsIn(table).some((row) => cellsIn(row).some(({ textContent }) => textContent.length > LONGEST_CELL_CHARS));

/** Whether an element is drawn, and something of its text is seen. */
export function isLaidOut(element: Element): boolean {
  const isRead = ({ text, folded }: SeenRead) => !folded && /\S/.test(text);
  // Mostly the first text tells.
  const texts = element.ownerDocument.createTreeWalker(element, NodeFilter.SHOW_TEXT);
  while (texts.nextNode()) {
    const { nodeValue, parentElement } = texts.currentNode;
    if (parentElement && /\S/.test(nodeValue ?? '')) {
      if (isRead(seen.read(parentElement))) return true;
      break;
    }
  }
  const all = seen.read(element);
  return isRead(all) || !(all.folded || all.lost);
}
