/*
 * Draws the row with the given model picker and one button beside it: stop while the thread is
 * running, send otherwise.
 */
import type { ReactNode } from 'react';
import { useThread } from '../../thread-runtime/use-thread.ts';
import { SendAction, StopAction } from './corner-actions.tsx';

interface ComposerActionsProps {
  readonly modelPicker: ReactNode;
  readonly disabled: boolean;
}

/** The row under the field. */
export function ComposerActions({ modelPicker, disabled }: ComposerActionsProps) {
  // The disabled prop reaches only the send button, so a running answer can still be stopped.
  const running = useThread((state) => state.running);
  return (
    <div className="flex items-center gap-2 pt-1.5 pr-2.5 pb-2.5 pl-2">
      <div className="flex min-w-0 flex-1 items-center">{modelPicker}</div>
      {running ? <StopAction /> : <SendAction disabled={disabled} />}
    </div>
  );
}
