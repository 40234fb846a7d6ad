/*
 * Checks that folding edits into one request leaves a chat as sending them one by one would. The
 * first test folds short lists with mergeThreadPatch and compares the request itself. The second
 * builds many sequences of edits, runs them and their merged form through the test server's own
 * editThread, and compares the resulting marks, so the merge rules are held against the server's
 * behaviour and not against a second copy of them.
 */
import { expect, test } from 'vitest';
import type { BoxDatabase } from '../../../../stand-ins/box/storage/box-database.ts';
import { editThread } from '../../../../stand-ins/box/threads/edit-thread.ts';
import type { ThreadRow } from '../../../../stand-ins/box/threads/thread-view.ts';
import type { ThreadPatch, ThreadView } from '../../../contract/threads.ts';
import { mergeThreadPatch } from './pending-edits.ts';

test.each<[name: string, edits: ThreadPatch[], sent: ThreadPatch]>([
  ['pinned, then archived', [{ pinned: true }, { archived: true }], { archived: true }],
  ['archived, then pinned', [{ archived: true }, { pinned: true }], { pinned: true }],
  ['moved, then pinned there', [{ group_id: 'g' }, { pinned: true }], { group_id: 'g', pinned: true }],
  ['moved, then read', [{ group_id: 'g' }, { read: true, pinned: undefined }], { group_id: 'g', read: true }],
])('a chat %s without a connection: nothing is sent that the server does by itself', (_, edits, sent) => {
  expect(edits.reduce<ThreadPatch>(mergeThreadPatch, {})).toEqual(sent);
});

const EDITS: readonly ThreadPatch[] = [
  { pinned: true },
  { pinned: false },
  { archived: true },
  { archived: false },
  { group_id: 'g' },
  { group_id: null },
  { read: false },
  { pinned: true, group_id: 'g' },
  { pinned: false, archived: true },
];
const SEQUENCES = EDITS.map((edit) => [edit]);
// The loop walks the array that it appends to, so the appended sequences are extended in their
// turn. It ends because a sequence of four edits isn't extended: 9 + 81 + 729 + 6561 = 7380
// sequences.
for (const sequence of SEQUENCES) if (sequence.length < 4) SEQUENCES.push(...EDITS.map((edit) => [...sequence, edit]));

interface Marks {
  readonly pinned_at: number | null;
  readonly archived_at: number | null;
  readonly group_id: string | null;
}

/** What the server makes of the edits. */
function edited(chat: Marks, edits: readonly ThreadPatch[]) {
  // Nothing is stored: the view that editThread returns carries the state from one edit to the
  // next.
  const database = { run: () => 1 } as unknown as BoxDatabase;
  const edit = (view: ThreadView, patch: ThreadPatch) => {
    const row = { ...view, unread: Number(view.unread), info: '{}', preset_sites: null };
    return editThread(database, row as unknown as ThreadRow, patch);
  };
  const { pinned_at, archived_at, group_id, unread } = edits.reduce(edit, { ...chat, unread: false } as ThreadView);
  // Times count only as set or unset, since two runs needn't give the same timestamp.
  return JSON.stringify([pinned_at !== null, archived_at !== null, group_id, unread]);
}

test.each([
  { name: 'plain', pinned_at: null, archived_at: null, group_id: null },
  { name: 'pinned', pinned_at: 1, archived_at: null, group_id: null },
  { name: 'archived', pinned_at: null, archived_at: 1, group_id: 'other' },
])('edits of a $name chat that were merged end as they would one by one', (chat) => {
  // Collecting the sequences that differ shows them in the failure message, where a bare true or
  // false would not.
  const differing = SEQUENCES.filter(
    (edits) => edited(chat, edits) !== edited(chat, [edits.reduce<ThreadPatch>(mergeThreadPatch, {})]),
  );
  expect(differing).toEqual([]);
});
