/*
 * Builds one SQL query for a page of chats from the filters, section, sorting and cursor of a
 * request. Conditions and their values are gathered side by side, and the last row shown becomes
 * the cursor for the next page.
 */
import {
  THREAD_SECTION_GROUP_PREFIX,
  THREAD_SECTION_PRESET_PREFIX,
} from '../../../src/contract/thread-section-prefixes.ts';
import type { ThreadListQuery, ThreadListView } from '../../../src/contract/threads.ts';
import type { BoxDatabase, SqlValue } from '../storage/box-database.ts';
import { listCursors } from './list-cursor.ts';
import { SELECT_THREADS, type ThreadRow, threadView } from './thread-view.ts';
import { titleKey } from './title-key.ts';

/**
 * A column name can't be bound as a value, so it is taken from this map and never straight from
 * the query.
 */
const SORT_COLUMNS = { last_turn: 'active_ms', created: 'born_ms', title: 'title_key' } as const;

/** A page of the person's chats; null for a cursor of another list. */
export function listThreads(database: BoxDatabase, personId: string, query: ThreadListQuery): ThreadListView | null {
  const { limit, cursor, section, sort, dir, archived, q, include_deleted } = query;
  const cursors = listCursors(personId, section, sort, dir, archived, q, include_deleted);
  const column = SORT_COLUMNS[sort];
  const values: SqlValue[] = [personId];
  const conditions = ['threads.person_id = ?', 'parent_thread_id IS NULL'];
  // Adds a condition together with its values, so that the question marks and the values stay in
  // the same order.
  const only = (condition: string, ...given: SqlValue[]) => {
    conditions.push(condition);
    values.push(...given);
  };

  if (!include_deleted) only('deleted_at IS NULL');
  if (archived !== 'all') only(archived ? 'archived_at IS NOT NULL' : 'archived_at IS NULL');
  if (section === 'pinned') only('pinned_at IS NOT NULL');
  // Pinned chats are left out here and in the group sections, even when they have a group.
  if (section === 'ungrouped') only('pinned_at IS NULL AND group_id IS NULL');
  if (section.startsWith(THREAD_SECTION_GROUP_PREFIX)) {
    only('pinned_at IS NULL AND group_id = ?', section.slice(THREAD_SECTION_GROUP_PREFIX.length));
  }
  if (section.startsWith(THREAD_SECTION_PRESET_PREFIX)) {
    only('preset_id = ?', section.slice(THREAD_SECTION_PRESET_PREFIX.length));
  }
  if (q !== undefined) {
    // Asks that no word be missing from the title, so the words may stand in any order: "trip
    // plan" also finds "plan of a trip".
    const words = JSON.stringify(titleKey(q).split(/\s+/));
    only('NOT EXISTS (SELECT 1 FROM json_each(?) AS word WHERE instr(title_key, word.value) = 0)', words);
  }
  if (cursor !== undefined) {
    const place = cursors.read(cursor);
    if (!place) return null;
    // Here seq decides between equal sort values. This comparison and the ORDER BY must use the
    // same columns and direction, or pages would skip or repeat chats.
    only(`(${column}, seq) ${dir === 'desc' ? '<' : '>'} (?, ?)`, ...place);
  }

  const rows = database.all<ThreadRow & Record<(typeof SORT_COLUMNS)[typeof sort], string | number>>(
    `${SELECT_THREADS} WHERE ${conditions.join(' AND ')} ORDER BY ${column} ${dir}, seq ${dir} LIMIT ?`,
    ...values,
    limit + 1,
  );
  // One row more than the limit was asked for, just to learn whether another page follows.
  const page = rows.slice(0, limit);
  const last = page.at(-1);
  return {
    items: page.map(threadView),
    next_cursor: last && rows.length > limit ? cursors.write([last[column], last.seq]) : null,
  };
}
