/*
 * Gives components one object through which they have this device's chats or the server's lists
 * read anew.
 */
import { useQueryClient } from '@tanstack/react-query';
import { useMemo } from 'react';
import { rereadLocalSessions } from './local-sessions.ts';
import { refreshServerThreads } from './refresh-server-threads.ts';

export interface ThreadInvalidation {
  /** The chats of this device have changed. */
  sessions(): void;
  /** The server's lists have. */
  server(): void;
}

export function useThreadInvalidation(): ThreadInvalidation {
  const cache = useQueryClient();
  // The object stays the same while the client does, so it doesn't change with every render.
  return useMemo(
    () => ({ sessions: () => rereadLocalSessions(cache), server: () => refreshServerThreads(cache) }),
    [cache],
  );
}
