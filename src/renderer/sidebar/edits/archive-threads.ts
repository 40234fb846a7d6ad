import type { QueryClient } from '@tanstack/react-query';
import type { ThreadGroupView } from '../../../contract/thread-groups.ts';
import type { ThreadView } from '../../../contract/threads.ts';
import { pluralRu } from '../../../shared/plural-ru.ts';
import { toast } from '../../kit/toast-store.ts';
import { cachedRows } from '../queries/edit-overlays.ts';
import { type EditState, patchThreads, type ThreadPatchRequest } from './patch-threads.ts';

/** «5 чатов» */
export function chats(count: number): string {
  return `${count} ${pluralRu(count, ['чат', 'чата', 'чатов'])}`;
}

type Ids = readonly string[];

export function archiveThreads(cache: QueryClient, wanted: Ids): void {
  const rows = cachedRows(cache, wanted);
  // Archived once more, a chat would forget that it was pinned.
  const ids = wanted.filter((id) => (rows.get(id)?.archived_at ?? null) === null);
  void changeTold(cache, {
    ids,
    patch: { archived: true },
    failure: { title: ids.length > 1 ? 'Не удалось архивировать чаты' : 'Не удалось архивировать чат' },
    told: (done) => ({
      title: ids.length > 1 ? `В архиве: ${chats(done.length)}` : 'Чат в архиве',
      action: { label: 'Вернуть', onClick: () => bringBack(cache, done, rows) },
    }),
  });
}

/** Out of the archive, and to where they were. */
function bringBack(cache: QueryClient, ids: Ids, rows: ReadonlyMap<string, ThreadView>): void {
  const failure = restoreFailure(ids);
  const pinnedAt = (id: string) => rows.get(id)?.pinned_at ?? null;
  const archived = { archived_at: Date.now(), pinned_at: null };
  const inArchive = new Map([...rows].map(([id, row]) => [id, { ...row, ...archived }]));
  for (const id of ids.filter((id) => pinnedAt(id) !== null)) {
    void patchThreads(cache, { ids: [id], patch: { pinned: true }, failure, rows: inArchive });
  }
  const others = ids.filter((id) => pinnedAt(id) === null);
  if (others.length === 0) return;
  void patchThreads(cache, { ids: others, patch: { archived: false }, failure, rows: inArchive });
}

const restoreFailure = (ids: Ids) => ({
  title: ids.length > 1 ? 'Не удалось вернуть чаты из архива' : 'Не удалось вернуть чат из архива',
});

export function restoreThreads(cache: QueryClient, ids: Ids): void {
  void changeTold(cache, {
    ids,
    patch: { archived: false },
    failure: restoreFailure(ids),
    told: (done) => ({
      title: ids.length > 1 ? `Из архива возвращено: ${chats(done.length)}` : 'Чат возвращён из архива',
    }),
  });
}

/** Null takes them out of their groups. */
export function moveThreadsToGroup(cache: QueryClient, ids: Ids, group: ThreadGroupView | null): void {
  void changeTold(cache, {
    ids,
    patch: { group_id: group?.id ?? null },
    failure: { title: ids.length > 1 ? 'Не удалось переместить чаты' : 'Не удалось переместить чат' },
    told: (done) => ({
      title: `${group ? `Перемещено в «${group.name}»` : 'Убрано из группы'}: ${chats(done.length)}`,
    }),
  });
}

interface ToldChange extends ThreadPatchRequest {
  /** What the person reads at once, and again when only some of the chats could be changed. */
  told(done: Ids): Parameters<typeof toast>[0];
}

async function changeTold(cache: QueryClient, { told, ...request }: ToldChange): Promise<void> {
  const { ids } = request;
  if (ids.length === 0) return;
  const notice = toast(told(ids));
  const tellPart: ToldChange['tellPart'] = (done, { title }) => {
    notice.dismiss();
    const description = `${title}: ${ids.length - done.length} из ${ids.length}`;
    toast({ ...told(done), variant: 'destructive', description });
  };
  const states = await patchThreads(cache, { ...request, tellPart });
  if (!ids.some((id) => isDone(states.get(id)))) notice.dismiss();
}

const isDone = (state: EditState | undefined) => state === 'applied' || state === 'queued';
