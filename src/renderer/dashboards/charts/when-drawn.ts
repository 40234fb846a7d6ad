const LOOK_EVERY_MS = 50;

// One that can't be drawn is hidden.
const isAwaited = (chart: HTMLElement) => !chart.hidden && !chart.hasAttribute('data-drawn');

/**
 * Waits for all charts inside; false when the next one takes longer than that. It counts its looks, not the clock: what
 * keeps the page from drawing, such as a table of ten thousand rows, keeps it from looking, too.
 */
export async function whenDrawn(root: HTMLElement, longestMs: number): Promise<boolean> {
  const countAwaited = () => [...root.querySelectorAll<HTMLElement>('[data-chart]')].filter(isAwaited).length;
  let awaited = countAwaited();
  let leftMs = longestMs;
  while (awaited > 0) {
    if (leftMs <= 0) return false;
    await new Promise((goOn) => setTimeout(goOn, LOOK_EVERY_MS));
    const before = awaited;
    awaited = countAwaited();
    leftMs = awaited < before ? longestMs : leftMs - LOOK_EVERY_MS;
  }
  return true;
}
