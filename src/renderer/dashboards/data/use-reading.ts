import { useCallback, useLayoutEffect, useState } from 'react';
import { flushSync } from 'react-dom';
import { type Result, refusal } from '../../../shared/result.ts';

const ASK_AGAIN_MS = 15_000;
export const UNREACHABLE = 'unreachable';

interface Reading<Value> {
  /** Null until it comes. */
  readonly answer: Result<Value> | null;
  readonly readAgain: () => void;
}

/** What a function answers; it is called for each new function, and again and again while the server can't be reached. */
export function useReading<Value>(read: (() => Promise<Result<Value>>) | null): Reading<Value> {
  const [latest, setLatest] = useState<{ readonly of: typeof read; readonly answer: Result<Value> | null }>();
  const [attempt, setAttempt] = useState(0);
  // Before the page is painted: rows that it holds already are there at once.
  // biome-ignore lint/correctness/useExhaustiveDependencies: each attempt asks anew
  useLayoutEffect(() => {
    if (!read) return;
    let isCurrent = true;
    let timer: ReturnType<typeof setTimeout> | undefined;
    const ask = async () => {
      const answer = await read().catch(() => refusal(UNREACHABLE));
      if (!isCurrent) return;
      if (!answer.ok && answer.reason === UNREACHABLE) timer = setTimeout(ask, ASK_AGAIN_MS);
      flushSync(() => setLatest({ of: read, answer }));
    };
    void ask();
    return () => {
      isCurrent = false;
      clearTimeout(timer);
    };
  }, [read, attempt]);

  const readAgain = useCallback(() => {
    setLatest(undefined);
    setAttempt((count) => count + 1);
  }, []);
  return { answer: latest?.of === read ? latest.answer : null, readAgain };
}
