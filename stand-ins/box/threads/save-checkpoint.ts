/*
 * Stores what a device sends of a chat, down to the columns of each message. applyCheckpoint
 * decides between deleting, refusing and saving; saveSession and saveMessages turn the envelope
 * into rows, and saveRow writes them so that a repeat changes nothing that is equal. The chat's
 * totals and unread mark are set last, from the stored messages. Its several writes belong
 * together, so the caller should wrap them in one transaction.
 */
import { z } from 'zod';
import type { CheckpointAnswer, CheckpointEnvelope, CheckpointPart } from '../../../src/contract/checkpoint.ts';
import { msTimestamp } from '../../../src/contract/fields.ts';
import type { JsonObject } from '../../../src/contract/json-object.ts';
import { transcriptRoles } from '../../../src/contract/transcript-search.ts';
import { TRANSCRIPT_MATCH_END, TRANSCRIPT_MATCH_START } from '../../../src/contract/transcript-snippet.ts';
import type { BoxDatabase, SqlValue } from '../storage/box-database.ts';
import { deleteThread } from './edit-thread.ts';
import { titleKey } from './list-threads.ts';
import { findThread } from './thread-view.ts';

/** An answer that is older when it arrives comes from a device that was away: the person has seen it there. */
const NEWS_MS = 60 * 60 * 1000;

const moment = msTimestamp.nullable().catch(null);
/**
 * Reads just the fields that get columns of their own; a title that isn't a string becomes empty.
 * The session itself is kept whole in `info`.
 */
const sessionSchema = z.object({
  title: z.string().catch(''),
  time: z.object({ created: moment, updated: moment }).catch({ created: null, updated: null }),
});

/** Takes in what a device has sent of one chat; null when the chat, or the one it is a subtask of, has been deleted. */
export function applyCheckpoint(
  database: BoxDatabase,
  personId: string,
  envelope: CheckpointEnvelope,
): CheckpointAnswer | null {
  const { raw, parent_thread_id, removed } = envelope.thread;
  const { id } = raw;
  const before = findThread(database, personId, id);
  // Comes before the check for deleted chats, so a repeated removal gets an answer and not null.
  if (removed) {
    // An earlier checkpoint of it may still be on its way, and must find it deleted.
    if (!before) saveSession(database, personId, envelope);
    return deleteThread(database, personId, id);
  }
  const parent = findThread(database, personId, parent_thread_id);
  if ((before?.deleted_at ?? parent?.deleted_at ?? null) !== null) return null;

  // The chat's row must exist before its messages, which refer to it by seq.
  saveSession(database, personId, envelope);
  const { seq } = findThread(database, personId, id)!;
  const applied = saveMessages(database, seq, envelope);
  // Runs after saveMessages, as it sums up the rows written there. A message that arrives again
  // replaces its row and so isn't counted twice.
  database.run(
    `UPDATE threads SET revision = revision + 1, (message_count, part_count, last_turn_at) = (
       SELECT count(*), coalesce(sum(thread_messages.part_count), 0), max(turn_ms)
       FROM thread_messages WHERE thread = threads.seq AND NOT removed
     ) WHERE seq = ?`,
    seq,
  );
  // With two values max is SQLite's plain function, not the aggregate used above. It picks the
  // later of the last turn known before and an hour ago; an answer must be newer than both.
  database.run(
    'UPDATE threads SET unread = 1 WHERE seq = ? AND last_turn_at > max(?, ?)',
    seq,
    before?.last_turn_at ?? 0,
    Date.now() - NEWS_MS,
  );
  const { updated_ms, message_count, part_count } = findThread(database, personId, id)!;
  return {
    thread_id: id,
    applied: { thread: 'upserted', ...applied },
    watermark: { updated_ms, message_count, part_count },
  };
}

function saveSession(database: BoxDatabase, personId: string, { device, thread }: CheckpointEnvelope): void {
  const { title, time } = sessionSchema.parse(thread.raw);
  saveRow(
    database,
    'thread_devices',
    { person_id: personId, id: device.id },
    { platform: device.platform, name: device.name ?? null },
  );
  // Columns not named here, such as pinned_at or group_id, keep what the person has set. Without a
  // time of its own the chat counts as updated now.
  saveRow(
    database,
    'threads',
    { person_id: personId, id: thread.raw.id },
    {
      parent_thread_id: thread.parent_thread_id ?? null,
      forked_from_thread_id: thread.forked_from_thread_id ?? null,
      forked_from_message_id: thread.forked_from_message_id ?? null,
      origin_device_id: thread.origin_device_id,
      preset_id: thread.preset_id ?? null,
      preset_sites: thread.preset_sites ? JSON.stringify(thread.preset_sites) : null,
      created_ms: time.created,
      updated_ms: time.updated ?? Date.now(),
      title_key: titleKey(title),
      info: JSON.stringify(thread.raw),
    },
  );
}

