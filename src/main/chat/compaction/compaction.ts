/*
 * Keeps the state of each chat's compaction and lets only one run at a time per session. The work
 * itself is done by the runner, which gets the same dependencies; around it the state goes from
 * idle or failed to running, and then to idle or failed by the result. It also rewrites the part
 * of a compaction that was stopped, which doesn't touch these states.
 */
import { pathSegment } from '../../../contract/box-requests.ts';
import type { ChatResult } from '../../../shared/chat-result.ts';
import type { CompactionRequest, CompactionState, SessionRef } from '../../../shared/chat-session.ts';
import { COMPACTION_LIMIT_MARK } from '../../../shared/compaction-run.ts';
import { refusal, success } from '../../../shared/result.ts';
import { refusalOf, sessionPath } from '../engine-requests.ts';
import { type CompactionRunnerDeps, createCompactionRunner } from './compaction-runner.ts';

/** The engine's note that it was about to sum the conversation up when the turn was stopped. */
export interface StoppedCompaction extends SessionRef {
  readonly part: { readonly id: string; readonly messageID: string };
}

export interface Compaction {
  /** Done when the summary stands in the conversation, or when there will be none. */
  compact(request: CompactionRequest): Promise<ChatResult<null>>;
  /**
   * Gives idle for a session that is not known here.
   */
  compaction(sessionID: string): CompactionState;
  clearCompactionFailure(sessionID: string): void;
  /** Leaves a mark in its place, so that the next turn doesn't take it up again. */
  settleCompactionTask(stopped: StoppedCompaction): Promise<ChatResult<null>>;
}

interface CompactionDeps extends CompactionRunnerDeps {
  /**
   * Called after each change of state, so a compaction that runs to its end calls it twice.
   */
  onChanged(sessionID: string): void;
}

export function createCompaction(deps: CompactionDeps): Compaction {
  const { requests, onChanged } = deps;
  const run = createCompactionRunner(deps);
  const states = new Map<string, CompactionState>();

  const setCompaction = (sessionID: string, compaction: CompactionState) => {
    if (compaction === 'idle') states.delete(sessionID);
    else states.set(sessionID, compaction);
    onChanged(sessionID);
  };

  return {
    compaction: (sessionID) => states.get(sessionID) ?? 'idle',
    clearCompactionFailure(sessionID) {
      // Does nothing while a compaction runs, as losing that state would let a second one start.
      if (states.get(sessionID) === 'failed') setCompaction(sessionID, 'idle');
    },

    async compact(request) {
      const { sessionID } = request;
      if (states.get(sessionID) === 'running') return refusal('A compaction of this chat is already running');
      // Set before the first await, so a second call made meanwhile is refused. It also replaces
      // an earlier failure.
      setCompaction(sessionID, 'running');
      // Turns a rejection into a refusal, so the line after it is reached and the session doesn't
      // stay running.
      const outcome = await run(request).catch(refusalOf);
      setCompaction(sessionID, outcome.ok ? 'idle' : 'failed');
      return outcome;
    },

    async settleCompactionTask({ sessionID, directory, part: { id, messageID } }) {
      // The same ids go into the path and the body, so the part is replaced where it stands.
      const settled = await requests.ask('to settle the compaction', {
        method: 'PATCH',
        path: `${sessionPath(sessionID)}/message/${pathSegment(messageID)}/part/${pathSegment(id)}`,
        query: { directory },
        body: {
          id,
          sessionID,
          messageID,
          type: 'text',
          text: '',
          synthetic: true,
          ignored: true,
          metadata: { [COMPACTION_LIMIT_MARK]: true },
        },
      });
      return settled.ok ? success(null) : settled;
    },
  };
}
