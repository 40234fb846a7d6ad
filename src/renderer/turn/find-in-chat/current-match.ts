import type { FindMatch } from './find-matches.ts';

/** With which match a search begins: the one that the person had found before, or what they see. */
export function startingIndex(matches: readonly FindMatch[], from: Range | null, feed: Element): number {
  if (matches.length === 0) return -1;
  if (from === null) return firstBelowTop(matches, feed);
  const next = lowestIndex(matches, ({ range }) => from.comparePoint(range.startContainer, range.startOffset) >= 0);
  if (next < matches.length) return next;
  // Which is the first of all is known only once the whole chat is there.
  return isPart(feed) ? matches.length - 1 : 0;
}

/** Whether some of its messages haven't been read or drawn yet. */
export const isPart = (feed: Element) => feed.querySelector('[data-missing-messages], article:empty') !== null;

/** Where the current match is once the chat has changed. */
export function heldIndex(
  matches: readonly FindMatch[],
  previous: FindMatch | undefined,
  previousIndex: number,
): number {
  if (previous) {
    const same = matches.findIndex(({ root, ordinal }) => root === previous.root && ordinal === previous.ordinal);
    const held = same === -1 ? matches.findLastIndex(({ root }) => root === previous.root) : same;
    if (held !== -1) return held;
  }
  return Math.min(Math.max(previousIndex, 0), matches.length - 1);
}

function firstBelowTop(matches: readonly FindMatch[], feed: Element): number {
  const edge = feed.getBoundingClientRect().top;
  return Math.min(
    lowestIndex(matches, (match) => reachesBelow(edge, match, feed)),
    matches.length - 1,
  );
}

/**
 * What isn't laid out has a place of a guessed height, out of which its text may hang. So the places around a match are
 * asked first, which also saves laying it out.
 */
function reachesBelow(edge: number, { root, range }: FindMatch, feed: Element): boolean {
  const around: (Element | Range)[] = [liveRange(range)];
  for (let place: Element | null = root; place && place !== feed; place = place.parentElement) around.unshift(place);
  for (const place of around) {
    const { top, bottom } = place.getBoundingClientRect();
    if (bottom < edge) return false;
    if (top > edge) return true;
  }
  return true;
}

/** The number of items when it holds for none; once it holds for one, it must hold for all that follow. */
function lowestIndex<Item>(items: readonly Item[], holds: (item: Item) => boolean): number {
  let lowest = 0;
  for (let end = items.length; lowest < end; ) {
    const middle = Math.floor((lowest + end) / 2);
    const item = items[middle];
    if (item !== undefined && holds(item)) end = middle;
    else lowest = middle + 1;
  }
  return lowest;
}

/** One that can be measured, and that the page keeps where it belongs. */
export function liveRange({ startContainer, startOffset, endContainer, endOffset }: StaticRange): Range {
  const range = document.createRange();
  range.setStart(startContainer, startOffset);
  range.setEnd(endContainer, endOffset);
  return range;
}
