import type { ThreadMessage } from '../../thread-runtime/thread-message.ts';
import type { ThreadRuntime } from '../../thread-runtime/thread-runtime.ts';
import { userText } from '../following/prompt-parts.ts';

/** A refused question waits in the composer. Whoever asks it again in its own place must not send it twice. */
export function takeFromComposer({ composer }: ThreadRuntime, question: ThreadMessage | undefined): void {
  if (question?.undelivered && composer.state.text === userText(question.content)) composer.setText('');
}
