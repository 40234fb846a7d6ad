import { keepPreviousData, type QueryClient, useQuery } from '@tanstack/react-query';
import type { FilePreparation } from '../../contract/file-preparation.ts';
import type { LibraryView } from '../../contract/files.ts';
import { bridge } from '../page-bridge.ts';
import { reread, valueOrThrow } from '../state/query-client.ts';
import { SEARCH_DELAY_MS } from '../state/use-delayed.ts';

/** Begins the key of everything that is known of the person's files. */
const FILES_KEY = 'my-files';
const REFRESH_MS = 30_000;
/** While the server can't be heard. */
const LOST_REFRESH_MS = 5000;
const PREPARING_REFRESH_MS = 5000;
const LISTS = {
  refetchInterval: ({ state }: { readonly state: { readonly status: string } }) =>
    state.status === 'error' ? LOST_REFRESH_MS : REFRESH_MS,
  refetchOnReconnect: false,
  gcTime: 10 * 60_000,
};

/** A change of one file may change every list, and where others are used. */
export const rereadFiles = (cache: QueryClient) => reread(cache, [FILES_KEY]);

/** Has files read anew whenever a chat is given some, until the returned function is called. */
export function keepFilesFresh(cache: QueryClient): () => void {
  return bridge().files.onLinked(() => void rereadFiles(cache));
}

export function useLibraryFiles(view: LibraryView, search: string) {
  const q = search.trim();
  return useQuery({
    queryKey: [FILES_KEY, view, q],
    async queryFn({ signal }) {
      if (q) await new Promise((resolve) => setTimeout(resolve, SEARCH_DELAY_MS));
      signal.throwIfAborted();
      return valueOrThrow(await bridge().files.list(q ? { view, q } : { view }));
    },
    placeholderData: keepPreviousData,
    ...LISTS,
  });
}

/** The files of one chat. */
export function useThreadFiles(chatId: string | null) {
  return useQuery({
    queryKey: [FILES_KEY, 'thread', chatId],
    queryFn: async () => valueOrThrow(await bridge().files.list({ threadId: chatId ?? '' })),
    enabled: chatId !== null,
    ...LISTS,
  });
}

export function useFileUsage(fileId: string) {
  return useQuery({
    queryKey: [FILES_KEY, 'usage', fileId],
    queryFn: async () => valueOrThrow(await bridge().files.usage(fileId)),
    gcTime: LISTS.gcTime,
  });
}

/** The main process refuses a reading under a name that is still in use. */
let readings = 0;

/** How far the server is with a file; nothing until that is known. */
export function useFilePreparation(fileId: string): FilePreparation['state'] | undefined {
  const { data } = useQuery({
    queryKey: [FILES_KEY, 'preparation', fileId],
    async queryFn() {
      readings += 1;
      const readingId = `context-${fileId}-${readings}`;
      return valueOrThrow(await bridge().chat.filePreparation({ fileId, readingId, waitMs: 0 }));
    },
    refetchInterval: ({ state }) => state.data?.state === 'preparing' && PREPARING_REFRESH_MS,
    gcTime: LISTS.gcTime,
  });
  return data?.state;
}
