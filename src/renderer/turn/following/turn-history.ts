import type { EngineMessage, SessionRef } from '../../../shared/chat-session.ts';
import type { RelayedEvent } from '../../../shared/engine-event.ts';
import { bridge } from '../../bridge.ts';
import { recordOf, stampOf } from '../messages/engine-record.ts';
import { TurnAccumulator } from '../messages/turn-accumulator.ts';
import { abortedByEngine, turnFailure } from '../messages/turn-failure.ts';
import type { TurnProgress } from './turn-progress.ts';

/** Where a turn stands after the event stream was away: it ended meanwhile, or this much of it is recorded. */
export type CaughtUp = { readonly ended: TurnProgress } | { readonly recorded: readonly RelayedEvent[] };

const ENDED_UNRECORDED: TurnProgress = {
  status: 'complete',
  content: [],
  timing: { startedAt: null, finishedAt: null },
};

/** The error of a turn that was cut short. */
const NO_REASON = '';

/** The turn as the history has it, once the engine is done with it. */
export async function settledTurn(session: SessionRef): Promise<TurnProgress | null> {
  const { chat } = bridge();
  const status = await chat.sessionStatus(session);
  if (!status.ok || status.value !== 'idle') return null;
  const history = await chat.loadMessages(session);
  return (history.ok && historyStep(latestTurnEntries(history.value), session)) || ENDED_UNRECORDED;
}

export async function caughtUpTurn(session: SessionRef): Promise<CaughtUp | null> {
  const { chat } = bridge();
  const status = await chat.sessionStatus(session);
  if (!status.ok) return null;
  const history = await chat.loadMessages(session);
  if (!history.ok) return null;
  const entries = latestTurnEntries(history.value);
  if (status.value !== 'idle') return { recorded: turnEvents(entries, session) };
  const step = historyStep(entries, session) ?? ENDED_UNRECORDED;
  const cutShort = step.status === 'complete' && endless(entries);
  return { ended: cutShort ? { ...step, status: 'error', error: NO_REASON } : step };
}

function latestTurnEntries(entries: readonly EngineMessage[]): readonly EngineMessage[] {
  return entries.slice(entries.findLastIndex(({ info }) => info.role === 'user') + 1);
}

/** The entries as events, for replaying into an accumulator. */
function turnEvents(entries: readonly EngineMessage[], { sessionID }: SessionRef): RelayedEvent[] {
  const event = (type: string, properties: RelayedEvent['properties']): RelayedEvent => ({
    type,
    sessionID,
    directory: null,
    properties: { ...properties, sessionID },
  });
  return entries.flatMap(({ info, parts }) => [
    event('message.updated', { info }),
    ...parts.map((part) => event('message.part.updated', { part })),
  ]);
}

function historyStep(entries: readonly EngineMessage[], session: SessionRef): TurnProgress | null {
  const last = entries.at(-1);
  if (!last) return null;
  const turn = new TurnAccumulator();
  for (const event of turnEvents(entries, session)) turn.ingest(event);
  const soFar = { content: turn.content(), timing: turn.timing() };
  if (abortedByEngine(last.info)) return { status: 'cancelled', ...soFar };
  if (recordOf(last.info.error)) return { status: 'error', error: turnFailure(last.info), ...soFar };
  return { status: 'complete', ...soFar };
}

/** The last answer neither completed nor failed: the engine was cut off in the middle of it. */
function endless(entries: readonly EngineMessage[]): boolean {
  const info = entries.at(-1)?.info;
  return info?.role === 'assistant' && !recordOf(info.error) && stampOf(recordOf(info.time)?.completed) === null;
}
