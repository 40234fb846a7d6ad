/*
 * Checks what the window sends about chats, chat groups and transcript search against zod schemas,
 * hands accepted input on and turns the replies into a `Result`. A list of chats joins a page from
 * the reader with what `presence`, `pendingDeletions` and `queue` hold at that moment. Edits of
 * chats go to the queue, while group and search requests go through the writer to fixed paths, and
 * `readAnswer` makes a value or a refusal of each reply. Input that doesn't pass its schema is
 * refused before any dependency is called. Between calls the class holds just its dependencies and
 * two schemas, so its methods need no order.
 */
import { z } from 'zod';
import { distinctIds, opencodeIdSchema } from '../../../contract/fields.ts';
import {
  type ThreadGroupListView,
  type ThreadGroupView,
  threadGroupCreateResultSchema,
  threadGroupCreateSchema,
  threadGroupReorderSchema,
  threadGroupUpdateResultSchema,
  threadGroupUpdateSchema,
  threadGroupViewSchema,
} from '../../../contract/thread-groups.ts';
import {
  checkThreadPatch,
  type ThreadView,
  threadListQuerySchema,
  threadPatchFields,
  threadPatchSchema,
} from '../../../contract/threads.ts';
import {
  type TranscriptSearchView,
  transcriptSearchHitSchema,
  transcriptSearchQuerySchema,
  transcriptSearchViewSchema,
} from '../../../contract/transcript-search.ts';
import type { BoxReply } from '../../../shared/box-reply.ts';
import { type Result, refusal, success } from '../../../shared/result.ts';
import type { ThreadEditOutcome, ThreadEdits, ThreadListPage } from '../../../shared/thread-list.ts';
import type { Logger } from '../../log/logger.ts';
import { itemPath } from '../box-fetch.ts';
import { acceptedBody, refusalCode, type ThreadsReader, type ThreadWriter } from './box-threads.ts';
import { readableRecords } from './readable-records.ts';
import type { ThreadPresence } from './thread-ledger-store.ts';
import type { ThreadPatchQueue } from './thread-patch-queue.ts';

const THREAD_GROUPS_PATH = '/v1/thread-groups';
const TRANSCRIPT_SEARCH_PATH = '/v1/transcript-search';

/**
 * One edit carries its changes under `patch`; an edit of several chats lays the same kind of
 * fields flat beside `ids`.
 */
const threadEditSchema = z.object({ id: opencodeIdSchema, patch: threadPatchSchema });
/** As many chats as the person has: it is the server that takes only so many at once. */
const threadEditsSchema = z
  .strictObject({ ids: distinctIds(Number.MAX_SAFE_INTEGER), ...threadPatchFields })
  .superRefine(checkThreadPatch);
const groupEditSchema = z.object({ id: opencodeIdSchema, patch: threadGroupUpdateSchema });

export interface ThreadSidebarDeps {
  readonly reader: Pick<ThreadsReader, 'list' | 'thread'>;
  readonly writer: Pick<ThreadWriter, 'send'>;
  readonly queue: Pick<ThreadPatchQueue, 'patch' | 'patchMany' | 'parked' | 'waiting'>;
  readonly presence: Pick<ThreadPresence, 'list' | 'deleted'>;
  /** Deletions that have begun and that the server hasn't acknowledged. */
  readonly pendingDeletions: { list(): readonly string[] };
  readonly logger: Logger;
}

/** What the window's list of chats asks for. Whatever the window sends is checked here; no operation fails. */
export class ThreadSidebar {
  readonly #deps: ThreadSidebarDeps;
  /**
   * Built in the constructor and not beside the other schemas, because `readableRecords` needs the
   * logger of this instance.
   */
  readonly #groupsSchema: z.ZodType<ThreadGroupListView>;
  readonly #searchSchema: z.ZodType<TranscriptSearchView>;

  constructor(deps: ThreadSidebarDeps) {
    this.#deps = deps;
    this.#groupsSchema = readableRecords(threadGroupViewSchema, 'group', deps.logger);
    const items = readableRecords(transcriptSearchHitSchema, 'search hit', deps.logger);
    this.#searchSchema = transcriptSearchViewSchema.extend({ items });
  }

  async listThreads(input?: unknown): Promise<Result<ThreadListPage>> {
    const { reader, presence, pendingDeletions, queue } = this.#deps;
    // A missing or null input is read as a query that names no field; any other input is checked
    // as it stands.
    const query = threadListQuerySchema.safeParse(input ?? {});
    if (!query.success) return refusal('invalid_query');
    // Taken before the request: what it names and the page lacks is elsewhere on the server, and no new chat.
    const onServer = presence.list();
    const page = await reader.list(query.data);
    // A refusal of the reader goes to the window as it is, without the local lists.
    if (!page.ok) return page;
    // The page may still show a chat whose deletion has gone through in the meantime.
    const deleting = new Set([...pendingDeletions.list(), ...presence.deleted()]);
    // `onServer` dates from before the request, but `parked` and `waiting` are read after it and
    // so match the queue at the time of the reply. The set names a chat once even if both sources
    // list it: pending a, b and deleted b, c give a, b, c.
    return success({
      ...page.value,
      onServer,
      deleting: [...deleting],
      parked: queue.parked(),
      waiting: queue.waiting(),
    });
  }

