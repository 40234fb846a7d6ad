/*
 * Runs a generator to its end and returns its result: `inSteps` lets the event loop turn after
 * each yield, `atOnce` holds it throughout.
 */
import { setImmediate as othersAreAnswered } from 'node:timers/promises';

/** Does work that pauses, and has others answered meanwhile. */
export async function inSteps<Result>(work: Generator<undefined, Result>): Promise<Result> {
  for (;;) {
    const step = work.next();
    if (step.done) return step.value;
    await othersAreAnswered();
  }
}

export function atOnce<Result>(work: Generator<undefined, Result>): Result {
  for (;;) {
    const step = work.next();
    if (step.done) return step.value;
  }
}
