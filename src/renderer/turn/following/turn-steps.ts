/*
 * Turns the events of one session into the successive states of a turn, ending when the engine
 * finishes, fails, is lost or the queue closes. Events are gathered into batches, fed to an
 * accumulator, and summed up in at most one running step a batch. A silence or a gap in the stream
 * sends it to the history through the callbacks in the options. An error isn't final by itself: it
 * is shown, then following goes on until the session rests or the answer continues.
 */
import type { RelayedEvent } from '../../../shared/engine-event.ts';
import { recordOf, stampOf } from '../messages/engine-record.ts';
import { TurnAccumulator } from '../messages/turn-accumulator.ts';
import { abortedByEngine, turnFailure } from '../messages/turn-failure.ts';
import { ENGINE_LOST_EVENT, STREAM_RESUMED_EVENT } from './engine-event-hub.ts';
import { busyStatus, ErrorAfterwards } from './error-afterwards.ts';
import type { SessionEventQueue } from './session-event-queue.ts';
import type { CaughtUp } from './turn-history.ts';
import type { TurnProgress } from './turn-progress.ts';

const TURN_EVENTS = new Set(['message.updated', 'message.part.updated', 'message.part.delta']);
const ENDING_EVENTS = new Set(['session.idle', 'session.error']);

const ENGINE_LOST_FAILURE = 'ассистент остановился посреди ответа. Отправьте сообщение ещё раз — он запустится заново.';

export interface FollowOptions {
  /** How long the session may stay silent before the engine is asked whether the turn is over. */
  readonly silenceMs: number;
  /** The ended turn, or null while it goes on. */
  settle(): Promise<TurnProgress | null>;
  /** Where the turn stands after events were lost, or null when that can't be told. */
  catchUp(): Promise<CaughtUp | null>;
}

/** Follows a turn to its end, at most one step a frame. */
export async function* turnSteps(
  queue: SessionEventQueue,
  waitFrame: () => Promise<void>,
  { silenceMs, settle, catchUp }: FollowOptions,
): AsyncGenerator<TurnProgress> {
  const turn = new TurnAccumulator();
  const errors = new ErrorAfterwards();
  const soFar = () => ({ content: turn.content(), timing: turn.timing() });
  // An ended turn without content keeps its status but takes the text and timing that were
  // streamed, so the answer on screen doesn't vanish.
  const withContentSoFar = (ended: TurnProgress) => (ended.content.length > 0 ? ended : { ...ended, ...soFar() });
  const replay = (event: RelayedEvent) => {
    errors.note(event);
    turn.ingest(event);
  };

  // What comes before the turn's first sign of life is the rest of the one before, stopped a moment ago.
  let begun = false;
  for await (const batch of eventBatches(queue, waitFrame, silenceMs)) {
    if (batch.length === 0) {
      const ended = await settle().catch(noNews);
      // A failed question counts like a null: the turn goes on, and the next silence asks again.
      if (ended === null) continue;
      yield withContentSoFar(ended);
      return;
    }

    let changed = false;
    let resumed = false;
    for (const each of batch) {
      // Stays true once set. Until then an idle or an abort is skipped, but a resumed stream and a
      // lost engine are heeded even before the turn has begun.
      begun ||= startsTurn(each);
      if (each === STREAM_RESUMED_EVENT) {
        resumed = true;
      } else if (each === ENGINE_LOST_EVENT) {
        yield { status: 'error', error: ENGINE_LOST_FAILURE, ...soFar() };
        return;
      } else if (!begun) {
        // Not this turn's.
      } else if (each.type === 'session.idle') {
        // After a pending error nothing is yielded, so the error step remains the last word.
        if (!errors.pending) yield { status: 'complete', ...soFar() };
        return;
      } else if (each.type === 'session.error') {
        if (abortedByEngine(each.properties)) {
          yield { status: 'cancelled', ...soFar() };
          return;
        }
        errors.failed();
        yield { status: 'error', error: turnFailure(each.properties), ...soFar() };
      } else {
        if (errors.wentOn(each)) changed = true;
        if (!TURN_EVENTS.has(each.type)) continue;
        replay(each);
        if (!errors.pending) changed = true;
      }
    }

    if (resumed) {
      const caughtUp = await catchUp().catch(noNews);
      if (caughtUp && 'ended' in caughtUp) {
        yield withContentSoFar(caughtUp.ended);
        return;
      }
      if (caughtUp) {
        // What is recorded belongs to this turn, so it counts as begun. The errors are cleared
        // after the replay, because replaying notes events there too.
        caughtUp.recorded.forEach(replay);
        begun = true;
        errors.clear();
        changed = true;
      }
    }
    if (changed) yield { status: 'running', ...soFar() };
  }
  // Reached only when the queue has closed, since the other endings return from within the loop.
  if (!errors.pending) yield { status: 'cancelled', ...soFar() };
}

/** What arrives within one frame, or nothing after a silence; ends when the queue closes. */
async function* eventBatches(
  queue: SessionEventQueue,
  waitFrame: () => Promise<void>,
  silenceMs: number,
): AsyncGenerator<RelayedEvent[]> {
  let waiting = queue.next();
  while (true) {
    const event = await nextOrSilence(waiting, silenceMs);
    if (event === null) return;
    if (event === SILENT) {
      // The pending promise is kept and raced again, so an event that comes later still arrives
      // through it.
      yield [];
      continue;
    }
    const batch = [event];
    // An ending event that comes first is passed on without waiting for a frame.
    if (!ENDING_EVENTS.has(event.type)) {
      await waitFrame();
      batch.push(...queue.drain());
    }
    // Asked for only after the drain; a request made earlier could claim an event that belongs in
    // this batch.
    waiting = queue.next();
    yield batch;
  }
}

/**
 * Tells this turn's first event from the leftovers of the previous one. An assistant message with
 * `{ created: 1 }` starts a turn, while one that also has a completed time may be a late update of
 * the old answer.
 */
function startsTurn(event: RelayedEvent): boolean {
  if (event.type === 'session.error') return !abortedByEngine(event.properties);
  if (event.type !== 'message.updated') return busyStatus(event);
  const info = recordOf(event.properties.info);
  return info?.role === 'user' || stampOf(recordOf(info?.time)?.completed) === null;
}

const noNews = () => null;

const SILENT = Symbol('silent');

async function nextOrSilence<Event>(waiting: Promise<Event>, silenceMs: number): Promise<Event | typeof SILENT> {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const silence = new Promise<typeof SILENT>((resolve) => {
    timer = setTimeout(resolve, silenceMs, SILENT);
  });
  // Clears the timer whichever side wins, also when `waiting` rejects.
  return Promise.race([waiting, silence]).finally(() => clearTimeout(timer));
}
