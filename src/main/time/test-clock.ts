import type { Clock } from './clock.ts';

export interface SkippableClock extends Clock {
  /** As if the time had passed at once: rings what would have rung. */
  skip(ms: number): void;
}

/** Begins at 0. Every pause is over at once, and yet takes its time; nothing else does. */
export function leapingClock(): SkippableClock {
  let now = 0;
  const skip = (ms: number) => {
    now += ms;
  };
  return {
    now: () => now,
    skip,
    setTimeout: (run, ms) =>
      setImmediate(() => {
        skip(ms);
        run();
      }),
    clearTimeout: (timer) => clearImmediate(timer as NodeJS.Immediate),
  };
}

export function skippableClock(): SkippableClock {
  let skipped = 0;
  const timers = new Set<{ readonly dueAt: number; readonly ring: () => void; readonly timer: NodeJS.Timeout }>();
  const now = () => Date.now() + skipped;
  return {
    now,
    setTimeout(run, ms) {
      const ring = () => {
        clearTimeout(entry.timer);
        if (timers.delete(entry)) run();
      };
      const entry = { dueAt: now() + ms, ring, timer: setTimeout(() => ring(), ms).unref() };
      timers.add(entry);
      return entry;
    },
    clearTimeout(timer) {
      for (const entry of timers) {
        if (entry !== timer) continue;
        clearTimeout(entry.timer);
        timers.delete(entry);
      }
    },
    skip(ms) {
      skipped += ms;
      for (const { dueAt, ring } of [...timers]) if (dueAt <= now()) ring();
    },
  };
}
