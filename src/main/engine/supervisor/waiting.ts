import { setTimeout } from 'node:timers/promises';

/** Waits, but no longer than until the signal is aborted. */
export function pause(durationMs: number, signal: AbortSignal): Promise<void> {
  return setTimeout(durationMs, undefined, { signal, ref: false }).catch(() => {});
}

/** Stops waiting for the work, which goes on by itself, as soon as the signal is aborted; fails with its reason then. */
export function unlessAborted<Value>(signal: AbortSignal, work: Promise<Value>): Promise<Value> {
  return new Promise((resolve, reject) => {
    const giveUp = () => reject(signal.reason);
    signal.addEventListener('abort', giveUp);
    if (signal.aborted) giveUp();
    work.then(resolve, reject).finally(() => signal.removeEventListener('abort', giveUp));
  });
}
