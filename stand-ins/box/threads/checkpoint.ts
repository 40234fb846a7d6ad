/*
 * Applies one device's checkpoint of a chat to the database and answers with what was changed and
 * the chat's new watermark. applyCheckpoint looks at the stored chat first and either deletes it,
 * refuses with null or saves. Saving runs in a fixed order: the chat's row, then its messages,
 * then the totals counted from those messages, then the unread mark that depends on the totals.
 */
import { z } from 'zod';
import type { CheckpointAnswer, CheckpointEnvelope, CheckpointPart } from '../../../src/contract/checkpoint.ts';
import { msTimestamp } from '../../../src/contract/fields.ts';
import type { BoxDatabase } from '../storage/box-database.ts';
import { deleteThread } from './delete-thread.ts';
import { messageColumns } from './message-columns.ts';
import { saveRow } from './save-row.ts';
import { findThread } from './thread-view.ts';
import { titleKey } from './title-key.ts';

/** An answer that is older when it arrives comes from a device that was away: the person has seen it there. */
const NEWS_MS = 60 * 60 * 1000;

/**
 * A time that doesn't fit becomes null instead of failing the whole checkpoint.
 */
const moment = msTimestamp.nullable().catch(null);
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
  // Read before anything is saved, since the unread mark below needs the last turn as it was.
  const before = findThread(database, personId, id);
  if (removed) {
    // An earlier checkpoint of it may still be on its way, and must find it deleted.
    if (!before) saveSession(database, personId, envelope);
    return deleteThread(database, personId, id);
  }
  const parent = findThread(database, personId, parent_thread_id);
  // A chat that isn't stored yet gives undefined here, so its parent decides; with neither deleted
  // the result is null and saving goes on.
  if ((before?.deleted_at ?? parent?.deleted_at ?? null) !== null) return null;

  saveSession(database, personId, envelope);
  // Looked up again because a new chat has its seq only after saveSession.
  const { seq } = findThread(database, personId, id)!;
  const applied = saveMessages(database, seq, envelope);
  // Counted afresh from the stored messages, not added to the old totals, so a chat sent in pieces
  // or sent twice still comes out right. With no messages left, the counts are 0 and last_turn_at
  // is NULL.
  database.run(
    `UPDATE threads SET revision = revision + 1, (message_count, part_count, last_turn_at) = (
       SELECT count(*), coalesce(sum(thread_messages.part_count), 0), max(turn_ms)
       FROM thread_messages WHERE thread = threads.seq AND NOT removed
     ) WHERE seq = ?`,
    seq,
  );
  // The last turn must be newer than the one known before and less than an hour old. At 10,000,000
  // ms the bound is 6,400,000: a turn at 7,000,000 marks the chat unread if the last one was at
  // 5,000,000, but not if it was already 7,000,000. A NULL turn changes nothing.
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
  // The device that sends is recorded, which needn't be the chat's origin_device_id.
  saveRow(
    database,
    'thread_devices',
    { person_id: personId, id: device.id },
    { platform: device.platform, name: device.name ?? null },
  );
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
  // A part whose message isn't live in the same envelope is neither stored nor counted in
  // parts_upserted.
  for (const part of parts) if (!part.removed) partsOf.get(part.raw.messageID)?.push(part);
  for (const { raw } of live) {
    saveRow(database, 'thread_messages', { thread, id: raw.id }, messageColumns(raw, partsOf.get(raw.id)!));
  }
  let tombstoned = 0;
  for (const { raw, removed } of messages) {
    if (!removed) continue;
    // The row stays, emptied, as the trace of the removal. NOT removed keeps a repeated removal
    // from counting twice.
    tombstoned += database.run(
      `UPDATE thread_messages SET removed = 1, part_count = 0, turn_ms = NULL, text = '', info = '{}', parts = '[]'
       WHERE thread = ? AND id = ? AND NOT removed`,
      thread,
      raw.id,
    );
  }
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
