import { PageDialogOpen, PersonTookOver, stopOf, TabClosed, throwIfStopped, unlessStopped } from './stop-errors.ts';

/** For so long the tab is theirs after each touch. */
const PERSONS_TURN_MS = 5000;

interface Call {
  readonly stop: AbortController;
  readonly preempt: boolean;
}

/** What the agent does in one tab at the moment. The person shares the tab, and comes first. */
export class TabCalls {
  readonly #running = new Set<Call>();
  #touchedAt = Number.NEGATIVE_INFINITY;
  #questions = 0;

  /** The person has pressed, typed or scrolled there. */
  touched(): void {
    this.#touchedAt = performance.now();
    this.#end(new PersonTookOver());
  }

  /** They have asked the agent for something since. */
  forgetTouch(): void {
    this.#touchedAt = Number.NEGATIVE_INFINITY;
  }

  /** The page is gone. */
  closed(): void {
    this.#end(new TabClosed());
  }

  /** Until the answer, the page does nothing else. */
  async whileAsking<Answer>(answer: Promise<Answer>): Promise<Answer> {
    this.#questions += 1;
    this.#end(new PageDialogOpen());
    try {
      return await answer;
    } finally {
      this.#questions -= 1;
    }
  }

  /** `preempt` false: a touch of the person doesn't end it. */
  async run<Result>(
    work: (signal: AbortSignal) => Promise<Result>,
    signal: AbortSignal | undefined,
    preempt = true,
  ): Promise<Result> {
    throwIfStopped(signal);
    if (preempt && performance.now() - this.#touchedAt < PERSONS_TURN_MS) throw new PersonTookOver();
    if (this.#questions > 0) throw new PageDialogOpen();
    const call = { stop: new AbortController(), preempt };
    const pass = () => signal && call.stop.abort(stopOf(signal));
    signal?.addEventListener('abort', pass);
    this.#running.add(call);
    try {
      return await unlessStopped(work(call.stop.signal), call.stop.signal);
    } finally {
      this.#running.delete(call);
      signal?.removeEventListener('abort', pass);
    }
  }

  #end(reason: PersonTookOver | TabClosed | PageDialogOpen): void {
    for (const { stop, preempt } of this.#running) {
      if (preempt || !(reason instanceof PersonTookOver)) stop.abort(reason);
    }
  }
}
