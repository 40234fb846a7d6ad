/*
 * Asks the server for chats and lets a body through only after a schema has accepted it. The three
 * operations share one path: no response is refused first, then a chat that the server says it
 * lacks, then a wrong status or shape. Callers therefore get either a checked value or a refusal
 * code.
 */
import type { z } from 'zod';
import { asJsonObject } from '../../../contract/json-object.ts';
import {
  type ThreadListQuery,
  type ThreadListView,
  type ThreadMessagesView,
  type ThreadView,
  threadListViewSchema,
  threadMessagesViewSchema,
  threadViewSchema,
} from '../../../contract/threads.ts';
import { type Result, refusal } from '../../../shared/result.ts';
import { askBox, type BoxAccess } from '../box-fetch.ts';
import { itemPath, THREADS_PATH } from '../item-path.ts';
import { acceptedBody } from './accepted-body.ts';
import { threadListSearch } from './thread-list-search.ts';

type ReadFailure = 'no_session' | 'unreachable' | 'server_error' | 'not_found';

/** Reads the server's chats. No operation fails. */
export interface ThreadsReader {
  list(query: ThreadListQuery): Promise<Result<ThreadListView, ReadFailure>>;
  thread(threadId: string): Promise<Result<ThreadView, ReadFailure>>;
  messages(threadId: string): Promise<Result<ThreadMessagesView, ReadFailure>>;
}

export function boxThreadsReader(access: BoxAccess): ThreadsReader {
  const read = async <Value>(path: string, shape: z.ZodType<Value>): Promise<Result<Value, ReadFailure>> => {
    const answer = await askBox(access, { path });
    // The outcome itself becomes the code, so each outcome other than a response has to be in
    // `ReadFailure`.
    if (answer.outcome !== 'response') return refusal(answer.outcome);
    const { error } = asJsonObject(answer.body);
    // The window closes a chat that isn't found: a bare 404 may come from anything on the way.
    if (answer.status === 404 && error === 'not_found') return refusal('not_found');
    // A 404 without that error word ends here as `server_error`, like any status but 200.
    return acceptedBody(answer, 200, shape);
  };
  const readThread = async <Value>(threadId: string, rest: string, shape: z.ZodType<Value>) => {
    const path = itemPath(THREADS_PATH, threadId);
    // The check comes before the joining: null joined with `/messages` would give the path
    // `null/messages`.
    return path === null ? refusal('not_found') : read(path + rest, shape);
  };
  return {
    list: (query) => read(`${THREADS_PATH}?${threadListSearch(query)}`, threadListViewSchema),
    thread: (threadId) => readThread(threadId, '', threadViewSchema),
    messages: (threadId) => readThread(threadId, '/messages', threadMessagesViewSchema),
  };
}
