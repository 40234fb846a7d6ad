import { isAtEnd } from './at-end.ts';

/** What stands at the top of a feed. Messages keep their order, while their heights come only as they are drawn. */
export interface ReadingPlace {
  readonly message: number;
  /** How far its beginning is above the top edge. */
  readonly above: number;
}

/** By then all that is in view has been drawn. */
const SETTLED_MS = 600;

const rowsOf = (feed: HTMLElement) => feed.querySelectorAll('article');

/** Null at the end, where one is taken anyway. */
export function readingPlace(feed: HTMLElement): ReadingPlace | null {
  if (isAtEnd(feed)) return null;
  const edge = feed.getBoundingClientRect().top;
  const rows = rowsOf(feed);
  // Measuring what is far away makes the page lay it out, so only a few are asked.
  let first = 0;
  for (let end = rows.length - 1; first < end; ) {
    const middle = Math.floor((first + end) / 2);
    if ((rows[middle]?.getBoundingClientRect().bottom ?? 0) > edge) end = middle;
    else first = middle + 1;
  }
  const row = rows[first];
  return row ? { message: first, above: edge - row.getBoundingClientRect().top } : null;
}

/** Goes to a place and stays there while the messages around it are drawn, unless the person goes elsewhere. */
export function holdReadingPlace(feed: HTMLElement, { message, above }: ReadingPlace): () => void {
  const moved = new AbortController();
  for (const act of ['wheel', 'pointerdown', 'keydown']) {
    addEventListener(act, () => moved.abort(), { signal: moved.signal, capture: true, passive: true });
  }
  const settledAt = performance.now() + SETTLED_MS;
  const hold = () => {
    const row = rowsOf(feed)[message];
    if (moved.signal.aborted || !row) return;
    const shift = row.getBoundingClientRect().top + above - feed.getBoundingClientRect().top;
    if (Math.abs(shift) >= 1) feed.scrollTop += shift;
    if (performance.now() < settledAt) requestAnimationFrame(hold);
    else moved.abort();
  };
  hold();
  return () => moved.abort();
}