  async probeThread(input: unknown): Promise<Result<ThreadView>> {
    const id = opencodeIdSchema.safeParse(input);
    // Only a malformed id is refused here; otherwise the reader's own result, refusal included, is
    // the answer.
    return id.success ? this.#deps.reader.thread(id.data) : refusal('invalid_request');
  }

  async patchThread(input: unknown): Promise<Result<ThreadEditOutcome>> {
    const edit = threadEditSchema.safeParse(input);
    if (!edit.success) return refusal('invalid_request');
    // Success says that the queue has answered. How the edit itself fared is in the outcome, which
    // the caller has to look at.
    return success(await this.#deps.queue.patch(edit.data.id, edit.data.patch));
  }

  async patchThreads(input: unknown): Promise<Result<ThreadEdits>> {
    const edits = threadEditsSchema.safeParse(input);
    if (!edits.success) return refusal('invalid_request');
    // The schema is strict, so what remains beside `ids` is the patch fields and nothing else. The
    // same patch goes to each of the chats.
    const { ids, ...patch } = edits.data;
    return success({ results: await this.#deps.queue.patchMany(ids, patch) });
  }

  async groups(): Promise<Result<ThreadGroupListView>> {
    const answer = await this.#deps.writer.send({ method: 'GET', path: THREAD_GROUPS_PATH });
    return readAnswer(answer, 200, this.#groupsSchema);
  }

  async createGroup(input: unknown): Promise<Result<ThreadGroupView>> {
    const group = threadGroupCreateSchema.safeParse(input);
    if (!group.success) return refusal('invalid_request');
    // Sends what the schema returned, not the raw input, so the server gets nothing that the check
    // didn't pass on.
    const answer = await this.#deps.writer.send({ method: 'POST', path: THREAD_GROUPS_PATH, json: group.data });
    return readAnswer(answer, 201, threadGroupCreateResultSchema);
  }

  async updateGroup(input: unknown): Promise<Result<ThreadGroupView>> {
    const edit = groupEditSchema.safeParse(input);
    if (!edit.success) return refusal('invalid_request');
    const path = itemPath(THREAD_GROUPS_PATH, edit.data.id);
    // An id for which `itemPath` gives no path is answered as an unknown group, without a request.
    if (path === null) return refusal('not_found');
    const answer = await this.#deps.writer.send({ method: 'PATCH', path, json: edit.data.patch });
    return readAnswer(answer, 200, threadGroupUpdateResultSchema);
  }

  async reorderGroups(input: unknown): Promise<Result<ThreadGroupListView>> {
    const order = threadGroupReorderSchema.safeParse(input);
    if (!order.success) return refusal('invalid_request');
    const path = `${THREAD_GROUPS_PATH}/order`;
    const answer = await this.#deps.writer.send({ method: 'PUT', path, json: order.data });
    // The reply to a new order has the shape of the reply to `groups`, so the window can take it
    // as its whole new list.
    return readAnswer(answer, 200, this.#groupsSchema);
  }

  async deleteGroup(input: unknown): Promise<Result<null>> {
    const id = opencodeIdSchema.safeParse(input);
    if (!id.success) return refusal('invalid_request');
    const path = itemPath(THREAD_GROUPS_PATH, id.data);
    if (path === null) return refusal('not_found');
    // Expects 204, a reply without content; hence the schema that accepts only null.
    return readAnswer(await this.#deps.writer.send({ method: 'DELETE', path }), 204, z.null());
  }

  async searchTranscripts(input: unknown): Promise<Result<TranscriptSearchView>> {
    const query = transcriptSearchQuerySchema.safeParse(input);
    if (!query.success) return refusal('invalid_request');
    const { q, limit, cursor } = query.data;
    // A cursor that is undefined has to be left out, since `URLSearchParams` would write it as the
    // text "undefined"; spreading `false` adds no key. With q "a b", limit 20 and no cursor the
    // query is `q=a+b&limit=20`.
    const search = new URLSearchParams({ q, limit: String(limit), ...(cursor !== undefined && { cursor }) });
    const answer = await this.#deps.writer.send({ method: 'GET', path: `${TRANSCRIPT_SEARCH_PATH}?${search}` });
    // Older servers can't search.
    if (answer.outcome === 'response' && answer.status === 404) return refusal('unavailable');
    return readAnswer(answer, 200, this.#searchSchema);
  }
}

/**
 * Turns a reply into a value or a refusal, from the most general trouble to the most particular.
 * `status` is the one that the caller counts as success, such as 201 for a new group.
 */
function readAnswer<Value>(answer: BoxReply, status: number, shape: z.ZodType<Value>): Result<Value> {
  // Without a response there is no status to look at; the outcome's own name serves as the refusal
  // code.
  if (answer.outcome !== 'response') return refusal(answer.outcome);
  // Has to come before the range below, which includes 401 and would name the refusal after the
  // body instead of the lost session.
  if (answer.status === 401) return refusal('no_session');
  // A 409 is refused here with the code drawn from its body and status; a 500 lies outside the
  // range and goes on to `acceptedBody`.
  if (answer.status >= 400 && answer.status < 500) return refusal(refusalCode(answer.body, answer.status));
  return acceptedBody(answer, status, shape);
}
