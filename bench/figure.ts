/** One line of the report: a time in proportion to another that was measured in the same run. */
export interface Figure {
  readonly name: string;
  readonly ratio: number;
  /** Within which the middle half of the rounds lies. */
  readonly spread: number;
}

export function medianAndSpread(values: readonly number[]): { ratio: number; spread: number } {
  const sorted = values.toSorted((a, b) => a - b);
  const at = (share: number) => sorted[Math.round((sorted.length - 1) * share)] ?? Number.NaN;
  return { ratio: at(0.5), spread: at(0.75) - at(0.25) };
}

const ROUNDS = 15;
/** They only warm the code up. */
const WARM_UP_ROUNDS = 5;

/** How long one work takes in proportion to another. Several runs of each are timed together where one would measure the clock. */
export function ratioOfTimes(measured: () => unknown, reference: () => unknown, runs = 1) {
  const ratios: number[] = [];
  for (let round = -WARM_UP_ROUNDS; round < ROUNDS; round += 1) {
    const ratio = time(measured, runs) / time(reference, runs);
    if (round >= 0) ratios.push(ratio);
  }
  return medianAndSpread(ratios);
}

function time(work: () => unknown, runs: number): number {
  const started = performance.now();
  for (let run = 0; run < runs; run += 1) work();
  return performance.now() - started;
}
