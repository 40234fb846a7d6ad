import type { QueryClient } from '@tanstack/react-query';
import type { ThreadPatch, ThreadView } from '../../../contract/threads.ts';
import { groupBy } from '../../../shared/group-by.ts';
import type { ThreadRefused, ThreadSynced } from '../../../shared/thread-list.ts';
import { toast } from '../../kit/toast-store.ts';
import { bridge, refusalOf } from '../../page-bridge.ts';
import { whenQuiet } from '../../state/when-quiet.ts';
import { THREAD_GROUPS_KEY } from '../queries/chat-groups.ts';
import { wasDeletedHere } from '../queries/deleted-here.ts';
import {
  type EditFailure,
  type LostEdit,
  type NewEdit,
  type PendingEdits,
  pendingEditsOf,
  type ThreadOverlay,
} from '../queries/edit-overlays.ts';
import { waitingEdits } from '../queries/server-threads.ts';

export interface ThreadPatchRequest {
  readonly ids: readonly string[];
  readonly patch: ThreadPatch;
  /** Null where nobody needs to know. */
  readonly failure: EditFailure | null;
  /** Chats that may be on no list any more, as they were. */
  readonly rows?: ReadonlyMap<string, ThreadView>;
}

/** A queued edit is shown until the server can be reached and has answered. */
export type EditState = 'applied' | 'queued' | 'refused' | 'failed';

/** Changes chats: in the lists at once, at the server as soon as possible. What it refuses is taken back and told. */
export async function patchThreads(
  cache: QueryClient,
  { ids, patch, failure, rows }: ThreadPatchRequest,
): Promise<ReadonlyMap<string, EditState>> {
  const edits = pendingEditsOf(cache);
  const edit = edits.claim({ ids, ...shownAs(patch), failure, rows });
  const states = await send(ids, patch);
  const idsIn = (wanted: readonly EditState[]) => ids.filter((id) => wanted.includes(states.get(id) ?? 'failed'));
  edits.settle(idsIn(['applied']), edit);
  tellLost(takeBack(cache, idsIn(['refused', 'failed']), (claim) => claim.edit === edit));
  return states;
}

/**
 * What lists show of an edit, with what the server does besides: a chat that joins the archive or a group is unpinned, and
 * one that is pinned leaves the archive.
 */
function shownAs(patch: ThreadPatch): Pick<NewEdit, 'overlay' | 'patched'> {
  const { pinned, archived, group_id, read } = patch;
  const overlay: ThreadOverlay = {
    ...((archived || group_id) && { pinned_at: null }),
    ...(pinned && { archived_at: null }),
    ...(archived !== undefined && { archived_at: archived ? Date.now() : null }),
    ...(pinned !== undefined && { pinned_at: pinned ? Date.now() : null }),
    ...(group_id !== undefined && { group_id }),
    ...(read !== undefined && { unread: !read }),
  };
  return { overlay, patched: Object.keys(patch) as (keyof ThreadPatch)[] };
}

async function send(ids: readonly string[], patch: ThreadPatch): Promise<ReadonlyMap<string, EditState>> {
  const { chat } = bridge();
  const [id] = ids;
  if (id !== undefined && ids.length === 1) {
    const answer = await chat.patchThread(id, patch).catch(refusalOf);
    return new Map([[id, answer.ok ? answer.value.state : 'failed']]);
  }
  // All at once, however many they are: the main process finishes what it has been given, whatever becomes of this page.
  const answer = await chat.patchThreads({ ids: [...ids], ...patch }).catch(refusalOf);
  const states = new Map<string, EditState>(ids.map((id) => [id, 'failed']));
  if (answer.ok) for (const { id, state } of answer.value.results) states.set(id, state);
  return states;
}

const told = new WeakSet<EditFailure>();

function tellLost(lost: readonly LostEdit[]): void {
  for (const [failure, edits] of groupBy(lost, (edit) => edit.failure)) {
    if (failure.tell) failure.tell(edits.map(({ id }) => id));
    else if (!told.has(failure)) toast({ variant: 'destructive', title: failure.title });
    told.add(failure);
  }
}

/** Lists show again what the server has. Gives what has to be told. */
function takeBack(
  cache: QueryClient,
  ids: readonly string[],
  pick: Parameters<PendingEdits['release']>[1],
): readonly LostEdit[] {
  return pendingEditsOf(cache)
    .release(ids, pick)
    .filter(({ id }) => !wasDeletedHere(cache, id));
}

/** Lists show a change that the server makes by itself, once it has been asked for something else. */
export function holdOverlay(
  cache: QueryClient,
  ids: readonly string[],
  overlay: ThreadOverlay,
): { settle(): void; drop(): void } {
  const edits = pendingEditsOf(cache);
  const edit = edits.claim({ ids, overlay, patched: [], failure: null });
  return {
    settle: () => edits.settle(ids, edit),
    drop: () => void edits.release(ids, (claim) => claim.edit === edit),
  };
}

/** Those of many chats come one by one, and are shown at once. */
const REFUSALS_SETTLE_MS = 50;

/** Takes what the main process tells of edits that waited for the server, until the returned function is called. */
export function followEdits(cache: QueryClient): () => void {
  const edits = pendingEditsOf(cache);
  const synced = ({ threadId, cause }: ThreadSynced) => {
    if (cause === 'patch') edits.settle([threadId]);
  };
  const refusals: ThreadRefused[] = [];
  const takeRefusal = ({ threadId, code, fields }: ThreadRefused): readonly LostEdit[] => {
    // The chat is gone, and its row will be.
    if (code === 'thread_deleted') {
      edits.release([threadId], () => true);
      return [];
    }
    if (code === 'group_not_found') void cache.invalidateQueries({ queryKey: THREAD_GROUPS_KEY });
    const lost = takeBack(cache, [threadId], ({ patched }) => patched.some((field) => fields.includes(field)));
    // The server has made all else, unless a later edit has taken the place of the refused one and is on its way.
    if (fields.length > 0) edits.settle([threadId]);
    return lost;
  };
  const takeSoon = whenQuiet(() => tellLost(refusals.splice(0).flatMap(takeRefusal)), REFUSALS_SETTLE_MS);
  const refused = (refusal: ThreadRefused) => {
    refusals.push(refusal);
    takeSoon();
  };
  const showWaiting = () => {
    // Those of this page are shown already. The others were made before it was loaded.
    const unseen = waitingEdits.state.edits.filter(({ id }) => !edits.state.entries.has(id));
    for (const { id, patch, row } of unseen) {
      // That a chat was read is mostly noted without anybody's doing.
      const isAsked = Object.keys(patch).some((field) => field !== 'read');
      const failure = isAsked ? { title: 'Не удалось изменить чат' } : null;
      edits.claim({ ids: [id], ...shownAs(patch), failure, ...(row && { rows: new Map([[id, row]]) }) });
    }
  };
  const { chat } = bridge();
  const ends = [
    chat.onThreadSynced(synced),
    chat.onThreadRefused(refused),
    waitingEdits.subscribe(showWaiting),
    takeSoon.cancel,
  ];
  return () => {
    for (const end of ends) end();
  };
}
