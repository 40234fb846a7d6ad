import { useEffect, useReducer } from 'react';
import { VERB_INTERVAL_MS, verbInterval } from '../view/thinking-verb.ts';

/** How long an answer has been thought about, in steps at which the word for it changes. */
export function thinkingElapsed(startedAt: number | null, now: number): number {
  return startedAt === null ? 0 : verbInterval(now - startedAt) * VERB_INTERVAL_MS;
}

/** Draws the component again whenever another word for thinking is due. */
export function useThinkingWake(startedAt: number | null, active: boolean): void {
  const [woken, wake] = useReducer((count: number) => count + 1, 0);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each wake sets the next timer
  useEffect(() => {
    if (!active || startedAt === null) return;
    const passed = Math.max(0, Date.now() - startedAt);
    const timer = setTimeout(wake, VERB_INTERVAL_MS - (passed % VERB_INTERVAL_MS));
    return () => clearTimeout(timer);
  }, [startedAt, active, woken]);
}
