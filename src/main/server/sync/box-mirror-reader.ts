import type { z } from 'zod';
import { pathSegment } from '../../../contract/box-requests.ts';
import {
  type ThreadManifest,
  threadManifestSchema,
  type WatermarksView,
  watermarksViewSchema,
} from '../../../contract/checkpoint.ts';
import { type BoxAccess, boxFetch } from '../box-fetch.ts';

const OK_STATUS = 200;

/** What the server holds of the person's chats. Null for a refusal; fails when the server can't be reached. */
export interface MirrorReader {
  watermarks(): Promise<WatermarksView | null>;
  manifest(threadID: string): Promise<ThreadManifest | null>;
}

export function boxMirrorReader(access: BoxAccess): MirrorReader {
  const read = async <Schema extends z.ZodType>(path: string, schema: Schema): Promise<z.output<Schema> | null> => {
    const answer = await boxFetch(access, { path }, readSuccess);
    if (answer.outcome === 'no_session') return null;
    if (answer.outcome === 'unreachable') throw new Error(answer.reason);
    return schema.safeParse(answer.body).data ?? null;
  };
  return {
    watermarks: () => read('/v1/reconcile/watermarks', watermarksViewSchema),
    manifest: async (threadID) => read(`/v1/threads/${pathSegment(threadID)}/manifest`, threadManifestSchema),
  };
}

/** A body that isn't JSON fails like an answer that was cut off: nothing can be told from it. */
async function readSuccess(answer: Response): Promise<unknown> {
  if (answer.status !== OK_STATUS) return null;
  const text = await answer.text();
  return text === '' ? null : JSON.parse(text);
}
