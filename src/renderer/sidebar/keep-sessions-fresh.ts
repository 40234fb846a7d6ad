import type { QueryClient } from '@tanstack/react-query';
import { engineEventHub, STREAM_RESUMED_EVENT } from '../turn/following/engine-event-hub.ts';
import { rereadLocalSessions } from './queries/local-sessions.ts';

/** After a turn the engine may still be writing the chat's title. */
const TITLE_SETTLE_MS = 800;

const CHANGES = new Set(['session.created', 'session.updated', 'session.deleted', STREAM_RESUMED_EVENT.type]);

/** Has the chats of this device read anew whenever the engine changes them, until the returned function is called. */
export function keepSessionsFresh(cache: QueryClient): () => void {
  const waiting = new Set<ReturnType<typeof setTimeout>>();
  const stop = engineEventHub().subscribe(({ type }) => {
    if (CHANGES.has(type)) rereadLocalSessions(cache);
    if (type !== 'session.idle') return;
    const timer = setTimeout(() => {
      waiting.delete(timer);
      rereadLocalSessions(cache);
    }, TITLE_SETTLE_MS);
    waiting.add(timer);
  });
  return () => {
    stop();
    for (const timer of waiting) clearTimeout(timer);
  };
}
