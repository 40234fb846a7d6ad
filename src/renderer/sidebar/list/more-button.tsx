import { useEffect, useEffectEvent, useRef } from 'react';
import { Button } from '../../kit/button.tsx';
import { mergeClasses } from '../../kit/merge-classes.ts';
import { ThreadListUnavailable } from '../queries/server-threads.ts';

const RETRY_MS = 5000;

interface MoreButtonProps {
  readonly list: {
    readonly data: unknown;
    readonly isFetching: boolean;
    readonly isFetchNextPageError: boolean;
    readonly error: unknown;
    fetchNextPage(): unknown;
    refetch(): unknown;
  };
  readonly className: string;
}

/** Stands below a list that has a next page, and loads it by itself as soon as it comes into view. */
export function MoreButton({ list, className }: MoreButtonProps) {
  const button = useRef<HTMLButtonElement>(null);
  const { data, isFetching, isFetchNextPageError, error, fetchNextPage, refetch } = list;
  const load = () => {
    // The server no longer knows where the last page ended: the list is read anew.
    const isLost = error instanceof ThreadListUnavailable && error.message === 'invalid_cursor';
    void (isLost ? refetch() : fetchNextPage());
  };
  const loadLatest = useEffectEvent(load);

  // biome-ignore lint/correctness/useExhaustiveDependencies: a new page may leave the button in view
  useEffect(() => {
    const element = button.current;
    if (!element || isFetching) return;
    const observer = new IntersectionObserver((entries) => {
      if (entries.some(({ isIntersecting }) => isIntersecting)) loadLatest();
    });
    const timer = setTimeout(() => observer.observe(element), isFetchNextPageError ? RETRY_MS : 0);
    return () => {
      clearTimeout(timer);
      observer.disconnect();
    };
  }, [data, isFetching, isFetchNextPageError]);

  return (
    <Button
      ref={button}
      size="small"
      off={isFetching}
      onClick={load}
      className={mergeClasses('text-muted-foreground', className)}
    >
      Показать ещё
    </Button>
  );
}
