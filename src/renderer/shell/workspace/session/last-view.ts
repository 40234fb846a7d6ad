import { createRecentMap } from '../../../../shared/recent-map.ts';
import { success } from '../../../../shared/result.ts';
import type { EarlierMessages } from '../../../thread-runtime/thread.ts';
import type { MessageRecord } from '../../../thread-runtime/thread-message.ts';
import { type KnownMessage, withKnownIds } from '../../../turn/messages/known-messages.ts';
import { type ActiveChat, sessionIdOf } from '../active-chat.ts';

/** All messages of each chat, as its last view had them. */
const lastViews = createRecentMap<string, readonly KnownMessage[]>();

interface OpenedMessages {
  readonly initial: readonly MessageRecord[];
  readonly earlier: EarlierMessages | null;
}

/** A chat's messages under the ids of its last view: what was opened in them is open again. */
export function asLastShown(chat: ActiveChat): OpenedMessages {
  const { initial, earlier = null } = chat;
  const shown = lastViews.get(sessionIdOf(chat) ?? '');
  return shown ? withIdsOf(shown, { initial, earlier }) : { initial, earlier };
}

/** The same for a chat's last messages, while nobody has read the others. */
export function endAsLastShown(sessionID: string, messages: readonly MessageRecord[]): readonly MessageRecord[] {
  return withKnownIds(messages, lastViews.get(sessionID) ?? [], true);
}

function withIdsOf(shown: readonly KnownMessage[], { initial, earlier }: OpenedMessages): OpenedMessages {
  const known = withKnownIds(initial, shown, earlier !== null);
  const before = () => shown.slice(0, placeOf(shown, known));
  return {
    initial: known,
    earlier: earlier && {
      count: earlier.count,
      async read() {
        const part = await earlier.read();
        if (!part.ok) return part;
        const next = withIdsOf(before(), { initial: part.value.messages, earlier: part.value.earlier });
        return success({ messages: next.initial, earlier: next.earlier });
      },
    },
  };
}

/** Where the first of these messages stands among those that were shown; at their end when none does. */
function placeOf(shown: readonly KnownMessage[], messages: readonly Pick<MessageRecord, 'id'>[]): number {
  const ids = new Set(messages.map(({ id }) => id));
  const place = shown.findIndex(({ id }) => ids.has(id));
  return place === -1 ? shown.length : place;
}

/** Without what it says: many chats are left in a day. */
const asKnown = ({ id, role, engineId, undelivered }: KnownMessage): KnownMessage => ({
  ...{ id, role },
  ...(engineId !== undefined && { engineId }),
  ...(undelivered && { undelivered }),
});

export function rememberShown(chat: ActiveChat, messages: readonly KnownMessage[]): void {
  const sessionID = sessionIdOf(chat);
  if (sessionID === null) return;
  const before = lastViews.get(sessionID) ?? [];
  const place = placeOf(before, messages);
  // A view that never read the chat's beginning leaves that as the one before had it.
  const unread = place === before.length ? [] : before.slice(0, place);
  lastViews.set(sessionID, [...unread, ...messages.map(asKnown)]);
}
