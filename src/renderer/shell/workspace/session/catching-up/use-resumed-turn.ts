import { useLayoutEffect, useRef } from 'react';
import type { EngineMessage, SessionRef } from '../../../../../shared/engine-session.ts';
import type { ResumedRun } from '../../../../thread-runtime/thread.ts';
import type { ThreadMessage } from '../../../../thread-runtime/thread-message.ts';
import type { ThreadRuntime } from '../../../../thread-runtime/thread-runtime.ts';
import { resumeSend, resumeTurn } from '../../../../turn/following/follow-answer.ts';
import type { OutgoingSend } from '../../../../turn/following/outgoing-send.ts';

/** An answer that was under way when its chat was opened. */
export interface TurnToResume {
  readonly session: SessionRef;
  /** What the history has of it so far. */
  readonly entries: readonly EngineMessage[];
  /** The message itself is still on its way, sent from this window. */
  readonly outgoing?: OutgoingSend;
  /** Meanwhile the engine answers something else, of which the view has only what there was when it was built. */
  readonly overtakes?: true;
}

/** Goes on with the answer that was under way when the chat was opened. */
export function useResumedTurn({ thread }: Pick<ThreadRuntime, 'thread'>, turn: TurnToResume | undefined): void {
  const resumed = useRef<TurnToResume>(undefined);
  useLayoutEffect(() => {
    if (!turn || resumed.current === turn) return;
    let left = false;
    // The first frame shows the answer. A view that is set up twice in a row lets go of the first one at once.
    queueMicrotask(() => {
      if (left || thread.state.running) return;
      resumed.current = turn;
      const { session, entries, outgoing } = turn;
      const { messages } = thread.state;
      const askedAt = messages.at(-1)?.metadata?.custom.askedAt;
      thread.resume({
        ...placeOf(messages, outgoing),
        run: outgoing ? resumeSend(outgoing) : resumeTurn(session, entries, askedAt),
      });
    });
    return () => {
      left = true;
    };
  }, [thread, turn]);
}

/** A message that takes an earlier one's place isn't among the chat's messages yet: these stay if it is refused. */
function placeOf(messages: readonly ThreadMessage[], send?: OutgoingSend): Omit<ResumedRun, 'run'> {
  const replaced = messages.findIndex(({ id }) => id === send?.replaces?.id);
  const before = replaced === -1 ? messages.at(-1) : messages[replaced - 1];
  return { parentId: before?.id ?? null, ...(send && { question: send.message }) };
}
