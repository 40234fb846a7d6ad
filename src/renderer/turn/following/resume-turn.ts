import type { EngineMessage, SessionRef } from '../../../shared/chat-session.ts';
import type { RunResult } from '../../thread-runtime/thread.ts';
import { turnEvents } from '../messages/latest-turn.ts';
import { followSession } from './session-follower.ts';
import { stopEngine } from './stop-engine.ts';
import { readTurn } from './turn-history.ts';
import { stepResult } from './turn-progress.ts';

/** Follows a turn that was running when its chat was opened; `unfinished` is what the history had of it then. */
export function resumeTurn(
  session: SessionRef,
  unfinished: readonly EngineMessage[],
): (signal: AbortSignal) => AsyncIterable<RunResult> {
  return async function* run(signal) {
    const follower = followSession(session, signal, () => stopEngine(session));
    try {
      for await (const step of follower.turn(turnEvents(unfinished, session.sessionID))) {
        const whole = step.status === 'complete' ? await readTurn(session).catch(() => null) : null;
        yield stepResult(whole ?? step);
      }
    } finally {
      await follower.end();
    }
  };
}
