import type { z } from 'zod';
import { asJsonObject, isJsonObject } from '../../../contract/json-object.ts';
import {
  THREAD_MUTATION_REFUSAL_STATUS,
  type ThreadListQuery,
  type ThreadListView,
  type ThreadMessagesView,
  type ThreadMutationRefusalCode,
  type ThreadPatch,
  type ThreadView,
  threadBulkPatchResultSchema,
  threadListViewSchema,
  threadMessageViewSchema,
  threadMutationRefusalCodes,
  threadMutationRefusalSchema,
  threadViewSchema,
} from '../../../contract/threads.ts';
import type { BoxReply } from '../../../shared/box-reply.ts';
import { type Result, refusal, success } from '../../../shared/result.ts';
import type { Logger } from '../../log/logger.ts';
import { askBox, type BoxAccess, type BoxRequest, isPassingRefusal, itemPath } from '../box-fetch.ts';
import { readableRecords } from './readable-records.ts';

const THREADS_PATH = '/v1/threads';

type ReadFailure = 'no_session' | 'unreachable' | 'server_error' | 'not_found' | 'invalid_cursor';

/** Reads the server's chats. No operation fails. */
export interface ThreadsReader {
  list(query: ThreadListQuery): Promise<Result<ThreadListView, ReadFailure>>;
  thread(threadId: string): Promise<Result<ThreadView, ReadFailure>>;
  messages(threadId: string): Promise<Result<ThreadMessagesView, ReadFailure>>;
}

export function boxThreadsReader(access: BoxAccess, logger: Logger): ThreadsReader {
  const listSchema = threadListViewSchema.extend({ items: readableRecords(threadViewSchema, 'chat', logger) });
  const messagesSchema = readableRecords(threadMessageViewSchema, 'message', logger);
  const read = async <Value>(path: string, shape: z.ZodType<Value>): Promise<Result<Value, ReadFailure>> => {
    const answer = await askBox(access, { path });
    if (answer.outcome !== 'response') return refusal(answer.outcome);
    const { error } = asJsonObject(answer.body);
    // The window closes a chat that isn't found: a bare 404 may come from anything on the way.
    if (answer.status === 404 && error === 'not_found') return refusal('not_found');
    // The list has to be read from its beginning.
    if (answer.status === 400 && error === 'invalid_cursor') return refusal('invalid_cursor');
    return acceptedBody(answer, 200, shape);
  };
  const readThread = async <Value>(threadId: string, rest: string, shape: z.ZodType<Value>) => {
    const path = itemPath(THREADS_PATH, threadId);
    return path === null ? refusal('not_found') : read(path + rest, shape);
  };
  return {
    list: (query) => read(`${THREADS_PATH}?${threadListSearch(query)}`, listSchema),
    thread: (threadId) => readThread(threadId, '', threadViewSchema),
    messages: (threadId) => readThread(threadId, '/messages', messagesSchema),
  };
}

/** The query as the server's list takes it. Deleted chats are never asked for. */
function threadListSearch({ limit, cursor, section, sort, dir, archived, q }: ThreadListQuery): string {
  const search = new URLSearchParams();
  for (const [key, value] of Object.entries({ limit, cursor, section, sort, dir, archived, q })) {
    if (value !== undefined) search.set(key, String(value));
  }
  return search.toString();
}

/** Changes the server's chats and their groups. No operation fails. */
export interface ThreadWriter {
  send(request: BoxRequest): Promise<BoxReply>;
  patch(threadId: string, patch: ThreadPatch): Promise<BoxReply>;
  patchMany(threadIds: readonly string[], patch: ThreadPatch): Promise<BoxReply>;
}

/** What the server says of a chat that it doesn't hold. */
const NO_SUCH_THREAD: BoxReply = { outcome: 'response', status: 404, body: { error: 'not_found' } };

export function boxThreadWriter(access: BoxAccess): ThreadWriter {
  const send = (request: BoxRequest) => askBox(access, request);
  return {
    send,
    async patch(threadId, patch) {
      const path = itemPath(THREADS_PATH, threadId);
      return path === null ? NO_SUCH_THREAD : send({ method: 'PATCH', path, json: patch });
    },
    patchMany: (threadIds, patch) => send({ method: 'PATCH', path: THREADS_PATH, json: { ids: threadIds, ...patch } }),
  };
}

/** What the server's answer means for an edit. */
export type DeliveryVerdict =
  | { readonly kind: 'delivered' }
  /** It may go through later. */
  | { readonly kind: 'kept' }
  | { readonly kind: 'refused'; readonly code: ThreadMutationRefusalCode };

const DELIVERED: DeliveryVerdict = { kind: 'delivered' };
const KEPT: DeliveryVerdict = { kind: 'kept' };

export function readDelivery(edited: string, answer: BoxReply, logger: Logger): DeliveryVerdict {
  if (answer.outcome !== 'response') return KEPT;
  const { status, body } = answer;
  // Only the server answers with a record; a network's sign-in page comes with a 200, too.
  if (status === 200) return isJsonObject(body) ? DELIVERED : KEPT;
  if (status === 401) logger.warn(`Thread edit of ${edited} got 401; kept until signed in`);
  if (isPassingRefusal(status)) return KEPT;
  return { kind: 'refused', code: refusalCode(body, status) };
}

/** The verdict on each chat of a request that edits many. */
export function readBulkDelivery(answer: BoxReply, logger: Logger): (threadId: string) => DeliveryVerdict {
  if (answer.outcome !== 'response' || answer.status !== 200) {
    const verdict = readDelivery('bulk', answer, logger);
    return () => verdict;
  }
  const { results = [] } = threadBulkPatchResultSchema.safeParse(answer.body).data ?? {};
  const verdicts = new Map(
    results.map(({ id, outcome }) => [
      id,
      outcome === 'ok' ? DELIVERED : ({ kind: 'refused', code: outcome } as const),
    ]),
  );
  return (threadId) => verdicts.get(threadId) ?? KEPT;
}

/** Why the server refused: by its own word, or else by the status. */
export function refusalCode(body: unknown, status: number): ThreadMutationRefusalCode {
  const told = threadMutationRefusalSchema.safeParse(body);
  if (told.success) return told.data.error;
  const hasStatus = (code: ThreadMutationRefusalCode) => THREAD_MUTATION_REFUSAL_STATUS[code] === status;
  return threadMutationRefusalCodes.find(hasStatus) ?? 'invalid_request';
}

type Answered = Extract<BoxReply, { readonly outcome: 'response' }>;

/** The answer's body, when status and body are what the operation promises. */
export function acceptedBody<Value>(
  answer: Answered,
  status: number,
  shape: z.ZodType<Value>,
): Result<Value, 'server_error'> {
  const read = answer.status === status ? shape.safeParse(answer.body) : null;
  return read?.success ? success(read.data) : refusal('server_error');
}
