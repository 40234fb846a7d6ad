const TICK_MS = 5000;
const SLEPT_MS = 15_000;

/** Tells when the computer has slept: the clock has jumped between two ticks. The timer keeps the process running. */
export function watchSleep(onResume: () => void): void {
  let last = Date.now();
  setInterval(() => {
    const now = Date.now();
    if (now - last > TICK_MS + SLEPT_MS) onResume();
    last = now;
  }, TICK_MS);
}
