import { engineMessageOrder } from '../../../turn/messages/engine-message-order.ts';

/** Where a chat from another device goes on when it is continued here; null when no message can be named. */
export function lastMessageId(history: readonly unknown[]): string | null {
  return engineMessageOrder(history).at(-1)?.id ?? null;
}
