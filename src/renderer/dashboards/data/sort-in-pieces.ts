/** About a frame: the page stays quick while a long list is sorted. */
const PIECE_MS = 12;
/**
 * The length of a run that is sorted without a pause, and how many merged items pass between two
 * looks at the clock.
 */
const RUN = 1024;

const pause = () => new Promise((go) => setTimeout(go));

/** Sorts as the language does, with pauses where it takes longer. */
export async function sortInPieces<Item>(
  items: readonly Item[],
  compare: (one: Item, other: Item) => number,
): Promise<readonly Item[]> {
  let since = performance.now();
  const rest = async () => {
    if (performance.now() - since < PIECE_MS) return;
    await pause();
    since = performance.now();
  };

  let sorted: Item[] = [];
  for (let start = 0; start < items.length; start += RUN) {
    // The slice is a copy, so the caller's list keeps its order; 2500 items give runs of 1024,
    // 1024 and 452.
    sorted.push(...items.slice(start, start + RUN).sort(compare));
    await rest();
  }
  // Each pass doubles the sorted stretches: 2500 items take two passes, with widths of 1024 and
  // 2048.
  for (let width = RUN; width < sorted.length; width *= 2) {
    const merged: Item[] = [];
    for (let start = 0; start < sorted.length; start += 2 * width) {
      const middle = Math.min(start + width, sorted.length);
      const end = Math.min(middle + width, sorted.length);
      let [left, right] = [start, middle];
      while (left < middle || right < end) {
        // A tie takes the left item, which keeps equal items in their given order.
        const isLeft = right === end || (left < middle && compare(sorted[left]!, sorted[right]!) <= 0);
        merged.push(sorted[isLeft ? left++ : right++]!);
        if (merged.length % RUN === 0) await rest();
      }
    }
    sorted = merged;
  }
  return sorted;
}
