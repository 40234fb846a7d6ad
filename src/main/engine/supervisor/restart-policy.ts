export interface RestartLimits {
  /** As many attempts are allowed within any `windowMs`. */
  readonly maxAttempts: number;
  readonly windowMs: number;
  /** Before the first attempt; each further one waits twice as long, up to `maxDelayMs`. */
  readonly baseDelayMs: number;
  readonly maxDelayMs: number;
}

const DEFAULT_RESTART_LIMITS: RestartLimits = {
  maxAttempts: 4,
  windowMs: 60_000,
  baseDelayMs: 500,
  maxDelayMs: 8000,
};

export type NextAttempt =
  { readonly allowed: false } | { readonly allowed: true; readonly attempt: number; readonly delayMs: number };

/** Keeps an engine that always fails from being started for ever. */
export class RestartPolicy {
  readonly #limits: RestartLimits;
  readonly #now: () => number;
  #attempts: readonly number[] = [];

  constructor(limits: RestartLimits = DEFAULT_RESTART_LIMITS, now: () => number = Date.now) {
    this.#limits = limits;
    this.#now = now;
  }

  nextAttempt(): NextAttempt {
    const { maxAttempts, windowMs, baseDelayMs, maxDelayMs } = this.#limits;
    const now = this.#now();
    this.#attempts = this.#attempts.filter((time) => now - time < windowMs);
    if (this.#attempts.length >= maxAttempts) return { allowed: false };
    this.#attempts = [...this.#attempts, now];
    const attempt = this.#attempts.length;
    return { allowed: true, attempt, delayMs: Math.min(baseDelayMs * 2 ** (attempt - 1), maxDelayMs) };
  }

  reset(): void {
    this.#attempts = [];
  }
}
