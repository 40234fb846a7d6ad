import { type QueryClient, queryOptions, useQuery } from '@tanstack/react-query';
import type { LocalSession } from '../../../shared/engine-session.ts';
import { engineEventHub, STREAM_RESUMED_EVENT } from '../../engine/engine-event-hub.ts';
import type { LiveStore } from '../../live/live-store.ts';
import { bridge } from '../../page-bridge.ts';
import { reread, valueOrThrow } from '../../state/query-client.ts';
import { withoutDeletedSessions } from './deleted-here.ts';

export const LOCAL_SESSIONS_KEY = ['local-sessions'] as const;

const NO_SESSIONS: readonly LocalSession[] = [];

/** The chats that the engine of this device keeps, with the sessions of their subtasks, newest first. */
export function localSessionsQuery(live: Pick<LiveStore, 'seedKinship'>) {
  return queryOptions({
    queryKey: LOCAL_SESSIONS_KEY,
    async queryFn({ client }) {
      const sessions = valueOrThrow(await bridge().chat.listSessions());
      live.seedKinship(sessions);
      return withoutDeletedSessions(client, sessions);
    },
    staleTime: Number.POSITIVE_INFINITY,
    refetchOnWindowFocus: false,
  });
}

/** The chats alone, for the `select` of this query. */
export const rootSessions = (sessions: readonly LocalSession[]) => sessions.filter(({ parentID }) => parentID === null);

/** They are read only while `enabled`, which is when the engine is ready; those known from before stay. */
export function useLocalSessions(live: LiveStore, enabled: boolean): readonly LocalSession[] {
  return useQuery({ ...localSessionsQuery(live), enabled }).data ?? NO_SESSIONS;
}

/** Has them read anew, now or as soon as somebody shows them. */
export function rereadLocalSessions(cache: QueryClient): void {
  void reread(cache, LOCAL_SESSIONS_KEY);
}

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

/** The id of this device: null until it is known, empty while the device has none. */
export function useOwnDevice(): string | null {
  const { data } = useQuery({
    queryKey: ['own-device'],
    queryFn: () => bridge().chat.deviceId(),
    staleTime: Number.POSITIVE_INFINITY,
    refetchOnWindowFocus: false,
  });
  return data ?? null;
}
