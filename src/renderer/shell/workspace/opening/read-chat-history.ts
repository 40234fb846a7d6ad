import type { EngineMessage, SessionRef } from '../../../../shared/chat-session.ts';
import { bridge } from '../../../bridge.ts';
import { latestTurnEntries, splitUnfinishedTurn } from '../../../turn/messages/latest-turn.ts';

export interface ChatHistory {
  /** Up to the question that is being answered. */
  readonly settled: readonly EngineMessage[];
  /** What there is of its answer; null when none is being written. */
  readonly unfinished: readonly EngineMessage[] | null;
}

/** What the engine has of a chat, or null when it can't be read. */
export async function readChatHistory(session: SessionRef): Promise<ChatHistory | null> {
  // Asked first: an answer that ends in between stands whole in the history.
  const answering = await isAnswering(session).catch(() => null);
  const history = await bridge()
    .chat.loadMessages(session)
    .catch(() => null);
  return history?.ok ? splitHistory(history.value, answering) : null;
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
