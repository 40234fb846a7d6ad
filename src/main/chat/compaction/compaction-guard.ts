import { asJsonObject } from '../../../contract/json-object.ts';
import type { ChatResult } from '../../../shared/chat-result.ts';
import { CompactionRun } from '../../../shared/compaction-run.ts';
import { type EngineEvent, turnStatusOf } from '../../../shared/engine-event.ts';
import type { SessionRef } from '../../../shared/engine-session.ts';
import type { Logger } from '../../log/logger.ts';
import { refusalOf } from '../engine-requests.ts';
import type { StoppedCompaction } from './chat-compaction.ts';

interface CompactionGuardDeps {
  abort(session: SessionRef): Promise<ChatResult<null>>;
  settle(stopped: StoppedCompaction): Promise<ChatResult<null>>;
  readonly logger: Logger;
}

/** Stops a turn that has its conversation summed up again and again without getting anywhere. */
export interface CompactionGuard {
  /** To be told right before a message goes to the engine. What the agent begins by itself isn't watched. */
  turnStarted(sessionID: string): void;
  handle(event: EngineEvent): void;
  /** The engine is at rest in a chat while events were lost: the end of its turn may have been among them. */
  foundAtRest(sessionID: string): void;
}

interface WatchedTurn {
  readonly run: CompactionRun;
  readonly stopped: StoppedCompaction[];
}

export function createCompactionGuard({ abort, settle, logger }: CompactionGuardDeps): CompactionGuard {
  const turns = new Map<string, WatchedTurn>();

  const attempt = async (action: 'abort' | 'settle', done: Promise<ChatResult<null>>) => {
    const outcome = await done.catch(refusalOf);
    if (outcome.ok) return;
    logger.warn(`engine: could not ${action} a compaction over the limit`, { error: outcome.reason });
  };

  const stop = (turn: WatchedTurn, sessionID: string, directory: string | null, part: StoppedCompaction['part']) => {
    logger.warn('engine: turn exceeded the compaction limit; aborting it', { sessionID });
    if (directory === null) {
      return logger.warn('engine: compaction limit hit on an event with no directory; cannot abort', { sessionID });
    }
    turn.stopped.push({ sessionID, directory, part });
    void attempt('abort', abort({ sessionID, directory }));
  };

  const end = (sessionID: string, turn: WatchedTurn) => {
    turns.delete(sessionID);
    // Only now: the engine writes to the message until its turn is over.
    for (const stopped of turn.stopped) void attempt('settle', settle(stopped));
  };

  return {
    turnStarted: (sessionID) => void turns.set(sessionID, { run: new CompactionRun(), stopped: [] }),

    handle(event) {
      const { type, sessionID, directory, properties } = event;
      const turn = sessionID === null ? undefined : turns.get(sessionID);
      if (sessionID === null || !turn) return;
      if (turnStatusOf(event) === 'idle') {
        end(sessionID, turn);
      } else if (type === 'message.part.updated') {
        const { type: kind, id, messageID, state } = asJsonObject(properties.part);
        if (kind === 'tool' && asJsonObject(state).status === 'completed') turn.run.noteWork();
        if (kind !== 'compaction' || typeof id !== 'string' || typeof messageID !== 'string') return;
        if (turn.run.noteCompaction(messageID)) stop(turn, sessionID, directory, { id, messageID });
      }
    },
    foundAtRest(sessionID) {
      const turn = turns.get(sessionID);
      // Otherwise it may only be about to begin.
      if (turn && turn.stopped.length > 0) end(sessionID, turn);
    },
  };
}
