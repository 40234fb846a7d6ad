import { useEffect, useEffectEvent } from 'react';
import type { ActiveChat } from '../../shell/workspace/active-chat.ts';
import type { ThreadRuntime } from '../../thread-runtime/thread-runtime.ts';
import { followedSession } from './followed-session.ts';
import { watchForeignTurns } from './watch-foreign-turns.ts';
import { watchNotes } from './watch-notes.ts';

/** Shows what happens in the open chat without this page: `reopen` opens it anew, with the given text in the composer. */
export function useStaleThreadCatchUp(
  runtime: ThreadRuntime,
  chat: ActiveChat,
  reopen: (typed: string) => Promise<void>,
): void {
  const reopenChat = useEffectEvent(reopen);
  const { sessionID = null, directory = '' } = followedSession(chat) ?? {};
  useEffect(() => {
    if (sessionID === null) return;
    const session = { sessionID, directory };
    const ends = [
      watchForeignTurns(runtime, session, (typed) => reopenChat(typed)),
      watchNotes(runtime.thread, session),
    ];
    return () => {
      for (const end of ends) end();
    };
  }, [runtime, sessionID, directory]);
}
