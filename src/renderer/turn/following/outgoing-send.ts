import type { ChatResult } from '../../../shared/chat-result.ts';
import type { SessionRef } from '../../../shared/chat-session.ts';
import { messageOf } from '../../../shared/message-of.ts';
import { bridge } from '../../bridge.ts';
import { detached, type RunResult } from '../../thread-runtime/thread.ts';
import { ENGINE_LOST_EVENT } from './engine-event-hub.ts';
import { nextPaint } from './next-paint.ts';
import { openSessionEventQueue, type SessionEventQueue } from './session-event-queue.ts';
import { caughtUpTurn, settledTurn } from './turn-history.ts';
import { CANCELLED, failed, result, running, stepResult } from './turn-progress.ts';
import { turnSteps } from './turn-steps.ts';

const MODEL_SILENT_MS = 12_000;

/** One message on its way to the engine. */
export interface OutgoingSend {
  readonly session: SessionRef;
  readonly text: string;
  readonly startedAt: number;
  readonly done: Promise<'cancelled' | ChatResult<null>>;
  /** Settles once the engine has been told. */
  cancel(): Promise<void>;
}

export function beginSend(session: SessionRef, text: string, modelID: string): OutgoingSend {
  const { chat } = bridge();
  let reportStop: (outcome: 'cancelled') => void;
  const stopped = new Promise<'cancelled'>((resolve) => {
    reportStop = resolve;
  });
  const sent = chat
    .prompt({
      ...session,
      modelID,
      parts: [{ type: 'text', text }],
      workingDirectory: null,
      busyElsewhere: false,
    })
    .catch((error: unknown) => ({ ok: false, reason: messageOf(error) }) as const);
  return {
    session,
    text,
    startedAt: Date.now(),
    done: Promise.race([sent, stopped]),
    async cancel() {
      reportStop('cancelled');
      await chat.abort(session);
    },
  };
}

/** Shows the send until the engine has it, then the turn that answers it. */
export async function* followSend(
  send: OutgoingSend,
  signal: AbortSignal,
  onFailed: (text: string) => void,
): AsyncGenerator<RunResult> {
  let cancelling = Promise.resolve();
  const stop = () => {
    if (!detached(signal)) cancelling = send.cancel();
  };
  signal.addEventListener('abort', stop);
  if (signal.aborted) stop();
  // Open before the engine can answer, so that no event of the turn is missed.
  const queue = openSessionEventQueue(send.session.sessionID, signal);
  let stopWatching = () => {};
  try {
    yield running([], { startedAt: send.startedAt, finishedAt: null });
    const outcome = await send.done;
    if (outcome === 'cancelled') {
      yield result([], CANCELLED);
      return;
    }
    if (!outcome.ok) {
      onFailed(send.text);
      yield failed(`Не удалось отправить: ${outcome.reason}`);
      return;
    }
    stopWatching = reportLostEngine(queue);
    const turn = turnSteps(queue, nextPaint, {
      silenceMs: MODEL_SILENT_MS,
      settle: () => settledTurn(send.session),
      catchUp: () => caughtUpTurn(send.session),
    });
    for await (const step of turn) yield stepResult(step);
  } finally {
    stopWatching();
    signal.removeEventListener('abort', stop);
    queue.close();
    // The next message must not reach the engine before this.
    await cancelling;
  }
}

/** Only from here on: starting the engine anew for this very message is no loss. */
function reportLostEngine(queue: SessionEventQueue): () => void {
  return bridge().chat.onEngineStateChanged(({ status }) => {
    if (status !== 'ready') queue.add(ENGINE_LOST_EVENT);
  });
}
