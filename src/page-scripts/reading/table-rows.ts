import { shortText } from '../seeing/clean-text.ts';
import type { SeenRead } from '../seeing/seen-text.ts';
import { shownText } from './element-names.ts';
import { seen } from './page-sight.ts';

const CELL_CHARS = 40;

/** The texts of a row. */
export const cellsOf = (row: Element | undefined) =>
  Array.from((row as Partial<HTMLTableRowElement> | undefined)?.cells ?? [], (cell) =>
    shortText(shownText(cell), CELL_CHARS),
  );

export interface TableParts {
  readonly head: HTMLTableRowElement | undefined;
  /** Also those that aren't shown now. */
  readonly body: readonly HTMLTableRowElement[];
}

/** `plainHead`: without any headings the first row counts as the head. */
export function partsOf({ tHead, rows }: HTMLTableElement, plainHead = false): TableParts {
  const [first] = rows;
  const isHead = plainHead || first?.querySelector(':scope > th');
  const head = tHead?.rows[0] ?? (isHead ? first : undefined);
  return { head, body: Array.from(rows).filter((row) => row !== head && row.parentElement !== tHead) };
}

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
