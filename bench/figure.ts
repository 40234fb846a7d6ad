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
