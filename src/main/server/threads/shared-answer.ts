/** One answer for everybody who asks at about the same time. A failed one is asked for again. */
export class SharedAnswer<Value> {
  readonly #ask: () => Promise<Value>;
  readonly #lifeMs: number;
  #last: { readonly askedAt: number; readonly answer: Promise<Value> } | null = null;

  constructor(ask: () => Promise<Value>, lifeMs: number) {
    this.#ask = ask;
    this.#lifeMs = lifeMs;
  }

  get(): Promise<Value> {
    if (this.#last && performance.now() - this.#last.askedAt <= this.#lifeMs) return this.#last.answer;
    const asked = { askedAt: performance.now(), answer: this.#ask() };
    this.#last = asked;
    asked.answer.catch(() => {
      if (this.#last === asked) this.#last = null;
    });
    return asked.answer;
  }

  /** Something has changed: whoever asks from now on must not get an earlier answer. */
  forget(): void {
    this.#last = null;
  }
}
