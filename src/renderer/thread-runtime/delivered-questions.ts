import type { ThreadMessage } from './thread-message.ts';

/** How many of the engine's questions these messages hold: one that never got there has none. */
export function deliveredQuestions(messages: readonly Pick<ThreadMessage, 'role' | 'undelivered'>[]): number {
  return messages.filter(({ role, undelivered }) => role === 'user' && !undelivered).length;
}
