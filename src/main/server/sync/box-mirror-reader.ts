import type { z } from 'zod';
import { pathSegment } from '../../../contract/box-requests.ts';
import {
  type ThreadManifest,
  threadManifestSchema,
  type WatermarksView,
  watermarksViewSchema,
} from '../../../contract/checkpoint.ts';
import type { JsonObject } from '../../../contract/json-object.ts';
import { threadViewSchema } from '../../../contract/threads.ts';
import { type BoxAccess, boxFetch, isPassingRefusal } from '../box-fetch.ts';

const OK_STATUS = 200;

/** What the server holds of the person's chats. Null for a refusal; fails when the server can't be reached. */
export interface MirrorReader {
  watermarks(): Promise<WatermarksView | null>;
  manifest(threadID: string): Promise<ThreadManifest | null>;
  /** The engine's record of the chat, as the server has it. */
  session(threadID: string): Promise<JsonObject | null>;
}

export function boxMirrorReader(access: BoxAccess): MirrorReader {
  const read = async <Schema extends z.ZodType>(
    path: string,
    schema: Schema,
    readBody = readSuccess,
  ): Promise<z.output<Schema> | null> => {
    const answer = await boxFetch(access, { path }, readBody);
    if (answer.outcome === 'no_session') return null;
    if (answer.outcome === 'unreachable') throw new Error(answer.reason);
    return schema.safeParse(answer.body).data ?? null;
  };
  return {
    watermarks: () => read('/v1/reconcile/watermarks', watermarksViewSchema),
    manifest: async (threadID) => read(`/v1/threads/${pathSegment(threadID)}/manifest`, threadManifestSchema, readHeld),
    session: async (threadID) => (await read(`/v1/threads/${pathSegment(threadID)}`, threadViewSchema))?.info ?? null,
  };
}

/** A body that isn't JSON fails like an answer that was cut off: nothing can be told from it. */
async function readSuccess(answer: Response): Promise<unknown> {
  if (answer.status !== OK_STATUS) return null;
  const text = await answer.text();
  return text === '' ? null : JSON.parse(text);
}

/** A busy server hasn't said that it holds nothing of the chat. */
async function readHeld(answer: Response): Promise<unknown> {
  if (isPassingRefusal(answer.status)) throw new Error(`The server answered ${answer.status}`);
  return readSuccess(answer);
}
