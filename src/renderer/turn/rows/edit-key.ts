import type { Thread } from '../../thread-runtime/thread.ts';
import type { ThreadMessage } from '../../thread-runtime/thread-message.ts';
import { userText } from '../following/prompt-parts.ts';
import { deliveredQuestions } from '../lifecycle/delivered-questions.ts';

/** Tells a question by its place and text: it has another id whenever its chat is opened. */
export function editKey({ state: { messages } }: Thread, { id, content }: ThreadMessage): string {
  const place = messages.findIndex((message) => message.id === id);
  return `${deliveredQuestions(messages.slice(0, place))} ${userText(content)}`;
}
