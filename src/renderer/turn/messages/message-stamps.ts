import { stampOf } from '../../engine/engine-record.ts';
import type { MessageCustom } from '../../thread-runtime/thread-message.ts';

/** Smaller stamps are in seconds. */
const FIRST_MILLISECONDS = 1e12;

/** When a question was asked, or an answer began. */
export function messageSentAt(custom: MessageCustom | undefined, createdAt: number): number {
  return millisecondsOf(custom?.sentAt) ?? createdAt;
}

export function messageFinishedAt(custom: MessageCustom | undefined): number | null {
  return millisecondsOf(custom?.finishedAt);
}

function millisecondsOf(value: unknown): number | null {
  const stamp = stampOf(value);
  return stamp !== null && stamp < FIRST_MILLISECONDS ? Math.round(stamp * 1000) : stamp;
}
