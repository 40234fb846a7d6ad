/*
 * Puts together the routes for chats: listing, reading, editing, messages, manifests and search,
 * along with those for checkpoints and groups. Handlers look up the chat for the person asking,
 * turn a missing one into a refusal and leave the work to the functions for lists, edits and
 * search. Those return null for a cursor they can't use, which becomes a refusal here.
 */
import { createHash } from 'node:crypto';
import { canonicalize } from '../../../src/contract/canonical-json.ts';
import { type ContentDigest, type ThreadManifest, threadManifestSchema } from '../../../src/contract/checkpoint.ts';
import type { JsonObject } from '../../../src/contract/json-object.ts';
import {
  type ThreadMessagesView,
  threadBulkPatchResultSchema,
  threadBulkPatchSchema,
  threadListQuerySchema,
  threadListViewSchema,
  threadMessagesViewSchema,
  threadPatchSchema,
  threadReadQuerySchema,
  threadViewSchema,
} from '../../../src/contract/threads.ts';
import { transcriptSearchQuerySchema, transcriptSearchViewSchema } from '../../../src/contract/transcript-search.ts';
import { WIRE_VERSION } from '../../../src/contract/versions.ts';
import type { Routes } from '../../local-server.ts';
import type { BoxParts } from '../box-parts.ts';
import type { BoxDatabase } from '../storage/box-database.ts';
import { checkpointRoutes } from './checkpoint-routes.ts';
import { editThread } from './edit-thread.ts';
import { listThreads } from './list-threads.ts';
import { searchTranscripts } from './search-transcripts.ts';
import { threadGroupRoutes } from './thread-group-routes.ts';
import { findThread, refuseThread, type ThreadRow, threadView } from './thread-view.ts';

const THREADS = `/${WIRE_VERSION}/threads`;

export function threadRoutes(parts: BoxParts): Routes {
  const { database, routes } = parts;
  // Gives null both for a chat that isn't there and for a deleted one, so callers answer the same
  // for the two unless they ask for deleted chats.
  const readable = (personId: string, id: string | undefined, withDeleted = false) => {
    const thread = findThread(database, personId, id);
    return thread && (withDeleted || thread.deleted_at === null) ? thread : null;
  };
  // Null and undefined name no group, so there is nothing to look up. A group of another person
  // counts as missing.
  const hasGroup = (personId: string, id: string | null | undefined) =>
    !id || database.first('SELECT 1 FROM thread_groups WHERE id = ? AND person_id = ?', id, personId) !== undefined;

  // The spread routes come first, so a route below with the same key would replace one of them.
  return {
    ...checkpointRoutes(parts),
    ...threadGroupRoutes(parts),

    [`GET ${THREADS}`]: routes.forPeople(
      { query: threadListQuerySchema, answer: threadListViewSchema },
      ({ person, query }) => listThreads(database, person.id, query) ?? refuseThread('invalid_cursor'),
    ),

    [`PATCH ${THREADS}`]: routes.forPeople(
      { body: threadBulkPatchSchema, answer: threadBulkPatchResultSchema },
      ({ person, body: { ids, ...patch } }) => {
        // One patch serves all the ids, so its group is checked once, before any chat is changed,
        // and a wrong group refuses the whole request.
        if (!hasGroup(person.id, patch.group_id)) return refuseThread('group_not_found');
        // A chat that can't be found becomes a result of its own and doesn't stop the others.
        const edit = (id: string) => {
          const thread = readable(person.id, id);
          if (!thread) return { id, outcome: 'not_found' as const };
          return { id, outcome: 'ok' as const, thread: editThread(database, thread, patch) };
        };
        // The edits run as one unit, and the results come in the order of the ids.
        return { results: database.atomically(() => ids.map(edit)) };
      },
    ),

    [`GET ${THREADS}/{id}`]: routes.forPeople(
      { query: threadReadQuerySchema, answer: threadViewSchema },
      ({ person, params, query }) => {
        // Here a deleted chat can be read, if the query asks for it; messages and manifest have no
        // such choice.
        const thread = readable(person.id, params.id, query.include_deleted);
        return thread ? threadView(thread) : refuseThread('not_found');
      },
    ),

    [`PATCH ${THREADS}/{id}`]: routes.forPeople(
      { body: threadPatchSchema, answer: threadViewSchema },
      ({ person, params, body }) => {
        // Uses findThread and not readable, because a deleted chat gets its own refusal here and
        // readable would hide the difference.
        const thread = findThread(database, person.id, params.id);
        if (!thread) return refuseThread('not_found');
        if (thread.deleted_at !== null) return refuseThread('thread_deleted');
        // Checked before the edit, so that no chat is pointed at a group of another person.
        if (!hasGroup(person.id, body.group_id)) return refuseThread('group_not_found');
        return editThread(database, thread, body);
      },
    ),

    [`GET ${THREADS}/{id}/messages`]: routes.forPeople({ answer: threadMessagesViewSchema }, ({ person, params }) => {
      // Messages of a deleted chat are answered as not found, though their rows may still be
      // there.
      const thread = readable(person.id, params.id);
      return thread ? threadMessages(database, thread) : refuseThread('not_found');
    }),

    [`GET ${THREADS}/{id}/manifest`]: routes.forPeople({ answer: threadManifestSchema }, ({ person, params }) => {
      const thread = readable(person.id, params.id);
      return thread ? threadManifest(database, thread) : refuseThread('not_found');
    }),

    [`GET /${WIRE_VERSION}/transcript-search`]: routes.forPeople(
      { query: transcriptSearchQuerySchema, answer: transcriptSearchViewSchema },
      ({ person, query }) => searchTranscripts(database, person.id, query) ?? refuseThread('invalid_cursor'),
    ),
  };
}

/** In the order in which they were written, in however many pieces they came. */
function threadMessages(database: BoxDatabase, { seq }: ThreadRow): ThreadMessagesView {
  // Times alone may be equal, so seq settles the order; without it two reads could differ.
  // Messages without a time come first.
  return database
    .all<{ info: string; parts: string }>(
      'SELECT info, parts FROM thread_messages WHERE thread = ? AND NOT removed ORDER BY created_ms, seq',
      seq,
    )
    .map(({ info, parts }) => ({ info: JSON.parse(info), parts: JSON.parse(parts) }));
}

/**
 * Describes the chat by its revision and by a hash for each message and part, so that copies can
 * be compared without their contents.
 */
function threadManifest(database: BoxDatabase, thread: ThreadRow): ThreadManifest {
  const messages = threadMessages(database, thread);
  // threadMessages leaves out the removed ones, so their ids need a query of their own.
  const removed = database.all<{ id: string }>(
    'SELECT id FROM thread_messages WHERE thread = ? AND removed',
    thread.seq,
  );
  // Parts go into one flat list, message by message, and are told apart by their own ids.
  return {
    thread_rev: thread.revision,
    messages: messages.map(({ info }) => digest(info)),
    parts: messages.flatMap(({ parts }) => parts.map(digest)),
    tombstones: removed.map(({ id }) => id),
  };
}

/**
 * Hashes the canonical form, so the result depends on the content and not on how the JSON was laid
 * out. A changed value anywhere in raw gives another hash.
 */
const digest = (raw: JsonObject): ContentDigest => ({
  id: String(raw.id),
  content_hash: createHash('sha256').update(canonicalize(raw)).digest('hex'),
});
