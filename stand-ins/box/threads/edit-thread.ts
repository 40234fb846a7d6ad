import type { ThreadPatch, ThreadView } from '../../../src/contract/threads.ts';
import type { BoxDatabase } from '../storage/box-database.ts';
import { type ThreadRow, threadView } from './thread-view.ts';

export function editThread(database: BoxDatabase, thread: ThreadRow, patch: ThreadPatch): ThreadView {
  const { group_id = thread.group_id, read } = patch;
  // Archiving and moving into a group end a pin, and pinning ends archiving, unless the edit says otherwise.
  const { pinned = patch.archived || patch.group_id ? false : undefined } = patch;
  const { archived = patch.pinned ? false : undefined } = patch;
  const now = Date.now();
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
