const LOOK_EVERY_MS = 50;

// One that can't be drawn is hidden.
const isDrawn = (chart: HTMLElement) => chart.hidden || chart.hasAttribute('data-drawn');

/** Waits for all charts inside; false when they take longer than that. */
export async function whenDrawn(root: HTMLElement, atMostMs: number): Promise<boolean> {
  const end = performance.now() + atMostMs;
  while (![...root.querySelectorAll<HTMLElement>('[data-chart]')].every(isDrawn)) {
    if (performance.now() > end) return false;
    await new Promise((goOn) => setTimeout(goOn, LOOK_EVERY_MS));
  }
  return true;
}
