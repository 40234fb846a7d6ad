import type { RelayedEvent } from '../../../shared/engine-event.ts';
import type { EngineMessage, SessionRef } from '../../../shared/engine-session.ts';
import { bridge, refusalOf } from '../../page-bridge.ts';
import type { MessageRecord } from '../../thread-runtime/thread-message.ts';
import {
  latestTurn,
  latestTurnEntries,
  restingMessages,
  splitUnfinishedTurn,
  turnEvents,
} from '../messages/latest-turn.ts';
import type { TurnProgress } from './turn-progress.ts';

/** Where a turn stands after events were lost: it ended meanwhile, or this much of it is recorded. */
export type CaughtUp = { readonly ended: TurnProgress } | { readonly recorded: readonly RelayedEvent[] };

/** It left no answer behind. */
const ENDED_UNRECORDED: TurnProgress = {
  status: 'complete',
  content: [],
  timing: { startedAt: null, finishedAt: null },
};

/** The error of a turn that was cut short: the engine rests, but its last answer neither completed nor failed. */
const NO_REASON = '';

/** The session's last answer, or null when there is none to read. */
export async function readTurn(session: SessionRef): Promise<TurnProgress | null> {
  const history = await bridge().chat.loadMessages(session);
  return history.ok ? lastAnswer(history.value) : null;
}

/** The turn as the history has it, once the engine is done with it. */
export async function settledTurn(session: SessionRef): Promise<TurnProgress | null> {
  const { chat } = bridge();
  const status = await chat.sessionStatus(session);
  if (!status.ok || status.value !== 'idle') return null;
  const history = await chat.loadMessages(session);
  return history.ok ? endedTurn(history.value) : null;
}

export async function caughtUpTurn(session: SessionRef): Promise<CaughtUp | null> {
  const { chat } = bridge();
  const status = await chat.sessionStatus(session);
  if (!status.ok) return null;
  const history = await chat.loadMessages(session);
  if (!history.ok) return null;
  if (status.value === 'idle') return { ended: endedTurn(history.value) };
  return { recorded: turnEvents(latestTurnEntries(history.value), session.sessionID) };
}

/** The last answer as the engine has kept it after a stop; null while it goes on, or when there is nothing of it. */
export async function stoppedTurn(session: SessionRef): Promise<TurnProgress | null> {
  const { chat } = bridge();
  const status = await chat.sessionStatus(session).catch(refusalOf);
  if (!status.ok || status.value !== 'idle') return null;
  const history = await chat.loadMessages(session).catch(refusalOf);
  const answer = history.ok ? restingMessages(history.value).at(-1) : undefined;
  return answer?.role === 'assistant' && answer.content.length > 0 ? historyStep(answer) : null;
}

function endedTurn(history: readonly EngineMessage[]): TurnProgress {
  const ended = lastAnswer(history) ?? ENDED_UNRECORDED;
  const cutShort = ended.status === 'complete' && splitUnfinishedTurn(history) !== null;
  return cutShort ? { ...ended, status: 'error', error: NO_REASON } : ended;
}

function lastAnswer(history: readonly EngineMessage[]): TurnProgress | null {
  const answer = latestTurn(history);
  return answer && historyStep(answer);
}

function historyStep({ content, status, metadata }: MessageRecord): TurnProgress {
  const { sentAt = null, finishedAt = null, usedTokens } = metadata?.custom ?? {};
  const timing = { startedAt: sentAt, finishedAt };
  const turn = { content, timing, ...(usedTokens !== undefined && { usedTokens }) };
  if (status?.type !== 'incomplete') return { status: 'complete', ...turn };
  if (status.reason === 'cancelled') return { status: 'cancelled', ...turn };
  return { status: 'error', ...(status.error !== undefined && { error: status.error }), ...turn };
}
