import { type ReactNode, use, useLayoutEffect, useRef } from 'react';
import { escapeHtml } from '../../../shared/escape-html.ts';
import { CopyButton } from '../../kit/copy-button.tsx';
import { copyRichToClipboard } from '../../kit/copy-to-clipboard.ts';
import { useKeyboardScroll } from '../../kit/use-keyboard-scroll.ts';
import { AnswerContext } from '../answer-context.ts';

export function AnswerTable({ children }: { readonly children: ReactNode }) {
  const table = useRef<HTMLTableElement>(null);
  useKeyboardScroll(table);
  const frame = useRef<HTMLDivElement>(null);
  const { growing } = use(AnswerContext);
  // Each time that a row has come.
  useLayoutEffect(() => {
    if (table.current && frame.current) fixColumns(table.current, frame.current);
  });
  const hasGrown = useRef(false);
  useLayoutEffect(() => {
    hasGrown.current ||= growing;
    if (!table.current || !frame.current || frame.current.dataset.long !== undefined) return;
    const { dataset } = frame.current;
    if (growing) delete dataset.whole;
    else if (hasGrown.current) keepPlace(table.current, () => (dataset.whole = ''));
    else dataset.whole = '';
  }, [growing]);

  async function copy() {
    if (!table.current) return false;
    const [headers = [], ...rows] = readTable(table.current);
    return copyRichToClipboard(tableText([headers, ...rows]), tableHtml(headers, rows));
  }

  return (
    <div ref={frame} className="answer-table">
      <CopyButton label="Копировать таблицу" disabled={growing} copy={copy} />
      <div>
        <table ref={table}>{children}</table>
      </div>
    </div>
  );
}

/** A table with more bodies than this is laid out with columns of a known width. */
const MOST_LAID_OUT_TOGETHER = 6;

/**
 * Gives a long table fixed columns, as wide as they have become by themselves: the browser would look at each of its rows
 * again for every word that comes. Later rows may still widen them.
 */
function fixColumns(table: HTMLTableElement, frame: HTMLElement): void {
  const last = table.tBodies[table.tBodies.length - 1];
  if (!last || table.tBodies.length <= MOST_LAID_OUT_TOGETHER) return;
  const { long: fixed } = frame.dataset;
  if (fixed !== undefined) last.dataset.measured = '';
  const wanted = widthsOf((fixed === undefined ? table : last).rows[0]);
  delete last.dataset.measured;
  const widths = (fixed ?? '').split(' ').map(Number);
  const columns = wanted.map((width, column) => Math.max(width, widths[column] ?? 0));
  if (columns.join(' ') === fixed) return;
  frame.dataset.long = columns.join(' ');
  frame.style.setProperty('--columns', columns.map((width) => `${width}px`).join(' '));
}

const widthsOf = (row: HTMLTableRowElement | undefined) =>
  Array.from(row?.cells ?? [], (cell) => Math.ceil(cell.getBoundingClientRect().width));

/** Whoever reads in the middle of a table has the same row before them when its columns change. */
function keepPlace(table: HTMLTableElement, change: () => void): void {
  const scroller = scrollerOf(table);
  const edge = scroller?.getBoundingClientRect().top ?? 0;
  const isWithin = table.getBoundingClientRect().top < edge && table.getBoundingClientRect().bottom > edge;
  const row = isWithin && Array.from(table.rows).find((one) => one.getBoundingClientRect().bottom > edge);
  const top = row ? row.getBoundingClientRect().top : 0;
  change();
  if (row) scroller?.scrollBy({ top: row.getBoundingClientRect().top - top, behavior: 'instant' });
}

/** What moves the element up and down. */
function scrollerOf({ parentElement: parent }: Element): Element | null {
  if (!parent) return null;
  const hasMore = parent.scrollHeight > parent.clientHeight;
  return hasMore && /auto|scroll/.test(getComputedStyle(parent).overflowY) ? parent : scrollerOf(parent);
}

/** The texts of a drawn table, its header first. */
function readTable(table: HTMLTableElement): readonly (readonly string[])[] {
  return Array.from(table.rows, (row) => Array.from(row.cells, (cell) => textOf(cell).replace(/\s+/g, ' ').trim()));
}

/** A formula as it was written, and no footnote signs. A raised digit mustn't join the number before it. */
function textOf(node: Node): string {
  if (node instanceof Element && node.role === 'math') return node.ariaLabel ?? '';
  if (node instanceof HTMLElement && node.dataset.footnoteSign !== undefined) return '';
  if (node instanceof HTMLBRElement) return '\n';
  if (node instanceof HTMLElement && node.tagName === 'SUP') return `^${node.textContent}`;
  return node instanceof Text ? node.data : Array.from(node.childNodes, textOf).join('');
}

/** As spreadsheets take it. */
const tableText = (rows: readonly (readonly string[])[]) => rows.map((row) => row.join('\t')).join('\n');

function tableHtml(headers: readonly string[], rows: readonly (readonly string[])[]): string {
  const head = rowHtml('th', headers);
  const body = rows.map((row) => rowHtml('td', row)).join('');
  return `<table><thead>${head}</thead><tbody>${body}</tbody></table>`;
}

function rowHtml(tag: 'th' | 'td', cells: readonly string[]): string {
  return `<tr>${cells.map((cell) => `<${tag}>${escapeHtml(cell)}</${tag}>`).join('')}</tr>`;
}
