import { deliveredQuestions } from '../../../thread-runtime/thread-message.ts';
import type { ForkTarget } from '../../../turn/feed/message-actions.tsx';
import type { EngineMessageRef } from '../../../turn/messages/session-history.ts';

export interface ForkPlan {
  /** The copy ends before this one; without it the whole chat is copied. */
  readonly messageID?: string;
}

/** Up to a question, or up to the end of an answer. Null when the engine doesn't have the message yet. */
export function planFork({ index, messages }: ForkTarget, engine: readonly EngineMessageRef[]): ForkPlan | null {
  const clicked = messages[index];
  if (!clicked) return null;
  const questions = engine.filter(({ role }) => role === 'user');
  const before = deliveredQuestions(messages.slice(0, index));
  if (before > questions.length) return null;
  const next = questions[before];
  // The engine may hold an earlier question that the thread doesn't show: one that an edit failed to take back.
  const isLastAnswer = clicked.role === 'assistant' && deliveredQuestions(messages.slice(index)) === 0;
  if (next && !isLastAnswer) return { messageID: next.id };
  return isLastAnswer || clicked.undelivered ? {} : null;
}
