/*
 * Keeps a reading place for each session outside the components, so it survives an unmount.
 * Mounting looks the place up and holds the feed there, while cleanup measures the feed and stores
 * it anew.
 */
import { useEffectEvent, useLayoutEffect } from 'react';
import { createRecentMap } from '../../state/recent-map.ts';
import { holdReadingPlace, type ReadingPlace, readingPlace } from './reading-place.ts';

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
      // A null stored here, for a feed left at its end, makes `comeBack` hold nothing.
      places.set(sessionID, feed && readingPlace(feed));
    };
  }, [sessionID]);
}
