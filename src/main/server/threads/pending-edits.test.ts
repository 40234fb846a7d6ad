import { expect, test } from 'vitest';
import type { ThreadPatch } from '../../../contract/threads.ts';
import { mergeThreadPatch } from './pending-edits.ts';

test.each<[name: string, edits: ThreadPatch[], sent: ThreadPatch]>([
  ['pinned, then archived', [{ pinned: true }, { archived: true }], { archived: true }],
  ['archived, then pinned', [{ archived: true }, { pinned: true }], { pinned: true }],
  ['pinned, then moved', [{ pinned: true }, { group_id: 'g' }], { group_id: 'g' }],
  ['moved, then pinned there', [{ group_id: 'g' }, { pinned: true }], { group_id: 'g', pinned: true }],
  ['moved, then taken out', [{ group_id: 'g' }, { group_id: null }], { group_id: null }],
  ['pinned, then read', [{ pinned: true }, { read: true, pinned: undefined }], { pinned: true, read: true }],
  [
    'unpinned, archived and taken back',
    [{ pinned: false }, { archived: true }, { archived: false }],
    { pinned: false, archived: false },
  ],
])('a chat %s without a connection', (_, edits, sent) => {
  expect(edits.reduce<ThreadPatch>(mergeThreadPatch, {})).toEqual(sent);
});
