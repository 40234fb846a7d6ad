/*
 * Reads the stored messages of a chat, either whole or as a manifest of ids and content hashes.
 * The manifest is made from the same messages, so both show the same state, with removed messages
 * named apart.
 */
import { createHash } from 'node:crypto';
import { canonicalize } from '../../../src/contract/canonical-json.ts';
import type { ContentDigest, ThreadManifest } from '../../../src/contract/checkpoint.ts';
import type { JsonObject } from '../../../src/contract/json-object.ts';
import type { ThreadMessagesView } from '../../../src/contract/threads.ts';
import type { BoxDatabase } from '../storage/box-database.ts';
import type { ThreadRow } from './thread-view.ts';

/** In the order in which they were written, in however many pieces they came. */
export function threadMessages(database: BoxDatabase, { seq }: ThreadRow): ThreadMessagesView {
  // Messages with the same time follow in the order they were saved; those without a time come
  // first, as SQLite sorts nulls lowest.
  return database
    .all<{ info: string; parts: string }>(
      'SELECT info, parts FROM thread_messages WHERE thread = ? AND NOT removed ORDER BY created_ms, seq',
      seq,
    )
    .map(({ info, parts }) => ({ info: JSON.parse(info), parts: JSON.parse(parts) }));
}

export function threadManifest(database: BoxDatabase, thread: ThreadRow): ThreadManifest {
  const messages = threadMessages(database, thread);
  const removed = database.all<{ id: string }>(
    'SELECT id FROM thread_messages WHERE thread = ? AND removed',
    thread.seq,
  );
  // A removed message appears by its id alone, without hashes for itself or its parts.
  return {
    thread_rev: thread.revision,
    messages: messages.map(({ info }) => digest(info)),
    parts: messages.flatMap(({ parts }) => parts.map(digest)),
    tombstones: removed.map(({ id }) => id),
  };
}

/**
 * The canonical form is hashed, not the stored text, so that the way the JSON was written down
 * doesn't change the hash.
 */
const digest = (raw: JsonObject): ContentDigest => ({
  id: String(raw.id),
  content_hash: createHash('sha256').update(canonicalize(raw)).digest('hex'),
});
