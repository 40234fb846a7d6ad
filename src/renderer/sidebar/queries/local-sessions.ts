import { type QueryClient, queryOptions, useQuery } from '@tanstack/react-query';
import type { LocalSession } from '../../../shared/chat-session.ts';
import { bridge } from '../../bridge.ts';
import type { LiveStore } from '../../turn/live/live-store.ts';
import { withoutDeletedSessions } from './deleted-here.ts';
import { valueOrThrow } from './value-or-throw.ts';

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

/** They are read only while `enabled`, which is when the engine is ready; those known from before stay. */
export function useLocalSessions(live: LiveStore, enabled: boolean): readonly LocalSession[] {
  return useQuery({ ...localSessionsQuery(live), enabled }).data ?? NO_SESSIONS;
}

/** Has them read anew, now or as soon as somebody shows them. */
export function rereadLocalSessions(cache: QueryClient): void {
  const sessions = { queryKey: LOCAL_SESSIONS_KEY };
  // The cache itself lets a first read go on, which may have begun before the change.
  void cache.cancelQueries({ ...sessions, type: 'active' }, { silent: true });
  void cache.invalidateQueries(sessions);
}
