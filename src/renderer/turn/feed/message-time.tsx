import { useSyncExternalStore } from 'react';
import { readClock, subscribeToClock } from '../../state/clock.ts';
import { useMessage } from '../../thread-runtime/use-thread.ts';
import { relativeTime } from '../../wording/relative-time.ts';
import { messageSentAt } from '../messages/message-stamps.ts';

export function MessageTime() {
  const sentAt = useMessage(({ metadata, createdAt }) => messageSentAt(metadata?.custom, createdAt));
  const told = useSyncExternalStore(subscribeToClock, () => relativeTime(sentAt, readClock()));
  return <time className="px-2 text-caption text-muted-foreground select-none">{told}</time>;
}
