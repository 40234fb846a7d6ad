import type { LocalSession } from '../../../shared/chat-session.ts';
import { type KnownWords, REMOTE_UNTITLED, threadTitle } from '../../sidebar/rows/chat-titles.ts';
import type { ActiveChat } from './active-chat.ts';

/** What the open chat is called. */
export function chatTitle(chat: ActiveChat, sessions: readonly LocalSession[], known: KnownWords): string {
  const { id, readOnly, title } = chat;
  if (readOnly) return title || REMOTE_UNTITLED;
  // One that isn't listed yet still has the title that it was born with.
  return threadTitle(
    sessions.find((session) => session.id === id) ?? { id, title: known.get(id)?.birth ?? null },
    known,
  );
}
