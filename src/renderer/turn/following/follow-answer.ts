import type { EngineMessage, SessionRef } from '../../../shared/engine-session.ts';
import { preparationPart } from '../../composer/attachments/message-preparation.ts';
import { turnActivity } from '../../engine/turn-activity.ts';
import { detached, type RunResult } from '../../thread-runtime/thread.ts';
import { userText } from '../../thread-runtime/thread-message.ts';
import { turnEvents } from '../messages/latest-turn.ts';
import { forgetSend, type OutgoingSend, PREPARATION_TICK_MS } from './outgoing-send.ts';
import { keepsMarks } from './prompt-parts.ts';
import { followSession, keptAnswer } from './session-follower.ts';
import { readTurn } from './turn-history.ts';
import { cancelled, failed, running, stepResult } from './turn-progress.ts';
import { stopEngine } from './turn-stop.ts';

/** Shows the send until the engine has it, then the turn that answers it. */
export async function* followSend(
  send: OutgoingSend,
  signal: AbortSignal,
  onStopped?: () => void,
): AsyncGenerator<RunResult> {
  const settledBefore = send.outcome !== null;
  const follower = followSession(send.session, signal, () => send.cancel());
  send.watched = true;
  send.onLeave = follower.questionLeaves;
  try {
    yield* preparation(send, signal);
    const { outcome } = send;
    if (outcome === null || detached(signal)) return;
    if (outcome === 'cancelled') {
      yield cancelled(send.startedAt);
      if (await send.arrived()) {
        const kept = await keptAnswer(send.session);
        if (kept) yield stepResult(kept, send.startedAt);
        return;
      }
      onStopped?.();
      yield { ...cancelled(send.startedAt), undelivered: true };
      return;
    }
    if (!outcome.ok) {
      forgetSend(send);
      yield { ...failed(outcome.reason && `Не удалось отправить: ${outcome.reason}`), undelivered: true };
      return;
    }
    yield running([], send.startedAt);
    const isTimed = keepsMarks(userText(send.message.content), send.message.attachments);
    for await (const step of follower.turn(settledBefore ? [] : undefined)) {
      // Of files alone nobody knows later how long they were waited for.
      yield stepResult(step, isTimed || step.status === 'running' ? send.startedAt : null);
    }
  } finally {
    send.watched = false;
    await follower.end();
  }
}

/** What the message waits for, until its outcome is known or the view goes away. */
async function* preparation(send: OutgoingSend, signal: AbortSignal): AsyncGenerator<RunResult> {
  let outdated = true;
  while (send.outcome === null && !detached(signal)) {
    const step = preparationPart(send);
    if (step || outdated) yield running(step ? [step] : [], send.startedAt);
    // An answered question goes at once; any other step stays until there is something newer to tell.
    outdated = send.documentsFailed !== null;
    const waits = [send.done, ...(signal.aborted ? [] : [tickOrAbort(signal)]), ...(outdated ? [send.decided] : [])];
    await Promise.race(waits);
  }
}

function tickOrAbort(signal: AbortSignal): Promise<void> {
  return new Promise((resolve) => {
    const settle = () => {
      clearTimeout(timer);
      signal.removeEventListener('abort', settle);
      resolve();
    };
    const timer = setTimeout(settle, PREPARATION_TICK_MS);
    signal.addEventListener('abort', settle);
  });
}

/** Follows a message that was sent before its chat was opened here. */
export function resumeSend(send: OutgoingSend): (signal: AbortSignal) => AsyncIterable<RunResult> {
  return (signal) => followSend(send, signal);
}

/** Follows a turn that was running when its chat was opened; `unfinished` is what the history had of it then. */
export function resumeTurn(
  session: SessionRef,
  unfinished: readonly EngineMessage[],
  askedAt?: number,
): (signal: AbortSignal) => AsyncIterable<RunResult> {
  return async function* run(signal) {
    const follower = followSession(session, signal, () => stopEngine(session));
    try {
      for await (const step of follower.turn(turnEvents(unfinished, session.sessionID))) {
        const whole = step.status === 'complete' ? await readTurn(session).catch(() => null) : null;
        yield stepResult(whole ?? step, askedAt ?? turnActivity().runsSince(session.sessionID));
      }
    } finally {
      await follower.end();
    }
  };
}
