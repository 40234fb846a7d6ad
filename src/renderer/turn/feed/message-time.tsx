import { useSyncExternalStore } from 'react';
import { useMessage } from '../../thread-runtime/use-thread.ts';
import { messageSentAt } from '../messages/message-stamps.ts';
import { relativeTime } from './relative-time.ts';

export function MessageTime() {
  const sentAt = useMessage(({ metadata, createdAt }) => messageSentAt(metadata?.custom, createdAt));
  const told = useSyncExternalStore(subscribeToClock, () => relativeTime(sentAt, readClock()));
  return <time className="px-2 text-caption text-muted-foreground select-none">{told}</time>;
}

const TICK_MS = 30_000;

const listeners = new Set<() => void>();
let now = Date.now();
let timer: ReturnType<typeof setInterval> | undefined;

/** The moment that all message times are told from. */
export function readClock(): number {
  return now;
}

/** Tells of each new moment, but not while nobody can see the page. */
export function subscribeToClock(listener: () => void): () => void {
  listeners.add(listener);
  now = Date.now();
  if (timer === undefined) {
    timer = setInterval(tick, TICK_MS);
    document.addEventListener('visibilitychange', tick);
  }
  return () => {
    listeners.delete(listener);
    if (listeners.size > 0) return;
    clearInterval(timer);
    timer = undefined;
    document.removeEventListener('visibilitychange', tick);
  };
}

function tick(): void {
  if (document.hidden) return;
  now = Date.now();
  for (const listener of [...listeners]) listener();
}
