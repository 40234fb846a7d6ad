import {
  CallStopped,
  PageDialogOpen,
  type PageQuestion,
  PersonTookOver,
  stopOf,
  TabClosed,
  throwIfStopped,
  unlessStopped,
} from './stop-errors.ts';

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
  #isLent = false;
  #usedWhileLentAt = Number.NEGATIVE_INFINITY;
  readonly #questions = new Set<PageQuestion>();

  /** The person has pressed, typed or scrolled there. */
  touched(): void {
    if (this.#isLent) {
      this.#usedWhileLentAt = performance.now();
      return;
    }
    this.#touchedAt = performance.now();
    this.#end(new PersonTookOver());
  }

  /** They have asked the agent for something since. */
  forgetTouch(): void {
    this.#touchedAt = Number.NEGATIVE_INFINITY;
    this.#usedWhileLentAt = Number.NEGATIVE_INFINITY;
  }

  /** While something there waits for the person, they may do what they like: the agent waits, too. */
  lend(on: boolean): void {
    if (this.#isLent && !on) this.forgetTouch();
    this.#isLent = on;
  }

  /** Whoever acts there now would take the field from under their hands, and the rest of their word would go astray. */
  throwIfLentAndUsed(): void {
    if (this.#isLent && performance.now() - this.#usedWhileLentAt < PERSONS_TURN_MS) throw new PersonTookOver();
  }

  /** «Стоп». */
  stopped(): void {
    this.#end(new CallStopped());
  }

  /** The page is gone, and with it what waited there for the person. */
  closed(): void {
    this.#end(new TabClosed());
    this.lend(false);
  }

  /** Until the answer, the page does nothing else. */
  async whileAsking<Answer>(question: PageQuestion, answer: Promise<Answer>): Promise<Answer> {
    this.#questions.add(question);
    this.#end(new PageDialogOpen(question));
    try {
      return await answer;
    } finally {
      this.#questions.delete(question);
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
    const [question] = this.#questions;
    if (question) throw new PageDialogOpen(question);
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

  #end(reason: Error): void {
    for (const { stop, preempt } of this.#running) {
      if (preempt || !(reason instanceof PersonTookOver)) stop.abort(reason);
    }
  }
}
