import { createHash } from 'node:crypto';
import { z } from 'zod';
import {
  THREAD_SECTION_GROUP_PREFIX,
  THREAD_SECTION_PRESET_PREFIX,
} from '../../../src/contract/thread-section-prefixes.ts';
import type { ThreadListQuery, ThreadListView } from '../../../src/contract/threads.ts';
import { plainLetters } from '../../find-by-words.ts';
import type { BoxDatabase, SqlValue } from '../storage/box-database.ts';
import { SELECT_THREADS, type ThreadRow, threadView } from './thread-view.ts';

const SORT_COLUMNS = { last_turn: 'active_ms', created: 'born_ms', title: 'title_key' } as const;

/** A page of the person's chats; null for a cursor of another list. */
export function listThreads(database: BoxDatabase, personId: string, query: ThreadListQuery): ThreadListView | null {
  const { limit, cursor, section, sort, dir, archived, q, include_deleted } = query;
  const cursors = listCursors(personId, section, sort, dir, archived, q, include_deleted);
  const column = SORT_COLUMNS[sort];
  const values: SqlValue[] = [personId];
  const conditions = ['threads.person_id = ?', 'parent_thread_id IS NULL'];
  const only = (condition: string, ...given: SqlValue[]) => {
    conditions.push(condition);
    values.push(...given);
  };

  if (!include_deleted) only('deleted_at IS NULL');
  if (archived !== 'all') only(archived ? 'archived_at IS NOT NULL' : 'archived_at IS NULL');
  if (section === 'pinned') only('pinned_at IS NOT NULL');
  if (section === 'ungrouped') only('pinned_at IS NULL AND group_id IS NULL');
  if (section.startsWith(THREAD_SECTION_GROUP_PREFIX)) {
    only('pinned_at IS NULL AND group_id = ?', section.slice(THREAD_SECTION_GROUP_PREFIX.length));
  }
  if (section.startsWith(THREAD_SECTION_PRESET_PREFIX)) {
    only('preset_id = ?', section.slice(THREAD_SECTION_PRESET_PREFIX.length));
  }
  if (q !== undefined) {
    const words = JSON.stringify(titleKey(q).split(/\s+/));
    only('NOT EXISTS (SELECT 1 FROM json_each(?) AS word WHERE instr(title_key, word.value) = 0)', words);
  }
  if (cursor !== undefined) {
    const place = cursors.read(cursor);
    if (!place) return null;
    only(`(${column}, seq) ${dir === 'desc' ? '<' : '>'} (?, ?)`, ...place);
  }

  const rows = database.all<ThreadRow & Record<(typeof SORT_COLUMNS)[typeof sort], string | number>>(
    `${SELECT_THREADS} WHERE ${conditions.join(' AND ')} ORDER BY ${column} ${dir}, seq ${dir} LIMIT ?`,
    ...values,
    limit + 1,
  );
  const page = rows.slice(0, limit);
  const last = page.at(-1);
  return {
    items: page.map(threadView),
    next_cursor: last && rows.length > limit ? cursors.write([last[column], last.seq]) : null,
  };
}

/** The value that a list is sorted by and the row's number, of the last row that was given. */
const placeSchema = z.tuple([z.union([z.string(), z.int()]), z.int()]);
type Place = z.infer<typeof placeSchema>;

interface ListCursors {
  write(place: Place): string;
  /** Null for a cursor of another list. */
  read(cursor: string): Place | null;
}

/** Cursors that hold for one list only; they name a place in its order, so rows may come, go and move meanwhile. */
export function listCursors(...list: unknown[]): ListCursors {
  const mark = createHash('sha256').update(JSON.stringify(list)).digest('base64url').slice(0, 12);
  return {
    write: (place) => mark + Buffer.from(JSON.stringify(place)).toString('base64url'),
    read(cursor) {
      if (!cursor.startsWith(mark)) return null;
      try {
        const place = JSON.parse(Buffer.from(cursor.slice(mark.length), 'base64url').toString());
        return placeSchema.safeParse(place).data ?? null;
      } catch {
        return null;
      }
    },
  };
}

/** Longer titles are told apart by their beginning. */
const KEY_LENGTH = 200;
/** Latin letters come after the Russian ones, as they do in a Russian list. */
const AFTER_RUSSIAN = 0x1000;

/** By which titles are compared and searched: without regard to case, "ё" as "е", in one line. */
export function titleKey(title: string): string {
  return plainLetters(title)
    .replace(/\p{Cc}+/gu, ' ')
    .slice(0, KEY_LENGTH)
    .replace(/[a-z]/g, (letter) => String.fromCharCode(letter.charCodeAt(0) + AFTER_RUSSIAN));
}
