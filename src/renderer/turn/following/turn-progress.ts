import type { RunResult } from '../../thread-runtime/thread.ts';
import type { MessageCustom, MessageFailure, MessagePart, MessageStatus } from '../../thread-runtime/thread-message.ts';
import { distinctToolCallIds } from '../messages/answer-part.ts';
import type { TurnTiming } from '../messages/turn-accumulator.ts';

/** What a turn has brought so far. */
export interface TurnContent {
  readonly content: readonly MessagePart[];
  readonly timing: TurnTiming;
  readonly usedTokens?: number;
}

/** Where a followed turn stands. */
export type TurnProgress = TurnContent &
  (
    | { readonly status: 'running' | 'complete' | 'cancelled' }
    | { readonly status: 'error'; readonly error?: string | MessageFailure }
  );

const CANCELLED: MessageStatus = { type: 'incomplete', reason: 'cancelled' };

/** Ends a run that the person stopped before there was any answer; they began to wait at `since`, if that is known. */
export function cancelled(since: number | null): RunResult {
  return { ...running([], since), status: CANCELLED };
}

export function failed(reason: string): RunResult {
  return result([], failure(reason === '' ? undefined : reason));
}

export function running(content: readonly MessagePart[], startedAt: number | null, usedTokens?: number): RunResult {
  const custom = { ...(startedAt !== null && { sentAt: startedAt }), ...(usedTokens !== undefined && { usedTokens }) };
  return result(content, { type: 'running' }, custom);
}

/** `waitingSince` is when the person began to wait: the engine may have heard of the question only later. */
export function stepResult(step: TurnProgress, waitingSince: number | null): RunResult {
  const { content, timing, usedTokens } = step;
  const begun = timing.startedAt ?? waitingSince;
  const soFar = running(content, begun && Math.min(begun, waitingSince ?? begun), usedTokens);
  if (step.status === 'running') return soFar;
  const custom = { ...soFar.metadata?.custom, finishedAt: timing.finishedAt ?? Date.now() };
  return { ...soFar, status: finalStatus(step), metadata: { custom } };
}

function finalStatus(step: TurnProgress): MessageStatus {
  if (step.status === 'error') return failure(step.error);
  return step.status === 'cancelled' ? CANCELLED : { type: 'complete', reason: 'stop' };
}

function failure(error?: string | MessageFailure): MessageStatus {
  return { type: 'incomplete', reason: 'error', ...(error !== undefined && { error }) };
}

function result(content: readonly MessagePart[], status: MessageStatus, custom: MessageCustom = {}): RunResult {
  const told = Object.keys(custom).length > 0;
  return { content: distinctToolCallIds(content), status, ...(told && { metadata: { custom } }) };
}
