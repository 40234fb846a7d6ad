import {
  THREAD_SECTION_GROUP_PREFIX,
  THREAD_SECTION_PRESET_PREFIX,
} from '../../../contract/thread-section-prefixes.ts';
import type { ThreadView } from '../../../contract/threads.ts';
import type { ThreadListRequest } from './server-threads.ts';

type InSection = Pick<ThreadView, 'pinned_at' | 'group_id' | 'preset_id'>;
/** As much as tells where lists have a chat. */
export type Placed = InSection & Pick<ThreadView, 'archived_at'>;
type Archived = ThreadListRequest['archived'];

/** Whether the server would list the chat there. */
export const belongsTo = ({ section, archived }: ThreadListRequest, thread: Placed): boolean =>
  inSection(thread, section) && archiveShown(thread, archived);

export function inSection(thread: InSection, section: ThreadListRequest['section'] = 'all'): boolean {
  if (section === 'all') return true;
  if (section === 'pinned') return thread.pinned_at !== null;
  if (section.startsWith(THREAD_SECTION_PRESET_PREFIX)) {
    return thread.preset_id === section.slice(THREAD_SECTION_PRESET_PREFIX.length);
  }
  // As long as it is pinned, a chat leaves its group.
  if (thread.pinned_at !== null) return false;
  if (section === 'ungrouped') return thread.group_id === null;
  return thread.group_id === section.slice(THREAD_SECTION_GROUP_PREFIX.length);
}

export function archiveShown({ archived_at }: Pick<ThreadView, 'archived_at'>, archived: Archived = 'false'): boolean {
  return archived === 'all' || (archived_at !== null) === (archived === 'true');
}

/** A change that isn't confirmed yet takes the chat out of the list and into the archive. */
export function archivedAway({ archived_at = null }: Partial<ThreadView>, archived?: Archived): boolean {
  return archived_at !== null && !archiveShown({ archived_at }, archived);
}
