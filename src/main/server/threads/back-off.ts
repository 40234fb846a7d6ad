export interface BackOffTiming {
  readonly drainBaseMs: number;
  readonly drainMaxMs: number;
}

/** Tries again later, and each time after a longer wait, until something has succeeded. */
export class BackOff {
  readonly #timing: BackOffTiming;
  readonly #retry: () => void;
  #timer: NodeJS.Timeout | undefined;
  #waits = 0;
  #isOver = false;

  constructor(timing: BackOffTiming, retry: () => void) {
    this.#timing = timing;
    this.#retry = retry;
  }

  schedule(): void {
    if (this.#timer || this.#isOver) return;
    const { drainBaseMs, drainMaxMs } = this.#timing;
    const retry = () => {
      this.#timer = undefined;
      this.#retry();
    };
    this.#timer = setTimeout(retry, Math.min(drainBaseMs * 2 ** this.#waits, drainMaxMs)).unref();
    this.#waits += 1;
  }

  /** Does at once what waits for its time. */
  hurry(): void {
    if (!this.#timer) return;
    clearTimeout(this.#timer);
    this.#timer = undefined;
    this.#retry();
  }

  succeeded(): void {
    this.#waits = 0;
  }

  dispose(): void {
    this.#isOver = true;
    clearTimeout(this.#timer);
  }
}
