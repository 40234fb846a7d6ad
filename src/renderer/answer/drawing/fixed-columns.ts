/** A table with more bodies than this is laid out with columns of a known width. */
const MOST_LAID_OUT_TOGETHER = 6;

/**
 * Gives a long table fixed columns, as wide as they have become by themselves: the browser would look at each of its rows
 * again for every word that comes. Later rows may still widen them.
 */
export function fixColumns(table: HTMLTableElement, frame: HTMLElement): void {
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
