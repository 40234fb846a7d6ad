import type { Application } from '../../../platform/application/application.ts';
import { messageOf } from '../../../shared/message-of.ts';
import type { Logger } from '../log/logger.ts';

export interface ShutdownStep {
  readonly name: string;
  run(): Promise<void>;
}

/** Holds the first quit back until every step has been taken, in order; a step that fails stops none after it. */
export function shutDownOnQuit(application: Application, steps: readonly ShutdownStep[], logger: Logger): void {
  let shuttingDown = false;

  const shutDown = async () => {
    for (const { name, run } of steps) {
      try {
        await run();
      } catch (error) {
        logger.warn(`Shutdown step ${name} failed: ${messageOf(error)}`);
      }
    }
    application.quit();
  };

  application.onQuit((request) => {
    // Asked a second time, the program ends at once.
    if (shuttingDown) return;
    shuttingDown = true;
    request.prevent();
    void shutDown();
  });
}
