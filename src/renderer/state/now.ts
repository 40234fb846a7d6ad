import { useSyncExternalStore } from 'react';

const TICK_MS = 30_000;

const listeners = new Set<() => void>();
let now = Date.now();
let timer: ReturnType<typeof setInterval> | undefined;

/** The moment that the page tells times from: all of them move on together. */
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

export function useNow(): number {
  return useSyncExternalStore(subscribeToClock, readClock);
}

function tick(): void {
  if (document.hidden) return;
  now = Date.now();
  for (const listener of [...listeners]) listener();
}
