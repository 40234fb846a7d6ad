import { type RefObject, useEffect, useEffectEvent, useRef } from 'react';
import { ThreadListUnavailable } from './server-threads.ts';

const RETRY_MS = 5000;

interface PagedList {
  readonly data: unknown;
  readonly hasNextPage: boolean;
  readonly isFetching: boolean;
  readonly isFetchNextPageError: boolean;
  readonly error: unknown;
  fetchNextPage(): unknown;
  refetch(): unknown;
}

/** For the button itself, too. */
export function loadMore({ error, fetchNextPage, refetch }: PagedList): void {
  // The server no longer knows where the last page ended: the list is read anew.
  const isLost = error instanceof ThreadListUnavailable && error.message === 'invalid_cursor';
  void (isLost ? refetch() : fetchNextPage());
}

/** Loads a list's next page as soon as the button for it, which gets the ref, comes into view. */
export function useLoadMore(list: PagedList): RefObject<HTMLButtonElement | null> {
  const button = useRef<HTMLButtonElement>(null);
  const { data, hasNextPage, isFetching, isFetchNextPageError } = list;
  const load = useEffectEvent(() => loadMore(list));

  // biome-ignore lint/correctness/useExhaustiveDependencies: a new page may leave the button in view
  useEffect(() => {
    const element = button.current;
    if (!element || !hasNextPage || isFetching) return;
    const observer = new IntersectionObserver((entries) => {
      if (entries.some(({ isIntersecting }) => isIntersecting)) load();
    });
    const timer = setTimeout(() => observer.observe(element), isFetchNextPageError ? RETRY_MS : 0);
    return () => {
      clearTimeout(timer);
      observer.disconnect();
    };
  }, [data, hasNextPage, isFetching, isFetchNextPageError]);
  return button;
}
