/*
 * Archives chats, brings them back and moves them between groups, with a notice that is worded
 * anew as answers come in. The exported edits go through `changeTold`, which shows the notice,
 * waits for `patchThreads` and then lets the notice run out. `tellOutcome` keeps the set of
 * refused chats, and both the wording and the undo action are built from the rest. The undo
 * doesn't pass through `changeTold`: `bringBack` works from rows and pins noted before the
 * archiving and shows a notice only when something fails.
 */
import type { QueryClient } from '@tanstack/react-query';
import type { ThreadGroupView } from '../../../contract/thread-groups.ts';
import type { ThreadPatch, ThreadView } from '../../../contract/threads.ts';
import { pluralRu } from '../../../shared/plural-ru.ts';
import { toast } from '../../kit/toast-store.ts';
import { cachedRows, type EditFailure, pendingEditsOf } from '../queries/edit-overlays.ts';
import { patchThreads } from './patch-threads.ts';

/** «5 чатов» */
export function chats(count: number): string {
  return `${count} ${pluralRu(count, ['чат', 'чата', 'чатов'])}`;
}

type Ids = readonly string[];

export function archiveThreads(cache: QueryClient, wanted: Ids): void {
  // Read before the patch goes out, since the undo needs the chats as they were.
  const rows = cachedRows(cache, wanted);
  const { entries } = pendingEditsOf(cache).state;
  // The server may not know the chat yet.
  const pinned = wanted.filter((id) => (rows.get(id) ?? entries.get(id)?.overlay)?.pinned_at);
  // Archived once more, a chat would forget that it was pinned.
  const ids = wanted.filter((id) => (rows.get(id)?.archived_at ?? null) === null);
  // With nothing left to archive, this returns without a notice or a request.
  void changeTold(cache, {
    ids,
    patch: { archived: true },
    title: ids.length > 1 ? 'Не удалось архивировать чаты' : 'Не удалось архивировать чат',
    // `done` lacks the refused chats, so the undo doesn't touch them.
    told: (done) => ({
      title: ids.length > 1 ? `В архиве: ${chats(done.length)}` : 'Чат в архиве',
      action: { label: 'Вернуть', onClick: () => bringBack(cache, done, { rows, pinned }) },
    }),
  });
}

/** Out of the archive, and to where they were. */
function bringBack(
  cache: QueryClient,
  ids: Ids,
  { rows, pinned }: { readonly rows: ReadonlyMap<string, ThreadView>; readonly pinned: Ids },
): void {
  // Shared by all patches below, so several failures end up in one notice.
  const { failure } = tellOutcome({ ids, title: restoreFailure(ids) });
  // The noted rows are from before the archiving; the undo has to start from chats that are
  // archived and have lost their pin.
  const archived = { archived_at: Date.now(), pinned_at: null };
  const inArchive = new Map([...rows].map(([id, row]) => [id, { ...row, ...archived }]));
  for (const id of ids.filter((id) => pinned.includes(id))) {
    // The patch holds the pin alone, without `archived: false`.
    void patchThreads(cache, { ids: [id], patch: { pinned: true }, failure, rows: inArchive });
  }
  const others = ids.filter((id) => !pinned.includes(id));
  if (others.length === 0) return;
  void patchThreads(cache, { ids: others, patch: { archived: false }, failure, rows: inArchive });
}

const restoreFailure = (ids: Ids) =>
  ids.length > 1 ? 'Не удалось вернуть чаты из архива' : 'Не удалось вернуть чат из архива';

export function restoreThreads(cache: QueryClient, ids: Ids): void {
  void changeTold(cache, {
    ids,
    patch: { archived: false },
    title: restoreFailure(ids),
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
    title: ids.length > 1 ? 'Не удалось переместить чаты' : 'Не удалось переместить чат',
    told: (done) => ({
      title: `${group ? `Перемещено в «${group.name}»` : 'Убрано из группы'}: ${chats(done.length)}`,
    }),
  });
}

interface Outcome extends Pick<EditFailure, 'title'> {
  readonly ids: Ids;
  /** What the person reads of the chats that were changed; absent where the lists show enough. */
  told?(done: Ids): Parameters<typeof toast>[0];
}

interface ToldChange extends Outcome {
  readonly patch: ThreadPatch;
}

async function changeTold(cache: QueryClient, { patch, ...outcome }: ToldChange): Promise<void> {
  const { ids } = outcome;
  if (ids.length === 0) return;
  const { failure, answered } = tellOutcome(outcome);
  await patchThreads(cache, { ids, patch, failure });
  answered();
}

/**
 * Says at once what has been done, and puts it right when the server refuses some of it, however late. Until the server
 * has answered, the notice stays.
 */
function tellOutcome({ ids, title, told }: Outcome): { readonly failure: EditFailure; answered(): void } {
  // A set, so a chat that is reported twice counts once.
  const unchanged = new Set<string>();
  let isAnswered = false;
  const words = (): Parameters<typeof toast>[0] => {
    // With five chats and two refused, the title speaks of three and the description says "2 из
    // 5". With all refused, the bare failure title remains.
    const done = ids.filter((id) => !unchanged.has(id));
    if (done.length === 0) return { variant: 'destructive', title };
    const part = `${title}: ${unchanged.size} из ${ids.length}`;
    if (!told) return { variant: 'destructive', title: part };
    return {
      ...told(done),
      ...(unchanged.size > 0 && { variant: 'destructive', description: part }),
      ...(!isAnswered && { duration: null }),
    };
  };
  let notice = told && toast(words());
  const tell = (more: Ids) => {
    for (const id of more) unchanged.add(id);
    // Without a notice that can still be changed, a new one is shown and used from then on.
    if (!notice?.change(words())) notice = toast(words());
  };
  return {
    failure: { title, tell },
    answered() {
      isAnswered = true;
      notice?.change(words());
    },
  };
}
