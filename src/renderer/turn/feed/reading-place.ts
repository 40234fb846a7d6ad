import { useEffectEvent, useLayoutEffect } from 'react';
import { createRecentMap } from '../../../shared/recent-map.ts';
import { isAtEnd } from './follow-end.ts';
import { rowOf } from './message-row.tsx';

/** What stands at the top of a feed. Messages keep their order, while their heights come only as they are drawn. */
interface ReadingPlace {
  readonly message: string;
  /** How far its beginning is above the top edge. */
  readonly above: number;
}

const places = createRecentMap<string, ReadingPlace | null>();

const findFeed = () => document.querySelector<HTMLElement>('[data-feed]');

/** Whoever comes back to a chat finds it where they left it. */
export function useReadingPlace(sessionID: string | null): void {
  const comeBack = useEffectEvent(() => {
    const feed = findFeed();
    const place = sessionID !== null && places.get(sessionID);
    return feed && place ? holdReadingPlace(feed, place) : undefined;
  });
  useLayoutEffect(() => comeBack(), []);

  useLayoutEffect(() => {
    if (sessionID === null) return;
    return () => {
      const feed = findFeed();
      places.set(sessionID, feed && readingPlace(feed));
    };
  }, [sessionID]);
}

/** The message to which the chat opens; null when it opens at its end. */
export function messageToOpenAt(sessionID: string): string | null {
  return places.get(sessionID)?.message ?? null;
}

/** Null at the end, where a chat opens anyway. */
function readingPlace(feed: HTMLElement): ReadingPlace | null {
  if (isAtEnd(feed)) return null;
  const edge = feed.getBoundingClientRect().top;
  const rows = feed.querySelectorAll<HTMLElement>('[data-message]');
  // Measuring what is far away makes the page lay it out, so only a few are asked.
  let first = 0;
  for (let end = rows.length - 1; first < end; ) {
    const middle = Math.floor((first + end) / 2);
    if ((rows[middle]?.getBoundingClientRect().bottom ?? 0) > edge) end = middle;
    else first = middle + 1;
  }
  const row = rows[first];
  const message = row?.dataset.message;
  return row && message ? { message, above: edge - row.getBoundingClientRect().top } : null;
}

/** By then all that is in view has been drawn. */
const SETTLED_MS = 600;
/** On a busy computer, whose frames are long, the messages there may take longer to be drawn. */
const STILL_FRAMES = 10;

function holdReadingPlace(feed: HTMLElement, { message, above }: ReadingPlace): () => void {
  const row = rowOf(feed, message);
  return holdPlace(feed, () => (row ? row.getBoundingClientRect().top + above - feed.getBoundingClientRect().top : 0));
}

let held = new AbortController();

/**
 * Goes to a place and stays there while the messages around it are drawn, unless the person goes elsewhere. `shift` tells
 * how far it is, and `pace` how much of that each frame takes.
 */
export function holdPlace(feed: HTMLElement, shift: () => number, pace = 1): () => void {
  // Two places at once would pull the feed to and fro.
  held.abort();
  const moved = new AbortController();
  held = moved;
  for (const act of ['wheel', 'pointerdown', 'keydown']) {
    addEventListener(act, () => moved.abort(), { signal: moved.signal, capture: true, passive: true });
  }
  const settledAt = performance.now() + SETTLED_MS;
  let stillFrames = 0;
  const hold = () => {
    if (moved.signal.aborted) return;
    const { scrollTop } = feed;
    const isLate = performance.now() >= settledAt;
    const way = shift();
    if (Math.abs(way) >= 1) feed.scrollTop += isLate ? way : way * pace;
    stillFrames = feed.scrollTop === scrollTop ? stillFrames + 1 : 0;
    if (isLate && stillFrames >= STILL_FRAMES) moved.abort();
    else requestAnimationFrame(hold);
  };
  hold();
  return () => moved.abort();
}
