import type { MessageRecord } from '../../../thread-runtime/thread-message.ts';
import type { ForkTarget } from '../../../turn/feed/message-actions.tsx';
import { questionInPlace, recognise } from '../../../turn/messages/known-messages.ts';

export interface ForkPlan {
  /** The copy ends before this one of the engine's; without it the whole chat is copied. */
  readonly messageID?: string;
}

const WHOLE: ForkPlan = {};

/** Up to a question, or up to the end of an answer. Null when the engine doesn't have the message yet. */
export function planFork({ index, messages }: ForkTarget, history: readonly MessageRecord[]): ForkPlan | null {
  const clicked = messages[index];
  if (clicked?.role === 'user') {
    const question = questionInPlace(history, messages.slice(0, index + 1));
    return question ? upTo(question) : clicked.undelivered ? WHOLE : null;
  }
  const asked = messages.slice(0, index).findLast(({ role }) => role === 'user');
  if (!clicked || !asked) return null;
  const questions = recognise(history, messages.slice(0, index));
  const answered = questions.findLastIndex(({ known }) => known !== null);
  if (!asked.undelivered && questions[answered]?.known !== asked) return null;
  // The engine may hold an earlier question that the thread doesn't show: one that an edit failed to take back.
  const isLast = !messages.slice(index).some(({ role, undelivered }) => role === 'user' && !undelivered);
  if (isLast) return WHOLE;
  const next = questions[answered + 1]?.message;
  return next ? upTo(next) : null;
}

const upTo = ({ engineId }: MessageRecord): ForkPlan => (engineId === undefined ? WHOLE : { messageID: engineId });
