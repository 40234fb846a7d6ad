import type { EngineMessage, SessionRef } from '../../../../shared/chat-session.ts';
import type { OutgoingSend } from '../../../turn/following/outgoing-send.ts';
import { historyToThreadMessages } from '../../../turn/messages/history-to-messages.ts';
import { createdAt, readHistory } from '../../../turn/messages/read-history.ts';
import type { ActiveChat } from '../active-chat.ts';
import type { ChatHistory } from './read-chat-history.ts';

export type ChatMessages = Pick<ActiveChat, 'initial' | 'unfinished' | 'prefill' | 'forkFromMessageId'>;

/** What a chat shows when it opens, and where its view takes up the work; `send` is its message on the way, if any. */
export function openedMessages(session: SessionRef, history: ChatHistory, send: OutgoingSend | null): ChatMessages {
  const { settled, unfinished } = history;
  if (send) return withMessageOnItsWay([...settled, ...(unfinished ?? [])], send);
  const initial = historyToThreadMessages(settled);
  return unfinished ? { initial, unfinished: { session, entries: unfinished } } : { initial };
}

function withMessageOnItsWay(history: readonly EngineMessage[], send: OutgoingSend): ChatMessages {
  const { session, message, text, outcome, startedAt } = send;
  const refused = outcome !== null && outcome !== 'cancelled' && !outcome.ok;
  return {
    initial: [...historyToThreadMessages(historyBefore(startedAt, history)), message],
    unfinished: { session, entries: [], outgoing: send },
    ...(refused && { prefill: text }),
  };
}

/** The engine may have the message already, while nobody here has been told so. */
function historyBefore(moment: number, history: readonly EngineMessage[]): readonly EngineMessage[] {
  const since = readHistory(history).findIndex(
    ({ kind, info }) => kind === 'question' && (createdAt(info) ?? 0) >= moment,
  );
  return since === -1 ? history : history.slice(0, since);
}
