import type { RelayedEvent } from '../../../shared/engine-event.ts';
import type { EngineRecord } from '../../engine/engine-record.ts';
import type { MessageRecord, MessageStatus } from '../../thread-runtime/thread-message.ts';
import { CUT_OFF, historyToThreadMessages } from './history-to-messages.ts';
import { isPersonMessage, isUnfinished, readHistory } from './session-history.ts';

export interface SplitHistory<Entry> {
  /** Up to the question that is being answered. */
  readonly settled: readonly Entry[];
  readonly unfinished: readonly Entry[];
}

/** Null unless the history ends in the middle of an answer. */
export function splitUnfinishedTurn<Entry>(entries: readonly Entry[]): SplitHistory<Entry> | null {
  const unfinished = latestTurnEntries(entries);
  if (!isUnfinished(readHistory(unfinished))) return null;
  return { settled: entries.slice(0, -unfinished.length), unfinished };
}

/** What followed the person's last message. */
export function latestTurnEntries<Entry>(entries: readonly Entry[]): readonly Entry[] {
  const start = readHistory(entries).findLastIndex(isPersonMessage);
  return start === -1 ? [] : entries.slice(start + 1);
}

const STOPPED: MessageStatus = { type: 'incomplete', reason: 'cancelled' };
/** A stop would be told in its last message. */
const LOST: MessageStatus = {
  type: 'incomplete',
  reason: 'error',
  error: `${CUT_OFF} Нажмите «Сгенерировать заново».`,
};

/** A session's history as a thread shows it while nobody answers: what is missing of the last answer won't come. */
export function restingMessages(entries: readonly unknown[]): readonly MessageRecord[] {
  const messages = historyToThreadMessages(entries);
  const last = messages.at(-1);
  if (last?.role === 'assistant' && splitUnfinishedTurn(entries)) {
    return [...messages.slice(0, -1), { ...last, status: LOST }];
  }
  const isUnanswered = last?.role === 'user' && last.metadata?.custom.note === undefined;
  return isUnanswered ? [...messages, { role: 'assistant', content: [], status: STOPPED }] : messages;
}

/** The answer to the person's last message, as far as there is one. */
export function latestTurn(entries: readonly unknown[]): MessageRecord | null {
  return historyToThreadMessages(latestTurnEntries(entries)).at(-1) ?? null;
}

/** The entries as the engine's events, for folding them into an answer. */
export function turnEvents(entries: readonly unknown[], sessionID: string): readonly RelayedEvent[] {
  const event = (type: string, properties: EngineRecord): RelayedEvent => ({
    type,
    sessionID,
    directory: null,
    properties: { ...properties, sessionID },
  });
  return readHistory(entries).flatMap(({ info, parts }) => [
    event('message.updated', { info }),
    ...parts.map((part) => event('message.part.updated', { part })),
  ]);
}
