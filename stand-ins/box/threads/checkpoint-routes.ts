/*
 * Takes in checkpoints over HTTP and lists the watermarks of a person's chats that aren't deleted.
 * A checkpoint is first measured by its declared length. Then, within one database.atomically
 * call, the answer stored for the same person and key is given back, or applyCheckpoint runs and
 * its answer is stored for the next repeat.
 */
import {
  type CheckpointAnswer,
  CheckpointEnvelope,
  checkpointAnswerSchema,
  type WatermarkEntry,
  watermarksViewSchema,
} from '../../../src/contract/checkpoint.ts';
import { WIRE_VERSION } from '../../../src/contract/versions.ts';
import type { Routes } from '../../local-server.ts';
import type { BoxParts } from '../box-parts.ts';
import { refuse } from '../checked-routes.ts';
import { applyCheckpoint } from './save-checkpoint.ts';
import { refuseThread } from './thread-view.ts';

/**
 * 67,108,864 bytes, unless the settings give another limit.
 */
const CHECKPOINT_LIMIT_BYTES = 64 * 1024 * 1024;
/** A device repeats a request for some seconds. */
const KEYS_KEPT_MS = 24 * 60 * 60 * 1000;

export function checkpointRoutes({ database, routes, settings }: BoxParts): Routes {
  return {
    [`POST /${WIRE_VERSION}/ingest/checkpoint`]: routes.forPeople(
      { body: CheckpointEnvelope, answer: checkpointAnswerSchema },
      ({ person, body, request }) => {
        const { checkpointLimitBytes = CHECKPOINT_LIMIT_BYTES } = settings;
        if (Number(request.headers['content-length']) > checkpointLimitBytes) return refuse(413, 'payload_too_large');
        const key = request.headers['idempotency-key']?.toString();
        return database.atomically(() => {
          // Without a key this compares with NULL, which is never true in SQL, so such a request
          // goes on to be applied. Two people may use the same key, as the person is part of the
          // lookup.
          const applied = database.first<{ answer: string }>(
            'SELECT answer FROM checkpoints WHERE person_id = ? AND key = ?',
            person.id,
            key ?? null,
          );
          if (applied) return JSON.parse(applied.answer) as CheckpointAnswer;
          const answer = applyCheckpoint(database, person.id, body);
          // Nothing is stored under the key here, so a repeat is judged anew.
          if (!answer) return refuseThread('thread_deleted');
          if (key !== undefined) {
            const now = Date.now();
            // Clears the outdated keys of everybody, and only when a new answer is about to be
            // stored.
            database.run('DELETE FROM checkpoints WHERE applied_ms < ?', now - KEYS_KEPT_MS);
            database.run('INSERT INTO checkpoints VALUES (?, ?, ?, ?)', person.id, key, now, JSON.stringify(answer));
          }
          return answer;
        });
      },
    ),

    [`GET /${WIRE_VERSION}/reconcile/watermarks`]: routes.forPeople({ answer: watermarksViewSchema }, ({ person }) =>
      database.all<WatermarkEntry>(
        `SELECT id AS thread_id, updated_ms, message_count, part_count FROM threads
         WHERE person_id = ? AND deleted_at IS NULL`,
        person.id,
      ),
    ),
  };
}
