import { useEffect, useRef } from 'react';
import type { ThreadRuntime } from '../../thread-runtime/thread-runtime.ts';
import { resumeSend } from '../following/follow-send.ts';
import { resumeTurn } from '../following/resume-turn.ts';
import type { TurnToResume } from './turn-to-resume.ts';

/** Goes on with the answer that was under way when the chat was opened. */
export function useResumedTurn({ thread, composer }: ThreadRuntime, turn: TurnToResume | undefined): void {
  const resumed = useRef<TurnToResume>(undefined);
  useEffect(() => {
    if (!turn || resumed.current === turn) return;
    // A view that is set up twice in a row lets go of the first answer at once.
    const timer = setTimeout(() => {
      if (thread.state.running) return;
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
    return () => clearTimeout(timer);
  }, [thread, composer, turn]);
}
