import { CELL_RANGE, type CellLink } from '../../../shared/local-applications.ts';

const PREFIX = '#excel-cell/';

/** The cells that a link of an answer shows; null for any other link. */
export function parseCellLink(href: string): CellLink | null {
  if (!href.startsWith(PREFIX)) return null;
  try {
    const [book, sheet, range, ...more] = href.slice(PREFIX.length).split('/').map(decodeURIComponent);
    if (!book || !sheet || !range || more.length > 0 || !CELL_RANGE.test(range)) return null;
    return { book, sheet, range };
  } catch {
    return null;
  }
}
