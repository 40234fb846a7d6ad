/*
 * Provides the two round buttons that send a message or stop the answer, both through the thread
 * runtime's composer, and both putting focus back into the composer afterwards.
 */
import ArrowUp from 'lucide-react/icons/arrow-up';
import Square from 'lucide-react/icons/square';
import type { ComponentProps } from 'react';
import { useComposer, useThreadRuntime } from '../../thread-runtime/use-thread.ts';
import { focusComposer } from '../focus-composer.ts';
import { hasSomethingToSend } from '../something-to-send.ts';

export function SendAction({ disabled }: { disabled: boolean }) {
  const { composer } = useThreadRuntime();
  // Reduced to one boolean, which turns the button off when there is nothing to send.
  const empty = useComposer(({ text, attachments }) => !hasSomethingToSend(text, attachments));
  const send = () => {
    // Not awaited, so focus returns without waiting for the sending to end.
    void composer.send();
    focusComposer();
  };
  return (
    <CornerButton aria-label="Отправить" disabled={disabled || empty} onClick={send}>
      <ArrowUp aria-hidden="true" size={18} strokeWidth={2.25} />
    </CornerButton>
  );
}

export function StopAction() {
  const { composer } = useThreadRuntime();
  const stop = () => {
    composer.cancel();
    focusComposer();
  };
  return (
    <CornerButton aria-label="Остановить" onClick={stop}>
      <Square aria-hidden="true" size={12} fill="currentColor" />
    </CornerButton>
  );
}

/**
 * The props are spread last, so a className from a caller would replace these classes rather than
 * add to them.
 */
function CornerButton(props: ComponentProps<'button'>) {
  return (
    <button
      type="button"
      className="flex size-8 shrink-0 items-center justify-center rounded-full bg-primary text-primary-foreground transition-colors hover:bg-primary-hover disabled:pointer-events-none disabled:bg-muted disabled:text-muted-foreground"
      {...props}
    />
  );
}
