import { focusComposer } from '../../composer/focus-composer.ts';
import type { ThreadMessage } from '../../thread-runtime/thread-message.ts';
import type { ThreadRuntime } from '../../thread-runtime/thread-runtime.ts';
import { useMessage, useThreadRuntime } from '../../thread-runtime/use-thread.ts';
import { userText } from '../following/prompt-parts.ts';
import { withWholeThread } from './missing-messages.tsx';

/**
 * Has the current answer written again; null where it follows an older variant. The pressed button disappears, so the
 * focus goes to the composer.
 */
export function useReload(): (() => void) | null {
  const runtime = useThreadRuntime();
  const id = useMessage((message) => message.id);
  const goesOn = useGoesOn(2);
  if (!goesOn) return null;
  const { thread } = runtime;
  const reload = () => {
    const { messages } = thread.state;
    takeFromComposer(runtime, messages[messages.findIndex((message) => message.id === id) - 1]);
    thread.reload(id);
    focusComposer();
  };
  return () => void withWholeThread(thread, reload);
}

/** False where the current message, or the one so many places before it, belongs to an older variant. */
export function useGoesOn(placesBefore: number): boolean {
  const id = useMessage((message) => message.id);
  return useThreadRuntime().thread.goesOn(id, placesBefore);
}

/** A refused question waits in the composer. Whoever asks it again in its own place must not send it twice. */
export function takeFromComposer({ composer }: ThreadRuntime, question: ThreadMessage | undefined): void {
  if (!question?.undelivered) return;
  const { content, attachments = [] } = question;
  composer.leaveTo({ text: userText(content), attachments });
}
