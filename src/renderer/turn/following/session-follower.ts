import type { SessionRef } from '../../../shared/chat-session.ts';
import type { RelayedEvent } from '../../../shared/engine-event.ts';
import { bridge } from '../../bridge.ts';
import { detached } from '../../thread-runtime/thread.ts';
import { ENGINE_LOST_EVENT, STREAM_RESUMED_EVENT } from './engine-event-hub.ts';
import { nextPaint } from './next-paint.ts';
import { openSessionEventQueue } from './session-event-queue.ts';
import { stopEngine } from './stop-engine.ts';
import { turnActivity } from './turn-activity.ts';
import { caughtUpTurn, settledTurn } from './turn-history.ts';
import type { TurnProgress } from './turn-progress.ts';
import { turnSteps } from './turn-steps.ts';
import { MODEL_SILENT_MS } from './turn-trouble.ts';

/** Listens to one session for as long as a run of its chat lasts. */
export interface SessionFollower {
  /** From here on the engine works on the answer. `recorded` is what the history has of one that began earlier. */
  turn(recorded?: readonly RelayedEvent[]): AsyncGenerator<TurnProgress>;
  /** Settles once the engine knows of a stop: the next message must not reach it before that. */
  end(): Promise<void>;
}

export function followSession(session: SessionRef, signal: AbortSignal, stop: () => Promise<unknown>): SessionFollower {
  const { sessionID } = session;
  let stopping: Promise<unknown> | null = null;
  const onAbort = () => {
    if (!detached(signal)) stopping = stop();
  };
  signal.addEventListener('abort', onAbort);
  if (signal.aborted) onAbort();
  // Open before the engine can answer, so that no event of the turn is missed.
  const queue = openSessionEventQueue(sessionID, signal);
  turnActivity().begin(sessionID);

  return {
    async *turn(recorded) {
      // Until here the engine may have been started anew for this very message: no loss, but it ended all activity.
      turnActivity().begin(sessionID);
      const unsubscribe = bridge().chat.onEngineStateChanged(({ status }) => {
        if (status !== 'ready') queue.add(ENGINE_LOST_EVENT);
      });
      // What came between the reading of the history and the opening of the queue is lost as well.
      if (recorded) queue.add(STREAM_RESUMED_EVENT);
      try {
        yield* turnSteps(queue, nextPaint, {
          ...(recorded && { seed: recorded }),
          silenceMs: MODEL_SILENT_MS,
          settle: () => settledTurn(session),
          stop: () => stopEngine(session),
          catchUp: () => caughtUpTurn(session),
        });
      } finally {
        unsubscribe();
      }
    },
    async end() {
      signal.removeEventListener('abort', onAbort);
      queue.close();
      await stopping;
      if (!detached(signal)) turnActivity().end(sessionID);
    },
  };
}
