/**
 * Formats a file's time and size for display, choosing the unit by powers of 1000.
 */
const UNITS = ['byte', 'kilobyte', 'megabyte', 'gigabyte', 'terabyte'] as const;

/** Writes sizes and times of files in the given language. */
export function createEntryFormat(language: string) {
  const time = new Intl.DateTimeFormat(language, { dateStyle: 'medium', timeStyle: 'short' });
  const sizes = UNITS.map(
    (unit) =>
      new Intl.NumberFormat(language, { style: 'unit', unit, unitDisplay: 'short', maximumSignificantDigits: 3 }),
  );
  return {
    time: (milliseconds: number) => time.format(milliseconds),
    size(bytes: number) {
      // For 1500 bytes the step is 1, giving 1.5 kilobytes; `Math.max` keeps 0 bytes from yielding
      // minus infinity.
      const step = Math.min(sizes.length - 1, Math.floor(Math.log(Math.max(1, bytes)) / Math.log(1000)));
      return sizes[step]!.format(bytes / 1000 ** step);
    },
  };
}
