import { leaveEnd } from '../feed/follow-end.ts';
import { holdPlace } from '../feed/reading-place.ts';
import type { FindMatch } from './find-matches.ts';
import './found-text.css';

const FIND_MATCH_HIGHLIGHT = 'chat-find-match';
const FIND_CURRENT_HIGHLIGHT = 'chat-find-current';

export function paintMatches(matches: readonly FindMatch[], current: Range | null): void {
  // Not by spreading: one letter may be found more often than a call takes arguments.
  const all = new Highlight();
  for (const { range } of matches) all.add(range);
  const one = current ? new Highlight(current) : new Highlight();
  one.priority = 1;
  CSS.highlights.set(FIND_MATCH_HIGHLIGHT, all);
  CSS.highlights.set(FIND_CURRENT_HIGHLIGHT, one);
}

export function clearMatches(): void {
  CSS.highlights.delete(FIND_MATCH_HIGHLIGHT);
  CSS.highlights.delete(FIND_CURRENT_HIGHLIGHT);
}

/** Brings the current match into view and keeps it there while the messages around it are drawn. */
export function revealCurrent(feed: HTMLElement, current: () => Range | null): () => void {
  leaveEnd(feed);
  return holdPlace(feed, () => {
    const range = current();
    if (!range || range.collapsed) return 0;
    revealSideways(range, feed);
    makeRoom(range, feed);
    return wayToMatch(range, feed);
  });
}

/** The first lines of a chat can't be scrolled out from under the bar. */
function makeRoom(range: Range, feed: HTMLElement): void {
  const covered = feed.getBoundingClientRect().top + TOP_CLEARANCE_PX - range.getBoundingClientRect().top;
  if (feed.scrollTop < 1 && covered > 0) feed.style.paddingTop = `${roomOf(feed) + covered}px`;
}

/** What is read stays where it is, as far as that goes. */
export function takeRoomBack(feed: HTMLElement): void {
  const room = roomOf(feed);
  if (room === 0) return;
  const top = feed.scrollTop - room;
  feed.style.paddingTop = '';
  feed.scrollTop = top;
}

const roomOf = (feed: HTMLElement) => parseFloat(feed.style.paddingTop) || 0;

const SCROLLS_SIDEWAYS = /auto|scroll/;

function revealSideways(range: Range, feed: Element): void {
  const { startContainer } = range;
  let element = startContainer instanceof Element ? startContainer : startContainer.parentElement;
  for (; element && element !== feed; element = element.parentElement) {
    if (element.scrollWidth <= element.clientWidth) continue;
    if (!SCROLLS_SIDEWAYS.test(getComputedStyle(element).overflowX)) continue;
    const match = range.getBoundingClientRect();
    const { left, right, width } = element.getBoundingClientRect();
    if (match.left < left || match.right > right) element.scrollLeft += match.left - left - width / 2;
  }
}

/** Under the bar. */
const TOP_CLEARANCE_PX = 64;
const BOTTOM_CLEARANCE_PX = 16;

/** Into the middle, unless it can be seen where it is. */
function wayToMatch(range: Range, feed: Element): number {
  const match = range.getBoundingClientRect();
  const { top, bottom } = feed.getBoundingClientRect();
  if (match.top >= top + TOP_CLEARANCE_PX && match.bottom <= bottom - BOTTOM_CLEARANCE_PX) return 0;
  return (match.top + match.bottom - top - bottom) / 2;
}
