import type { SessionRef } from '../../../../shared/chat-session.ts';
import { bridge } from '../../../bridge.ts';
import { outgoingSend } from '../../../turn/following/outgoing-sends.ts';
import { historyToThreadMessages } from '../../../turn/messages/history-to-messages.ts';
import type { ActiveChat } from '../active-chat.ts';
import { lastMessageId } from './last-message-id.ts';
import { type ChatMessages, openedMessages } from './opened-messages.ts';
import { readChatHistory } from './read-chat-history.ts';

/** A chat before its messages are read. */
export type ChatRecord = Omit<ActiveChat, keyof ChatMessages | 'unread'>;

/** The messages of a chat that isn't a draft; null when they can't be read. */
export async function readMessages({ id, directory, readOnly }: ChatRecord): Promise<ChatMessages | null> {
  return readOnly ? readRemote(id) : readLocal({ sessionID: id, directory });
}

async function readLocal(session: SessionRef): Promise<ChatMessages | null> {
  const sent = outgoingSend(session.sessionID);
  const history = await readChatHistory(session);
  // A message that reached the engine meanwhile may be missing in what was read.
  if (outgoingSend(session.sessionID) !== sent) return readLocal(session);
  return history && openedMessages(session, history, sent);
}

async function readRemote(threadId: string): Promise<ChatMessages | null> {
  const history = await bridge()
    .chat.remoteMessages(threadId)
    .catch(() => null);
  if (!history?.ok) return null;
  const last = lastMessageId(history.value);
  return { initial: historyToThreadMessages(history.value), ...(last !== null && { forkFromMessageId: last }) };
}
