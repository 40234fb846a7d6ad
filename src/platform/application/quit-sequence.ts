import { createListeners, type Dispose, isAllowed, type Preventable } from '../listeners.ts';
import type { Log } from '../log.ts';

const STEP_LIMIT_MS = 5000;

export interface QuitSequence {
  /** The program is on its way out: whoever holds a quit back asks again. */
  readonly asked: boolean;
  quit(): void;
  onQuit(listener: (request: Preventable) => void): Dispose;
  beforeExit(step: () => Promise<void>): void;
}

/** Asks everybody, then takes the steps from the last to the first, then exits. Nothing holds it up after the asking. */
export function createQuitSequence({ log, exit }: { readonly log: Log; readonly exit: () => void }): QuitSequence {
  const requests = createListeners<Preventable>((error) =>
    log('A listener has failed while the program was asked to quit', { error: String(error) }),
  );
  const steps: (() => Promise<void>)[] = [];
  let asked = false;
  let ending = false;

  async function end() {
    for (let step = steps.pop(); step; step = steps.pop()) {
      const done = step().catch((error: unknown) => log('A step at the end has failed', { error: String(error) }));
      await Promise.race([done, new Promise((resolve) => setTimeout(resolve, STEP_LIMIT_MS))]);
    }
    exit();
  }

  return {
    get asked() {
      return asked;
    },
    quit() {
      asked = true;
      // A listener may have asked again meanwhile.
      if (ending || !isAllowed(requests.tell) || ending) return;
      ending = true;
      void end();
    },
    onQuit: requests.add,
    beforeExit: (step) => void steps.push(step),
  };
}