function saveMessages(database: BoxDatabase, thread: number, { files, messages, parts }: CheckpointEnvelope) {
  const live = messages.filter(({ removed }) => !removed);
  const partsOf = new Map(live.map(({ raw }) => [raw.id, [] as CheckpointPart[]]));
  // Grouped first, because a message's row holds all its parts and is written in one go.
  for (const part of parts) if (!part.removed) partsOf.get(part.raw.messageID)?.push(part);
  for (const { raw } of live) {
    saveRow(database, 'thread_messages', { thread, id: raw.id }, messageColumns(raw, partsOf.get(raw.id)!));
  }
  let tombstoned = 0;
  // An id that was never stored matches no row, and none is added for it.
  for (const { raw, removed } of messages) {
    if (!removed) continue;
    tombstoned += database.run(
      `UPDATE thread_messages SET removed = 1, part_count = 0, turn_ms = NULL, text = '', info = '{}', parts = '[]'
       WHERE thread = ? AND id = ? AND NOT removed`,
      thread,
      raw.id,
    );
  }
  // messages_tombstoned tells what changed in the table, parts_tombstoned what the envelope marked
  // as removed.
  return {
    // Their bytes lie in the parts.
    files_upserted: files.length,
    messages_upserted: live.length,
    messages_tombstoned: tombstoned,
    parts_upserted: [...partsOf.values()].flat().length,
    parts_tombstoned: parts.filter(({ removed }) => removed).length,
    message_skills_linked: live.flatMap(({ message_skills }) => message_skills).length,
  };
}

type Columns = Readonly<Record<string, SqlValue>>;

/** Adds the row with this key or brings it up to date; what is the same already isn't written again. */
function saveRow(database: BoxDatabase, table: string, key: Columns, values: Columns): void {
  // Keys first, then values; the names, the placeholders and the bound values below all follow
  // this one order.
  const row = { ...key, ...values };
  const names = Object.keys(values);
  // Needs a unique index on exactly the key's columns, and at least one value to set. Table and
  // column names go into the SQL as text, so they must come from code. IS NOT also compares NULLs:
  // NULL against NULL is no change, NULL against a name is one.
  database.run(
    `INSERT INTO ${table} (${Object.keys(row)}) VALUES (${Object.keys(row).map(() => '?')})
     ON CONFLICT (${Object.keys(key)}) DO UPDATE SET ${names.map((name) => `${name} = excluded.${name}`)}
     WHERE ${names.map((name) => `${table}.${name} IS NOT excluded.${name}`).join(' OR ')}`,
    ...Object.values(row),
  );
}

/**
 * Odd fields turn into null, so a message of an unknown role is still stored, though without
 * searchable text.
 */
const messageSchema = z.object({
  role: z.enum(transcriptRoles).nullable().catch(null),
  /** True on the model's own summary of a long chat. */
  summary: z.unknown().optional(),
  time: z.object({ created: moment, completed: moment }).catch({ created: null, completed: null }),
});
/**
 * A part marked synthetic: true doesn't fit and so adds no text.
 */
const textSchema = z.object({ type: z.literal('text'), text: z.string(), synthetic: z.literal(false).optional() });

/** A message as its table keeps it, with its parts in their order. */
function messageColumns(info: JsonObject, parts: readonly CheckpointPart[]) {
  const { role, summary, time } = messageSchema.parse(info);
  // Parts without an ordinal count as 0, and equal ones stay as they were sent: 2, none, 1 becomes
  // none, 1, 2.
  const inOrder = parts.toSorted((one, other) => (one.ordinal ?? 0) - (other.ordinal ?? 0)).map(({ raw }) => raw);
  // `removed: 0` revives a message that was removed before. Only an assistant's message has
  // turn_ms, so a question never moves the chat's last_turn_at.
  return {
    removed: 0,
    part_count: parts.length,
    role,
    created_ms: time.created,
    turn_ms: role === 'assistant' ? (time.completed ?? time.created) : null,
    text: role === null || summary === true ? '' : inOrder.map(writtenText).filter(Boolean).join('\n'),
    info: JSON.stringify(info),
    parts: JSON.stringify(inOrder),
  };
}

/** What a reader of the chat sees as its text. */
function writtenText(part: JsonObject): string {
  const text = textSchema.safeParse(part).data?.text ?? '';
  // NFC makes one letter of "е" and a combining diaeresis, so both spellings of "ё" are stored
  // alike. The match markers are cut out, so the stored text holds none of its own.
  return text.normalize('NFC').replaceAll(TRANSCRIPT_MATCH_START, '').replaceAll(TRANSCRIPT_MATCH_END, '');
}
