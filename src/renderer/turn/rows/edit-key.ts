import { deliveredQuestions } from '../../thread-runtime/delivered-questions.ts';
import type { Thread } from '../../thread-runtime/thread.ts';
import type { ThreadMessage } from '../../thread-runtime/thread-message.ts';
import { userText } from '../following/prompt-parts.ts';

/** Tells a question by its place and text: its id may be another one when its chat is opened again. */
export function editKey({ state: { messages } }: Thread, { id, content }: ThreadMessage): string {
  const place = messages.findIndex((message) => message.id === id);
  return `${deliveredQuestions(messages.slice(0, place))} ${userText(content)}`;
}
