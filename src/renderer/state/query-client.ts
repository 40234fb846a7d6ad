import { focusManager, QueryClient, type QueryKey } from '@tanstack/react-query';
import type { Result } from '../../shared/result.ts';

/** Makes the cache that all lists are read from: chats, tasks and files. */
export function createSidebarQueryClient(): QueryClient {
  focusManager.setEventListener(followWindowFocus);
  return new QueryClient({
    defaultOptions: {
      queries: {
        retry: false,
        staleTime: 0,
        gcTime: Number.POSITIVE_INFINITY,
        // The main process answers whatever the network does.
        networkMode: 'always',
      },
    },
  });
}

/** The library itself would take a window for focused as long as it can be seen. */
function followWindowFocus(setFocused: (focused: boolean) => void): () => void {
  const end = new AbortController();
  addEventListener('focus', () => setFocused(true), end);
  addEventListener('blur', () => setFocused(false), end);
  return () => end.abort();
}

/** Has all that is known under a key read anew, now or as soon as somebody shows it. Ends when it is there. */
export function reread(cache: QueryClient, queryKey: QueryKey): Promise<void> {
  // The cache itself lets a first read go on, which may have begun before the change.
  void cache.cancelQueries({ queryKey, type: 'active' }, { silent: true });
  return cache.invalidateQueries({ queryKey });
}

/** The cache keeps failures apart from data by what is thrown. */
export function valueOrThrow<Value>(answer: Result<Value>): Value {
  if (!answer.ok) throw new Error(answer.reason);
  return answer.value;
}
