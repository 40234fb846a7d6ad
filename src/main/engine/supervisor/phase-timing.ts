import type { Logger } from '../../log/logger.ts';

/** Runs one phase of an engine's start and logs how long it took: a slow start can be read from the log. */
export type TimePhase = <Value>(name: string, run: () => Promise<Value>) => Promise<Value>;

export function phaseTiming(logger: Logger): TimePhase {
  return async (name, run) => {
    const begun = performance.now();
    try {
      return await run();
    } finally {
      logger.info(`Engine start phase "${name}" took ${Math.round(performance.now() - begun)} ms`);
    }
  };
}
