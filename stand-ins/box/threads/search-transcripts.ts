/*
 * Finds a person's messages by the words in them and returns one page of excerpts with a cursor
 * for the next. The words are folded, cut to their stems and matched as prefixes against the
 * full-text index. One statement first picks the page's messages and then makes their excerpts,
 * after which each hit is joined with the title and state of its chat.
 */
import type {
  TranscriptSearchHit,
  TranscriptSearchQuery,
  TranscriptSearchView,
} from '../../../src/contract/transcript-search.ts';
import { TRANSCRIPT_MATCH_END, TRANSCRIPT_MATCH_START } from '../../../src/contract/transcript-snippet.ts';
import { plainLetters } from '../../find-by-words.ts';
import type { BoxDatabase } from '../storage/box-database.ts';
import { listCursors } from './list-threads.ts';
import { findThread, threadView } from './thread-view.ts';

/**
 * The length of an excerpt in index tokens; FTS5 accepts 1 to 64 here.
 */
const SNIPPET_WORDS = 24;
/** Endings of Russian nouns and adjectives: without them a search finds a word in all its forms. */
const ENDING = /(?<=[а-я]{3})[аеиоуыьюя]$|(?<=[а-я]{4})(?:[аиоыя]ми|[ео]го|[ео]му|[аеиоуыюя][вйхмю])$/;

/**
 * Here at is created_ms with null turned into 0: it orders the rows and goes into the cursor,
 * while the answer keeps the null.
 */
interface HitRow extends Pick<TranscriptSearchHit, 'message_id' | 'role' | 'snippet' | 'rank'> {
  readonly seq: number;
  readonly at: number;
  readonly thread_id: string;
  readonly created_ms: number | null;
}

/** The messages that hold every word, newest first; null for a cursor of another search. */
export function searchTranscripts(
  database: BoxDatabase,
  personId: string,
  { q, limit, cursor }: TranscriptSearchQuery,
): TranscriptSearchView | null {
  const cursors = listCursors(personId, q);
  // The first page starts from a place above any ordinary time, so that the same comparison serves
  // with and without a cursor.
  const place = cursor === undefined ? [Number.MAX_SAFE_INTEGER, 0] : cursors.read(cursor);
  if (!place) return null;
  const words = wordsOf(q);
  // A query of punctuation alone leaves nothing to match.
  if (words === '') return { items: [], next_cursor: null };

  // The match stands in both halves because bm25 and snippet work only inside a full-text query.
  // The outer order is repeated because a join promises none. bm25 is lower for better matches, so
  // its sign is turned.
  const rows = database.all<HitRow>(
    // The excerpts are made for one page only: they cost more than finding the messages.
    `WITH hits AS MATERIALIZED (
       SELECT message.seq, coalesce(message.created_ms, 0) AS at, threads.id AS thread_id
       FROM transcripts
         JOIN thread_messages AS message ON message.seq = transcripts.rowid
         JOIN threads ON threads.seq = message.thread
       WHERE transcripts MATCH ? AND person_id = ? AND parent_thread_id IS NULL AND (at, message.seq) < (?, ?)
       ORDER BY at DESC, message.seq DESC LIMIT ?
     )
     SELECT hits.*, message.id AS message_id, role, created_ms, -bm25(transcripts) AS rank,
       snippet(transcripts, 0, ?, ?, '…', ${SNIPPET_WORDS}) AS snippet
     FROM transcripts JOIN hits ON hits.seq = transcripts.rowid JOIN thread_messages AS message ON message.seq = hits.seq
     WHERE transcripts MATCH ? ORDER BY at DESC, hits.seq DESC`,
    words,
    personId,
    ...place,
    limit + 1,
    TRANSCRIPT_MATCH_START,
    TRANSCRIPT_MATCH_END,
    words,
  );
  // The row beyond the limit only shows that another page follows: with a limit of 20, a 21st row
  // is dropped and the cursor names the 20th.
  const page = rows.slice(0, limit);
  const last = page.at(-1);
  return {
    items: page.map(({ thread_id, message_id, role, created_ms, snippet, rank }) => {
      // The id comes from a chat of this same person, found just above.
      const { info, archived_at, origin_device } = threadView(findThread(database, personId, thread_id)!);
      return {
        thread_id,
        thread_title: typeof info.title === 'string' ? info.title : null,
        thread_archived_at: archived_at,
        origin_device,
        message_id,
        role,
        message_created_ms: created_ms,
        snippet,
        rank,
      };
    }),
    next_cursor: last && rows.length > limit ? cursors.write([last.at, last.seq]) : null,
  };
}

/** As the index takes them: every word, from its beginning. */
function wordsOf(text: string): string {
  // Quotes keep a word from being read as a search operator, and terms side by side must all
  // match. Both "книги" and "книгами" end up as "книг"*, while a word as short as "оно" keeps its
  // ending.
  const words = plainLetters(text).match(/[\p{L}\p{N}]+/gu) ?? [];
  return words.map((word) => `"${word.replace(ENDING, '')}"*`).join(' ');
}
