/*
 * Tells whether a chat is being summed up, with idle as the answer while nothing is known, and
 * reloads the thread when that is done. The reload hangs on a comparison with the state that the
 * previous effect run left in a ref.
 */
import { useEffect, useRef } from 'react';
import type { CompactionState } from '../../../../../shared/engine-session.ts';
import { bridge } from '../../../../page-bridge.ts';
import type { ThreadRuntime } from '../../../../thread-runtime/thread-runtime.ts';
import { useContextReport } from '../../../context/use-context-report.ts';
import type { ActiveChat } from '../../active-chat.ts';
import { followedSession, reloadThread } from './reload-thread.ts';

const readCompaction = (threadId: string) => bridge().chat.compaction(threadId);

/** Whether the chat's conversation is being summed up, as the person has asked. */
export function useCompaction(threadId: string | null): CompactionState {
  return useContextReport(threadId, readCompaction) ?? 'idle';
}

/** Shows the summary once it is written. */
export function useRefreshAfterCompaction({ thread }: ThreadRuntime, chat: ActiveChat): void {
  const { sessionID = null, directory = '' } = followedSession(chat) ?? {};
  const compaction = useCompaction(sessionID);
  const before = useRef({ sessionID, compaction });
  useEffect(() => {
    const was = before.current;
    before.current = { sessionID, compaction };
    // The session counts too: going from a chat at `running` to another at `idle` would otherwise
    // look like a finished summary.
    const isDone = was.sessionID === sessionID && was.compaction === 'running' && compaction === 'idle';
    if (sessionID === null || !isDone) return;
    let isCurrent = true;
    void reloadThread(thread, { sessionID, directory }, () => isCurrent);
    // Once the chat or its state changes, a history still being loaded is no longer wanted and
    // leaves the thread as it is.
    return () => {
      isCurrent = false;
    };
  }, [thread, sessionID, directory, compaction]);
}
