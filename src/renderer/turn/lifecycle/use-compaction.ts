/*
 * Tracks whether a chat's conversation is being summed up and reloads the thread once that is
 * over. The first hook asks the bridge for the state when the chat is set and again with each
 * report about that chat. The second compares the first one's result with that of its own previous
 * effect run, so a reload needs a step from 'running' to 'idle' within one session.
 */
import { useEffect, useRef, useState } from 'react';
import type { CompactionState } from '../../../shared/chat-session.ts';
import { bridge } from '../../page-bridge.ts';
import type { ActiveChat } from '../../shell/workspace/active-chat.ts';
import type { ThreadRuntime } from '../../thread-runtime/thread-runtime.ts';
import { followedSession, reloadThread } from './reload-thread.ts';

/** Whether the chat's conversation is being summed up, as the person has asked. */
export function useCompaction(threadId: string | null): CompactionState {
  const [read, setRead] = useState<{ readonly threadId: string; readonly state: CompactionState } | null>(null);
  useEffect(() => {
    if (threadId === null) return;
    const { chat } = bridge();
    let gone = false;
    const readState = async () => {
      const state = await chat.compaction(threadId);
      // An answer that comes after the chat was changed or the component has gone is dropped.
      if (!gone) setRead({ threadId, state });
    };
    // The next report tells again.
    const update = () => void readState().catch(() => {});
    update();
    const stop = chat.onContextBreakdownChanged((changed) => {
      if (changed === threadId) update();
    });
    return () => {
      gone = true;
      stop();
    };
  }, [threadId]);
  // Right after a switch from chat A to B, `read` still holds A's state, so B counts as 'idle'
  // until its own answer is there.
  return read !== null && read.threadId === threadId ? read.state : 'idle';
}

/** Shows the summary once it is written. */
export function useRefreshAfterCompaction({ thread }: ThreadRuntime, chat: ActiveChat): void {
  const { sessionID = null, directory = '' } = followedSession(chat) ?? {};
  const compaction = useCompaction(sessionID);
  const before = useRef({ sessionID, compaction });
  useEffect(() => {
    const was = before.current;
    // Stored before the early return, or a later run would compare with a state that is long past.
    before.current = { sessionID, compaction };
    const isDone = was.sessionID === sessionID && was.compaction === 'running' && compaction === 'idle';
    if (sessionID === null || !isDone) return;
    // The cleanup also runs when `compaction` changes, so a summary that starts during the reload
    // makes its result unwanted.
    let isCurrent = true;
    void reloadThread(thread, { sessionID, directory }, () => isCurrent);
    return () => {
      isCurrent = false;
    };
  }, [thread, sessionID, directory, compaction]);
}
