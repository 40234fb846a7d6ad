import { useCallback, useSyncExternalStore } from 'react';

const queries = new Map<string, MediaQueryList>();

/** Making one costs far more than asking it, and a long chat asks a thousand times. */
function queryOf(text: string): MediaQueryList {
  const query = queries.get(text) ?? matchMedia(text);
  queries.set(text, query);
  return query;
}

export function useMediaQuery(text: string): boolean {
  const subscribe = useCallback(
    (listener: () => void) => {
      const query = queryOf(text);
      query.addEventListener('change', listener);
      return () => query.removeEventListener('change', listener);
    },
    [text],
  );
  return useSyncExternalStore(subscribe, () => queryOf(text).matches);
}

/** Whether the person has asked the system for fewer movements. */
export function useReducedMotion(): boolean {
  return useMediaQuery('(prefers-reduced-motion: reduce)');
}
