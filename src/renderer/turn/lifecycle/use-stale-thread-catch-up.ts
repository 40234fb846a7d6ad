/*
 * Keeps two watchers on the open chat while its session stays the same, and ends both when the
 * session changes or the component goes.
 */
import { useEffect, useEffectEvent } from 'react';
import type { ActiveChat } from '../../shell/workspace/active-chat.ts';
import type { ThreadRuntime } from '../../thread-runtime/thread-runtime.ts';
import { followedSession } from './followed-session.ts';
import { watchForeignTurns } from './watch-foreign-turns.ts';
import { watchNotes } from './watch-notes.ts';

/** Shows what happens in the open chat without this page: `reopen` opens it anew. */
export function useStaleThreadCatchUp({ thread }: ThreadRuntime, chat: ActiveChat, reopen: () => Promise<void>): void {
  // The effect event calls the newest `reopen` without being a dependency, so a new function
  // doesn't set the watchers up again.
  const reopenChat = useEffectEvent(reopen);
  // Taken apart into strings, since `followedSession` returns a new object with each call.
  const { sessionID = null, directory = '' } = followedSession(chat) ?? {};
  useEffect(() => {
    if (sessionID === null) return;
    const session = { sessionID, directory };
    const ends = [watchForeignTurns(thread, session, () => reopenChat()), watchNotes(thread, session)];
    return () => {
      for (const end of ends) end();
    };
  }, [thread, sessionID, directory]);
}
