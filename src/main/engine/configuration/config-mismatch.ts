/** One place where a configuration isn't what the application wrote. All three are shown to people: no secret is in them. */
export interface ConfigMismatch {
  /** The place as a dotted path. */
  readonly key: string;
  readonly expected: string;
  readonly actual: string;
}

/** How a mismatch shows that there is no value. */
export const ABSENT_VALUE = 'undefined';

export function describeMismatches(mismatches: readonly ConfigMismatch[]): string {
  return mismatches
    .map(({ key, expected, actual }) => `${key} expected ${expected} but the engine reports ${actual}`)
    .join('; ');
}
