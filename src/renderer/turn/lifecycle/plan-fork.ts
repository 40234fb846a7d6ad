import type { EngineMessageRef } from '../messages/engine-message-order.ts';
import type { ForkTarget } from '../rows/fork-action.tsx';
import { deliveredQuestions } from './delivered-questions.ts';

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
  const next = questions[before];
  if (next) return { messageID: next.id };
  const isAfterAll = clicked.role === 'assistant' || clicked.undelivered === true;
  return isAfterAll && before === questions.length ? {} : null;
}
