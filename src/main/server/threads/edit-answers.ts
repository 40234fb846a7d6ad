import type { ThreadEditOutcome } from '../../../shared/thread-list.ts';

export const QUEUED: ThreadEditOutcome = { state: 'queued' };

export interface AskedEdit {
  readonly threadId: string;
  readonly number: number;
  readonly fields: readonly string[];
}

interface Asker extends AskedEdit {
  answer(outcome: ThreadEditOutcome): void;
}

/** Tells those who made an edit what came of it, or that it is on its way when that takes longer than they wait. */
export class EditAnswers {
  readonly #patienceMs: number;
  readonly #askers = new Set<Asker>();

  constructor(patienceMs: number) {
    this.#patienceMs = patienceMs;
  }

  wait(edit: AskedEdit): Promise<ThreadEditOutcome> {
    return new Promise((resolve) => {
      const asker: Asker = {
        ...edit,
        answer: (outcome) => {
          clearTimeout(timer);
          this.#askers.delete(asker);
          resolve(outcome);
        },
      };
      const timer = setTimeout(asker.answer, this.#patienceMs, QUEUED).unref();
      this.#askers.add(asker);
    });
  }

  give(threadId: string, outcome: ThreadEditOutcome, concerns: (edit: AskedEdit) => boolean = () => true): void {
    for (const asker of this.#askers) {
      if (asker.threadId === threadId && concerns(asker)) asker.answer(outcome);
    }
  }
}
