import { useRef } from 'react';
import { createRecentMap } from '../../state/recent-map.ts';
import type { MessageStatus } from '../../thread-runtime/thread-message.ts';

/** When answers were seen to stop, by their ids: the engine doesn't tell it of all of them. */
const stoppedAt = createRecentMap<string, number>();

/** Null for an answer that had stopped before it was drawn. */
export function useStopMoment(messageId: string, status: MessageStatus | undefined): number | null {
  const seenRunning = useRef(false);
  if (status?.type === 'running') seenRunning.current = true;
  const stopped = status?.type === 'incomplete' && status.reason === 'cancelled';
  if (stopped && seenRunning.current && stoppedAt.get(messageId) === undefined) stoppedAt.set(messageId, Date.now());
  return stoppedAt.get(messageId) ?? null;
}
