/*
 * Changes a chat's place and marks at a person's wish, and deletes chats. editThread works out the
 * new row in memory, writes it and builds the view from that same object without reading it back.
 * deleteThread walks from a chat down to its subtasks, drops their contents and leaves emptied
 * rows with deleted_at set, which later checkpoints run into.
 */
import type { CheckpointAnswer } from '../../../src/contract/checkpoint.ts';
import type { ThreadPatch, ThreadView } from '../../../src/contract/threads.ts';
import type { BoxDatabase } from '../storage/box-database.ts';
import { findThread, type ThreadRow, threadView } from './thread-view.ts';

export function editThread(database: BoxDatabase, thread: ThreadRow, patch: ThreadPatch): ThreadView {
  // Only a missing group_id keeps the old group; null takes the chat out of it and, unlike a move
  // into a group, leaves a pin alone.
  const { group_id = thread.group_id, read } = patch;
  // Archiving and moving into a group end a pin, and pinning ends archiving, unless the edit says otherwise.
  const { pinned = patch.archived || patch.group_id ? false : undefined } = patch;
  const { archived = patch.pinned ? false : undefined } = patch;
  const now = Date.now();
  // Undefined leaves the mark as it is, and true keeps the moment of an earlier one. Pinning an
  // archived chat thus gives pinned_at the present time and archived_at null.
  const since = (wanted: boolean | undefined, at: number | null) => {
    if (wanted === undefined) return at;
    return wanted ? (at ?? now) : null;
  };
  const edited: ThreadRow = {
    ...thread,
    group_id,
    pinned_at: since(pinned, thread.pinned_at),
    archived_at: since(archived, thread.archived_at),
    read_at: read ? now : thread.read_at,
    unread: read === undefined ? thread.unread : Number(!read),
  };
  database.run(
    'UPDATE threads SET group_id = ?, pinned_at = ?, archived_at = ?, read_at = ?, unread = ? WHERE seq = ?',
    edited.group_id,
    edited.pinned_at,
    edited.archived_at,
    edited.read_at,
    edited.unread,
    edited.seq,
  );
  return threadView(edited);
}

/** With the chats of its subtasks. Only the ids stay, so that a device that goes on writing learns of it. */
export function deleteThread(database: BoxDatabase, personId: string, id: string): CheckpointAnswer {
  // Read before the counts are set to 0, since the answer reports them.
  const thread = findThread(database, personId, id);
  // UNION drops rows already found, so the walk ends even if chats name each other as parent.
  const family = database.all<{ seq: number }>(
    `WITH RECURSIVE family (seq, id) AS (
       SELECT seq, id FROM threads WHERE person_id = ? AND id = ?
       UNION SELECT threads.seq, threads.id FROM family JOIN threads ON person_id = ? AND parent_thread_id = family.id
     ) SELECT seq FROM family`,
    personId,
    id,
    personId,
  );
  for (const { seq } of family) {
    database.run('DELETE FROM thread_messages WHERE thread = ?', seq);
    database.run(
      'DELETE FROM kernel_cells WHERE (person_id, thread_id) = (SELECT person_id, id FROM threads WHERE seq = ?)',
      seq,
    );
    // A chat deleted earlier keeps its first deleted_at.
    database.run(
      `UPDATE threads SET deleted_at = ?, message_count = 0, part_count = 0, group_id = NULL, title_key = '',
         info = json_object('id', id) WHERE seq = ? AND deleted_at IS NULL`,
      Date.now(),
      seq,
    );
  }
  // The counts are those of the named chat alone, without its subtasks; they are 0 if it was
  // unknown or already deleted.
  return {
    thread_id: id,
    applied: {
      thread: 'tombstoned',
      files_upserted: 0,
      messages_upserted: 0,
      messages_tombstoned: thread?.message_count ?? 0,
      parts_upserted: 0,
      parts_tombstoned: thread?.part_count ?? 0,
      message_skills_linked: 0,
    },
    watermark: { updated_ms: thread?.updated_ms ?? 0, message_count: 0, part_count: 0 },
  };
}
