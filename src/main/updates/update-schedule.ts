const MINUTE_MS = 60_000;
const CHECK_INTERVAL_MS = 240 * MINUTE_MS;
const FIRST_RETRY_MS = 5 * MINUTE_MS;
const RETRY_MS = 30 * MINUTE_MS;
const FOCUS_INTERVAL_MS = 15 * MINUTE_MS;

export type CheckOutcome = 'ok' | 'unavailable';

export interface UpdateSchedule {
  start(): void;
  stop(): void;
  /** Checks now, unless the last check is recent. */
  checkOnFocus(): void;
  /** Ends a running check, whose answer no longer counts, and checks anew. */
  checkAnew(): void;
}

/** Runs one check at a time, again and again. The signal tells a check that nobody waits for its answer any more. */
export function createUpdateSchedule(check: (signal: AbortSignal) => Promise<CheckOutcome>): UpdateSchedule {
  let started = false;
  let checking = false;
  let failures = 0;
  let lastCheckAt = Number.NEGATIVE_INFINITY;
  let timer: NodeJS.Timeout | undefined;
  let current = new AbortController();

  async function run(): Promise<void> {
    if (!started || checking) return;
    clearTimeout(timer);
    checking = true;
    let signal: AbortSignal;
    let outcome: CheckOutcome;
    do {
      ({ signal } = current);
      lastCheckAt = Date.now();
      outcome = await check(signal);
    } while (started && signal.aborted);
    checking = false;
    if (!started) return;
    failures = outcome === 'unavailable' ? failures + 1 : 0;
    timer = setTimeout(() => void run(), delayAfter(failures)).unref();
  }

  return {
    start() {
      if (started) return;
      started = true;
      current = new AbortController();
      void run();
    },
    stop() {
      started = false;
      clearTimeout(timer);
      current.abort();
    },
    checkOnFocus() {
      if (Date.now() - lastCheckAt >= FOCUS_INTERVAL_MS) void run();
    },
    checkAnew() {
      current.abort();
      current = new AbortController();
      void run();
    },
  };
}

function delayAfter(failures: number): number {
  if (failures === 0) return CHECK_INTERVAL_MS;
  return failures === 1 ? FIRST_RETRY_MS : RETRY_MS;
}
