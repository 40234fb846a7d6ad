import { type QueryClient, queryOptions } from '@tanstack/react-query';
import type { SkillFolderRow, SkillRow } from '../../../shared/skill-row.ts';
import { bridge } from '../../page-bridge.ts';
import { reread, valueOrThrow } from '../../state/query-client.ts';

const ASK_AGAIN_MS = 10_000;

/** Every skill that the person can see. A list that was read once stays while the server can't be asked. */
export const shelfQuery = queryOptions({
  queryKey: ['skills', 'shelf'],
  queryFn: async () => valueOrThrow(await bridge().chat.skillSettings()),
  refetchInterval: ({ state }) => (state.status === 'error' ? ASK_AGAIN_MS : false),
});

export const foldersQuery = queryOptions({
  queryKey: ['skills', 'folders'],
  queryFn: async () => valueOrThrow(await bridge().chat.skillFolders()),
});

/** What the screen of the skills keeps of the server's lists. */
export interface SkillShelf {
  rows(): readonly SkillRow[];
  show(id: string, enabled: boolean): void;
  addFolder(folder: SkillFolderRow): void;
  reread(): Promise<void>;
  rereadFolders(): Promise<void>;
}

export function createSkillShelf(cache: QueryClient): SkillShelf {
  return {
    rows: () => cache.getQueryData(shelfQuery.queryKey) ?? [],
    show(id, enabled) {
      const shelf = cache.getQueryCache().find<readonly SkillRow[]>({ queryKey: shelfQuery.queryKey });
      // Data that is set otherwise would count as an answer of the server, which may be away.
      if (shelf?.state.data) shelf.setState({ data: withEnabled(shelf.state.data, [id], enabled) });
    },
    addFolder: (folder) => void cache.setQueryData(foldersQuery.queryKey, (folders = []) => [...folders, folder]),
    reread: () => reread(cache, shelfQuery.queryKey),
    rereadFolders: () => reread(cache, foldersQuery.queryKey),
  };
}

/** The rows as they will be once the server has taken the choice. */
function withEnabled(rows: readonly SkillRow[], ids: readonly string[], enabled: boolean): readonly SkillRow[] {
  return rows.map((row) => (ids.includes(row.id) ? { ...row, enabled } : row));
}
