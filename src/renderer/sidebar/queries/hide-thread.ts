/*
 * Takes one chat out of the cached local sessions and server rows and joins the steps that bring
 * it back in a single function. Each half notes what it removed and where before it removes it, so
 * the undo needs no new reading.
 */
import type { QueryClient } from '@tanstack/react-query';
import type { LocalSession } from '../../../shared/chat-session.ts';
import { forgetDeletedHere, markDeletedHere } from './deleted-here.ts';
import { LOCAL_SESSIONS_KEY } from './local-sessions.ts';
import { hideServerRow } from './server-rows.ts';

/** Takes a chat that is being deleted out of all lists, for good. The function that it gives brings it back. */
export function hideThread(cache: QueryClient, id: string): () => void {
  markDeletedHere(cache, id);
  const showSession = hideLocalSession(cache, id);
  const showRow = hideServerRow(cache, id);
  return () => {
    forgetDeletedHere(cache, id);
    showSession();
    showRow();
  };
}

function hideLocalSession(cache: QueryClient, id: string): () => void {
  const change = (changed: (sessions: readonly LocalSession[]) => readonly LocalSession[] | undefined) =>
    cache.setQueryData<readonly LocalSession[]>(LOCAL_SESSIONS_KEY, (sessions) => sessions && changed(sessions));

  const listed = cache.getQueryData<readonly LocalSession[]>(LOCAL_SESSIONS_KEY) ?? [];
  const index = listed.findIndex((session) => session.id === id);
  const session = listed[index];
  if (!session) return () => {};
  change((sessions) => sessions.toSpliced(index, 1));
  return () => {
    // The list may have been read anew since. If it has the chat again, `undefined` leaves the
    // cache alone; otherwise the session returns to its old index, or to the end of a shorter
    // list: index 4 in a list of two makes it the third.
    change((sessions) =>
      sessions.some((known) => known.id === id) ? undefined : sessions.toSpliced(index, 0, session),
    );
  };
}
