import type { EngineMessage, SessionRef } from '../../../../shared/engine-session.ts';
import { bridge } from '../../../page-bridge.ts';
import type { MessageRecord } from '../../../thread-runtime/thread-message.ts';
import { type OutgoingSend, outgoingSend } from '../../../turn/following/outgoing-send.ts';
import { earlierMessages, readHistoryEnd } from '../../../turn/messages/history-end.ts';
import { historyToThreadMessages } from '../../../turn/messages/history-to-messages.ts';
import { latestTurnEntries, restingMessages, splitUnfinishedTurn } from '../../../turn/messages/latest-turn.ts';
import { createdAt, engineMessageOrder, idsOf, readHistory } from '../../../turn/messages/session-history.ts';
import type { ActiveChat } from '../active-chat.ts';

type ChatMessages = Pick<ActiveChat, 'initial' | 'earlier' | 'unfinished' | 'forkFromMessageId'>;

/** Whether these messages, a chat's last, are all that one sees when it opens. */
export type FillsView = (messages: readonly MessageRecord[]) => boolean;

/** A chat before its messages are read. */
export type ChatRecord = Omit<ActiveChat, keyof ChatMessages | 'unread'>;

export async function withMessages(record: ChatRecord, fillsView?: FillsView): Promise<ActiveChat> {
  return { ...record, ...((await readMessages(record, fillsView)) ?? { initial: [], unread: true }) };
}

/** The messages of a chat that isn't a draft, all of them unless its last ones are enough; null when they can't be read. */
export async function readMessages(
  { id, directory, readOnly }: ChatRecord,
  fillsView: FillsView = () => false,
): Promise<ChatMessages | null> {
  return readOnly ? readRemote(id) : readLocal({ sessionID: id, directory }, fillsView);
}

async function readRemote(threadId: string): Promise<ChatMessages | null> {
  const history = await bridge()
    .chat.remoteMessages(threadId)
    .catch(() => null);
  if (!history?.ok) return null;
  const last = engineMessageOrder(history.value).at(-1);
  return { initial: historyToThreadMessages(history.value), ...(last && { forkFromMessageId: last.id }) };
}

async function readLocal(session: SessionRef, fillsView: FillsView): Promise<ChatMessages | null> {
  const sent = outgoingSend(session.sessionID);
  // Asked first: an answer that ends in between stands whole in the history.
  const answering = await isAnswering(session).catch(() => null);
  // A message on its way may take the place of any earlier one.
  const isEnough = (entries: readonly EngineMessage[]) => !sent && fillsView(historyToThreadMessages(entries));
  const end = await readHistoryEnd(session, isEnough);
  // A message that reached the engine meanwhile may be missing in what was read.
  if (outgoingSend(session.sessionID) !== sent) return readLocal(session, fillsView);
  if (!end.ok) return null;
  const { entries, earlier } = end.value;
  return {
    ...openedMessages(session, splitHistory(entries, answering), sent),
    ...(earlier && { earlier: earlierMessages(earlier) }),
  };
}

interface ChatHistory {
  /** Up to the question that is being answered. */
  readonly settled: readonly EngineMessage[];
  /** What there is of its answer; null when none is being written. */
  readonly unfinished: readonly EngineMessage[] | null;
}

/** Null when the engine doesn't tell. */
async function isAnswering(session: SessionRef): Promise<boolean | null> {
  const { chat } = bridge();
  const status = await chat.sessionStatus(session);
  if (!status.ok) return null;
  // A summary that the person has asked for is no answer.
  return status.value !== 'idle' && (await chat.compaction(session.sessionID)) !== 'running';
}

export function splitHistory(history: readonly EngineMessage[], answering: boolean | null): ChatHistory {
  const whole = { settled: history, unfinished: null };
  if (answering === false || history.length === 0) return whole;
  if (answering === null) return splitUnfinishedTurn(history) ?? whole;
  // Before the first step and between two, the history looks as if all were done.
  const unfinished = latestTurnEntries(history);
  return { settled: history.slice(0, history.length - unfinished.length), unfinished };
}

/** What a chat shows when it opens, and where its view takes up the work; `send` is its message on the way, if any. */
export function openedMessages(session: SessionRef, history: ChatHistory, send: OutgoingSend | null): ChatMessages {
  const { settled, unfinished } = history;
  if (send) return withMessageOnItsWay([...settled, ...(unfinished ?? [])], send, unfinished !== null);
  if (!unfinished) return { initial: restingMessages(settled) };
  return { initial: historyToThreadMessages(settled), unfinished: { session, entries: unfinished } };
}

function withMessageOnItsWay(
  history: readonly EngineMessage[],
  send: OutgoingSend,
  isAnswering: boolean,
): ChatMessages {
  const { session, message, replaces } = send;
  const before = historyBefore(send, history);
  const overtakes = isAnswering && before.length === history.length;
  return {
    // One that takes an earlier one's place joins them with its answer.
    initial: [...historyToThreadMessages(before), ...(replaces ? [] : [message])],
    unfinished: { session, entries: [], outgoing: send, ...(overtakes && { overtakes }) },
  };
}

/** The engine may have the message already, while nobody here has been told so. */
function historyBefore(
  { message, startedAt }: OutgoingSend,
  history: readonly EngineMessage[],
): readonly EngineMessage[] {
  const since = readHistory(history).findIndex((entry) => {
    const { typedId = message.id } = idsOf(entry);
    // One that is asked anew has its id from before.
    const isNew = entry.kind === 'question' && (createdAt(entry.info) ?? 0) >= startedAt;
    return isNew && typedId === message.id;
  });
  return since === -1 ? history : history.slice(0, since);
}
