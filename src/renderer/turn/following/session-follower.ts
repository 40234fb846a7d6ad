import type { RelayedEvent } from '../../../shared/engine-event.ts';
import type { SessionRef } from '../../../shared/engine-session.ts';
import { ENGINE_LOST_EVENT, STREAM_RESUMED_EVENT } from '../../engine/engine-event-hub.ts';
import { turnActivity } from '../../engine/turn-activity.ts';
import { MODEL_SILENT_MS } from '../../engine/turn-trouble.ts';
import { bridge } from '../../page-bridge.ts';
import { detached } from '../../thread-runtime/thread.ts';
import { FollowedTurn } from './followed-turn.ts';
import { openSessionEventQueue, type SessionEventQueue } from './session-event-queue.ts';
import { type CaughtUp, caughtUpTurn, settledTurn, stoppedTurn } from './turn-history.ts';
import type { TurnProgress } from './turn-progress.ts';
import { stopEngine } from './turn-stop.ts';

/** Listens to one session for as long as a run of its chat lasts. */
interface SessionFollower {
  /** The question leaves only now: what the chat was busy with before is no answer to it. */
  questionLeaves(): void;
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
    questionLeaves: queue.forget,
    async *turn(recorded) {
      // Until here the engine may have been started anew for this very message: no loss, but it ended all activity.
      turnActivity().begin(sessionID);
      const unsubscribe = bridge().chat.onEngineStateChanged(({ status }) => {
        if (status !== 'ready') queue.add(ENGINE_LOST_EVENT);
      });
      // What came between the reading of the history and the opening of the queue is lost as well.
      if (recorded) queue.add(STREAM_RESUMED_EVENT);
      try {
        yield* followTurn(queue, nextPaint, {
          ...(recorded && { seed: recorded }),
          silenceMs: MODEL_SILENT_MS,
          settle: () => settledTurn(session),
          stop: () => stopEngine(session),
          catchUp: () => caughtUpTurn(session),
        });
        if (!signal.aborted || detached(signal)) return;
        await stopping;
        const kept = await keptAnswer(session);
        if (kept) yield kept;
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

/** The next message waits for it. */
const KEPT_ANSWER_PATIENCE_MS = 2000;

/** What the engine has of an answer that the person has stopped: more had been written than was drawn by then. */
export async function keptAnswer(session: SessionRef): Promise<TurnProgress | null> {
  const kept = await nextOrSilence(stoppedTurn(session), KEPT_ANSWER_PATIENCE_MS);
  return kept === SILENT ? null : kept;
}

export interface FollowOptions {
  /** What is recorded of a turn that runs already. */
  readonly seed?: readonly RelayedEvent[];
  /** How long the session may stay silent before the engine is asked whether the turn is over. */
  readonly silenceMs: number;
  /** The ended turn, or null while it goes on. */
  settle(): Promise<TurnProgress | null>;
  stop(): Promise<unknown>;
  /** Where the turn stands after events were lost, or null when that can't be told. */
  catchUp(): Promise<CaughtUp | null>;
}

/** Follows a turn to its end, at most one step a frame. */
export async function* followTurn(
  queue: SessionEventQueue,
  waitFrame: () => Promise<void>,
  { seed, silenceMs, settle, stop, catchUp }: FollowOptions,
): AsyncGenerator<TurnProgress> {
  const turn = new FollowedTurn();
  if (seed) {
    turn.replay(seed);
    yield turn.running();
  }
  /** The engine's word, or null when it fails, and at once when nobody waits for it any more. */
  const wordOf = <Word>(asked: Promise<Word>) => Promise.race([asked.catch(() => null), queue.closed]);
  const patienceMs = () => Math.min(silenceMs, turn.msUntilGivenUp());
  for await (const batch of eventBatches(queue, waitFrame, patienceMs)) {
    let changed = false;
    for (const event of batch) {
      const news = turn.take(event);
      if (news.step) yield news.step;
      if (news.over) return;
      changed ||= news.changed ?? false;
    }
    if (turn.msUntilGivenUp() === 0) {
      await wordOf(stop());
      yield turn.serverLost();
      return;
    }
    if (batch.length === 0) {
      const ended = await wordOf(settle());
      if (ended === null) continue;
      yield turn.ended(ended);
      return;
    }
    if (batch.includes(STREAM_RESUMED_EVENT)) {
      const caughtUp = await wordOf(catchUp());
      if (caughtUp && 'ended' in caughtUp) {
        yield turn.ended(caughtUp.ended);
        return;
      }
      if (caughtUp) turn.replay(caughtUp.recorded);
      changed ||= caughtUp !== null;
    }
    if (changed && !turn.failed) yield turn.running();
  }
  if (!turn.failed) yield turn.cancelled();
}

const TAKEN_ALONE = new Set(['session.idle', 'session.error', STREAM_RESUMED_EVENT.type]);

/** What has arrived, at most once a frame, or nothing after a silence; ends when the queue closes. */
async function* eventBatches(
  queue: SessionEventQueue,
  waitFrame: () => Promise<void>,
  patienceMs: () => number,
): AsyncGenerator<readonly RelayedEvent[]> {
  let waiting = queue.next();
  while (true) {
    const event = await nextOrSilence(waiting, patienceMs());
    if (event === null) return;
    if (event === SILENT) {
      yield [];
      continue;
    }
    const alone = TAKEN_ALONE.has(event.type);
    const batch = alone ? [event] : [event, ...queue.drain()];
    waiting = queue.next();
    yield batch;
    // Only now: a word that comes after a pause is drawn by the time the frame begins.
    if (!alone) await waitFrame();
  }
}

const SILENT = Symbol('silent');

async function nextOrSilence<Event>(waiting: Promise<Event>, silenceMs: number): Promise<Event | typeof SILENT> {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const silence = new Promise<typeof SILENT>((resolve) => {
    timer = setTimeout(resolve, silenceMs, SILENT);
  });
  return Promise.race([waiting, silence]).finally(() => clearTimeout(timer));
}

/** Frames stop while the window is hidden. */
const HIDDEN_WINDOW_FRAME_MS = 50;

function nextPaint(): Promise<void> {
  return new Promise((resolve) => {
    const settle = () => {
      cancelAnimationFrame(frame);
      clearTimeout(timer);
      resolve();
    };
    const frame = requestAnimationFrame(settle);
    const timer = setTimeout(settle, HIDDEN_WINDOW_FRAME_MS);
  });
}
