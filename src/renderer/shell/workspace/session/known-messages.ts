import { createRecentMap } from '../../../state/recent-map.ts';
import type { MessageRecord, ThreadMessage } from '../../../thread-runtime/thread-message.ts';
import { withKnownIds } from '../../../turn/lifecycle/known-ids.ts';

const shownMessages = createRecentMap<string, readonly Pick<ThreadMessage, 'id' | 'role'>[]>();

/** The messages that a chat opens with, under the ids of its last view: what was opened in them is open again. */
export function asLastShown(sessionID: string | null, messages: readonly MessageRecord[]): readonly MessageRecord[] {
  const shown = sessionID !== null && shownMessages.get(sessionID);
  return shown ? withKnownIds(messages, shown) : messages;
}

export function rememberShown(sessionID: string | null, messages: readonly ThreadMessage[]): void {
  if (sessionID === null) return;
  shownMessages.set(
    sessionID,
    messages.map(({ id, role }) => ({ id, role })),
  );
}
