import type { RunResult } from '../../thread-runtime/thread.ts';
import type { MessageFailure, MessagePart, MessageStatus } from '../../thread-runtime/thread-message.ts';
import type { TurnTiming } from '../messages/turn-accumulator.ts';

/** Where a followed turn stands. */
export type TurnProgress = {
  readonly content: readonly MessagePart[];
  readonly timing: TurnTiming;
} & (
  | { readonly status: 'running' | 'complete' | 'cancelled' }
  | { readonly status: 'error'; readonly error: string | MessageFailure }
);

export const CANCELLED: MessageStatus = { type: 'incomplete', reason: 'cancelled' };

export function result(content: readonly MessagePart[], status: MessageStatus): RunResult {
  return { content, status };
}

export function failed(reason: string): RunResult {
  return result([], { type: 'incomplete', reason: 'error', error: reason });
}

export function running(content: readonly MessagePart[], { startedAt }: TurnTiming): RunResult {
  return {
    content,
    status: { type: 'running' },
    metadata: { custom: startedAt === null ? {} : { sentAt: startedAt } },
  };
}

function finished(content: readonly MessagePart[], status: MessageStatus, timing: TurnTiming): RunResult {
  const { metadata } = running(content, timing);
  return {
    content,
    status,
    metadata: { custom: { ...metadata?.custom, finishedAt: timing.finishedAt ?? Date.now() } },
  };
}

export function stepResult(step: TurnProgress): RunResult {
  switch (step.status) {
    case 'running':
      return running(step.content, step.timing);
    case 'complete':
      return finished(step.content, { type: 'complete', reason: 'stop' }, step.timing);
    case 'cancelled':
      return finished(step.content, CANCELLED, step.timing);
    case 'error':
      return finished(step.content, { type: 'incomplete', reason: 'error', error: step.error }, step.timing);
  }
}
