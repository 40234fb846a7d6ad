import { createRecentMap } from '../../../../shared/recent-map.ts';
import { success } from '../../../../shared/result.ts';
import type { EarlierMessages } from '../../../thread-runtime/thread.ts';
import type { MessageRecord, ThreadMessage } from '../../../thread-runtime/thread-message.ts';
import { withKnownIds } from '../../../turn/lifecycle/reload-thread.ts';
import { type ActiveChat, sessionIdOf } from '../active-chat.ts';

interface ShownMessage extends Pick<ThreadMessage, 'id' | 'role'> {
  readonly finishedAt: number | undefined;
}

/** All messages of each chat, as its last view had them. */
const lastViews = createRecentMap<string, readonly ShownMessage[]>();

/** How many messages the chat's last view had before the first of these, which are the chat's last; null when it isn't known. */
export function messagesBefore(sessionID: string, messages: readonly MessageRecord[]): number | null {
  const shown = lastViews.get(sessionID) ?? [];
  for (const [index, message] of [...messages.entries()].reverse()) {
    const place = shown.findLastIndex((known) => isSameAnswer(known, message));
    if (place !== -1) return place < index ? null : place - index;
  }
  return null;
}

/** One that was written while the chat was open had another id than in its history. */
function isSameAnswer(known: ShownMessage, { id, role, metadata }: MessageRecord): boolean {
  if (role !== 'assistant' || known.role !== role) return false;
  const finishedAt = metadata?.custom.finishedAt;
  return known.id === id || (finishedAt !== undefined && known.finishedAt === finishedAt);
}

/** The messages of a chat under the ids of its last view: what was opened in them is open again. */
export interface KnownMessages {
  readonly initial: readonly MessageRecord[];
  readonly earlier: EarlierMessages | null;
  /** How many messages come before those that are there; null when it isn't known. */
  before(): number | null;
}

export function asLastShown(chat: ActiveChat): KnownMessages {
  const { initial, earlier = null } = chat;
  const sessionID = sessionIdOf(chat);
  const shown = (sessionID !== null && lastViews.get(sessionID)) || [];
  let before = earlier && sessionID !== null ? messagesBefore(sessionID, initial) : 0;
  const known = (messages: readonly MessageRecord[]) =>
    before === null ? messages : withKnownIds(messages, shown.slice(before));
  const knownEarlier = ({ count, read }: EarlierMessages): EarlierMessages => ({
    count,
    async read() {
      const part = await read();
      if (!part.ok) return part;
      const { messages, earlier: next } = part.value;
      if (next === null) before = 0;
      else if (before !== null) before = before < messages.length ? null : before - messages.length;
      return success({ messages: known(messages), earlier: next && knownEarlier(next) });
    },
  });
  return { initial: known(initial), earlier: earlier && knownEarlier(earlier), before: () => before };
}

export function rememberShown(chat: ActiveChat, messages: readonly ThreadMessage[], before: number | null): void {
  const sessionID = sessionIdOf(chat);
  if (sessionID === null) return;
  const earlier = before ? (lastViews.get(sessionID) ?? []).slice(0, before) : [];
  const shown = messages.map(({ id, role, metadata }) => ({ id, role, finishedAt: metadata?.custom.finishedAt }));
  lastViews.set(sessionID, before === null ? [] : [...earlier, ...shown]);
}
