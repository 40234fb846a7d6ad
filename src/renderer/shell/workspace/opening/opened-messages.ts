import type { EngineMessage, SessionRef } from '../../../../shared/chat-session.ts';
import type { MessageRecord } from '../../../thread-runtime/thread-message.ts';
import type { OutgoingSend } from '../../../turn/following/outgoing-send.ts';
import { historyToThreadMessages } from '../../../turn/messages/history-to-messages.ts';
import { splitUnfinishedTurn } from '../../../turn/messages/latest-turn.ts';
import { createdAt, readHistory } from '../../../turn/messages/read-history.ts';
import type { ActiveChat } from '../active-chat.ts';
import type { ChatHistory } from './read-chat-history.ts';

export type ChatMessages = Pick<ActiveChat, 'initial' | 'unfinished' | 'prefill' | 'forkFromMessageId'>;

/** What a chat shows when it opens, and where its view takes up the work; `send` is its message on the way, if any. */
export function openedMessages(session: SessionRef, history: ChatHistory, send: OutgoingSend | null): ChatMessages {
  const { settled, unfinished } = history;
  if (send) return withMessageOnItsWay([...settled, ...(unfinished ?? [])], send);
  const initial = historyToThreadMessages(settled);
  if (unfinished) return { initial, unfinished: { session, entries: unfinished } };
  return { initial: splitUnfinishedTurn(settled) ? withLastStopped(initial) : initial };
}

/** An answer that nobody goes on with ended where the engine did, without a word. */
function withLastStopped(messages: readonly MessageRecord[]): readonly MessageRecord[] {
  const last = messages.at(-1);
  if (last?.role !== 'assistant') return messages;
  return [...messages.slice(0, -1), { ...last, status: { type: 'incomplete', reason: 'cancelled' } }];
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
