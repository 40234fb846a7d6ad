import type { QueryClient } from '@tanstack/react-query';
import { THREAD_BULK_PATCH_MAX } from '../../../contract/thread-limits.ts';
import type { ThreadPatch, ThreadView } from '../../../contract/threads.ts';
import type { ThreadRefused, ThreadSynced } from '../../../shared/thread-list.ts';
import { toast } from '../../kit/toast-store.ts';
import { bridge, refusalOf } from '../../page-bridge.ts';
import { whenQuiet } from '../../state/when-quiet.ts';
import { THREAD_GROUPS_KEY } from '../queries/chat-groups.ts';
import { wasDeletedHere } from '../queries/deleted-here.ts';
import {
  type EditFailure,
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
  /** Tells in place of `failure` that only these could be changed. */
  readonly tellPart?: (done: readonly string[], failure: EditFailure) => void;
}

/** A queued edit is shown until the server can be reached and has answered. */
export type EditState = 'applied' | 'queued' | 'refused' | 'failed';

/** Changes chats: in the lists at once, at the server as soon as possible. What it refuses is taken back and told. */
export async function patchThreads(
  cache: QueryClient,
  { ids, patch, failure, rows, tellPart }: ThreadPatchRequest,
): Promise<ReadonlyMap<string, EditState>> {
  const edits = pendingEditsOf(cache);
  const edit = edits.claim({ ids, ...shownAs(patch), failure, rows });
  const states = await send(ids, patch);
  const idsIn = (wanted: readonly EditState[]) => ids.filter((id) => wanted.includes(states.get(id) ?? 'failed'));
  edits.settle(idsIn(['applied']), edit);
  const done = idsIn(['applied', 'queued']);
  const tell = tellPart && done.length > 0 ? (failure: EditFailure) => tellPart(done, failure) : tellFailure;
  takeBack(cache, idsIn(['refused', 'failed']), (claim) => claim.edit === edit, tell);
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
  const states = new Map<string, EditState>(ids.map((id) => [id, 'failed']));
  for (let start = 0; start < ids.length; start += THREAD_BULK_PATCH_MAX) {
    const answer = await chat
      .patchThreads({ ids: ids.slice(start, start + THREAD_BULK_PATCH_MAX), ...patch })
      .catch(refusalOf);
    if (answer.ok) for (const { id, state } of answer.value.results) states.set(id, state);
  }
  return states;
}

const told = new WeakSet<EditFailure>();

const tellFailure = ({ title }: EditFailure): void => {
  toast({ variant: 'destructive', title });
};

/** Lists show again what the server has. */
function takeBack(
  cache: QueryClient,
  ids: readonly string[],
  pick: Parameters<PendingEdits['release']>[1],
  tell = tellFailure,
): void {
  const stillThere = ids.filter((id) => !wasDeletedHere(cache, id));
  pendingEditsOf(cache).release(
    ids.filter((id) => !stillThere.includes(id)),
    pick,
  );
  for (const { failure } of pendingEditsOf(cache).release(stillThere, pick)) {
    if (!failure || told.has(failure)) continue;
    told.add(failure);
    tell(failure);
  }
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
  const takeRefusal = ({ threadId, code, fields }: ThreadRefused) => {
    // The chat is gone, and its row will be.
    if (code === 'thread_deleted') return void edits.release([threadId], () => true);
    if (code === 'group_not_found') void cache.invalidateQueries({ queryKey: THREAD_GROUPS_KEY });
    takeBack(cache, [threadId], ({ patched }) => patched.some((field) => fields.includes(field)));
    // The server has made all else, unless a later edit has taken the place of the refused one and is on its way.
    if (fields.length > 0) edits.settle([threadId]);
  };
  const takeSoon = whenQuiet(() => refusals.splice(0).forEach(takeRefusal), REFUSALS_SETTLE_MS);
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
