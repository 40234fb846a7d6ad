import { useLayoutEffect, useRef } from 'react';
import type { EngineMessage, SessionRef } from '../../../shared/chat-session.ts';
import type { ThreadRuntime } from '../../thread-runtime/thread-runtime.ts';
import { resumeSend, resumeTurn } from '../following/follow-answer.ts';
import type { OutgoingSend } from '../following/outgoing-send.ts';

/** An answer that was under way when its chat was opened. */
export interface TurnToResume {
  readonly session: SessionRef;
  /** What the history has of it so far. */
  readonly entries: readonly EngineMessage[];
  /** The message itself is still on its way, sent from this window. */
  readonly outgoing?: OutgoingSend;
}

/** Goes on with the answer that was under way when the chat was opened. */
export function useResumedTurn({ thread, composer }: ThreadRuntime, turn: TurnToResume | undefined): void {
  const resumed = useRef<TurnToResume>(undefined);
  useLayoutEffect(() => {
    if (!turn || resumed.current === turn) return;
    let left = false;
    // The first frame shows the answer. A view that is set up twice in a row lets go of the first one at once.
    queueMicrotask(() => {
      if (left || thread.state.running) return;
      resumed.current = turn;
      const restore = (text: string) => {
        if (composer.state.text === '') composer.setText(text);
      };
      const { session, entries, outgoing } = turn;
      thread.resume({
        parentId: thread.state.messages.at(-1)?.id ?? null,
        run: outgoing ? resumeSend(outgoing, restore) : resumeTurn(session, entries),
      });
    });
    return () => {
      left = true;
    };
  }, [thread, composer, turn]);
}
