import type { Dispose } from '../listeners.ts';

const INTERVAL_MS = 10_000;

/** For what a system tells only when asked: asks now and every few seconds, and reports each new answer. */
export function poll<Answer>(ask: () => Promise<Answer>, listener: (answer: Answer) => void): Dispose {
  let known: Answer | undefined;
  let ended = false;
  const look = async () => {
    const answer = await ask();
    if (ended || answer === known) return;
    known = answer;
    listener(answer);
  };
  void look();
  const timer = setInterval(() => void look(), INTERVAL_MS).unref();
  return () => {
    ended = true;
    clearInterval(timer);
  };
}
