export const NBSP = '\u00a0';
export const MINUS = '−';
/** Stands for a value that is missing. */
export const EMPTY = '—';

/** Smaller numbers are written in full. */
const FULL_FIGURE_LIMIT = 1_000_000;

/** The largest first. */
export const SCALE_STEPS = [
  { step: 1e12, word: 'трлн' },
  { step: 1e9, word: 'млрд' },
  { step: 1e6, word: 'млн' },
  { step: 1e3, word: 'тыс.' },
] as const;

export interface NumberOptions {
  /** Writes "+" before what is greater than zero. */
  readonly sign?: boolean | undefined;
  readonly trimZeros?: boolean | undefined;
}

/** What is smaller has come about by calculating. */
const REMAINDER_BELOW = 1e-9;

export const withoutRemainder = (value: number) => (Math.abs(value) < REMAINDER_BELOW ? 0 : value);

/** What a figure has more than another. */
export function differenceOf(value: number, base: number): number {
  const difference = value - base;
  // Calculating with large figures leaves larger remainders.
  const isRemainder = Math.abs(difference) < 1e-12 * Math.max(Math.abs(value), Math.abs(base));
  return isRemainder ? 0 : withoutRemainder(difference);
}

/** A small number keeps its first two digits, however few decimals are asked for: it is never written as nothing. */
export function formatNumber(value: number, digits?: number, options?: NumberOptions): string {
  const figure = withoutRemainder(value);
  return roundedNumber(figure, digitsOf(figure, digits), options);
}

/** The decimals that a number is written with. */
export function digitsOf(value: number, asked = autoDigits(value)): number {
  if (value === 0 || !(Math.abs(value) < 1)) return asked;
  const [digits = '', exponent] = Math.abs(value).toExponential(1).split('e');
  return Math.max(asked, -Number(exponent) + (digits.endsWith('0') ? 0 : 1));
}

const KNOWN_DIGITS = 15;

/** A number as it is kept, to the last digit that a computer knows of it. */
export function storedNumber(value: number): string {
  const [, exponent] = Math.abs(value).toExponential().split('e');
  const digits = Number.isInteger(value) ? 0 : Math.min(Math.max(KNOWN_DIGITS - 1 - Number(exponent), 0), 100);
  return roundedNumber(value, digits, { trimZeros: true });
}

/** With no more decimals than these, whatever is lost: for numbers that are read beside each other, as on an axis. */
export function roundedNumber(value: number, digits: number, { sign, trimZeros }: NumberOptions = {}): string {
  if (!Number.isFinite(value)) return EMPTY;
  const [whole = '', fraction = ''] = fixedText(Math.abs(value), digits).split('.');
  const grouped = whole.replace(/\B(?=(?:\d{3})+$)/g, NBSP);
  const decimals = trimZeros ? fraction.replace(/0+$/, '') : fraction;
  const text = decimals === '' ? grouped : `${grouped},${decimals}`;
  if (value < 0 && /[1-9]/.test(text)) return MINUS + text;
  return sign && value > 0 ? `+${text}` : text;
}

/** The language writes larger ones with an exponent. */
const FIXED_LIMIT = 1e21;

const fixedText = (magnitude: number, digits: number) =>
  magnitude < FIXED_LIMIT ? magnitude.toFixed(digits) : String(BigInt(magnitude));

function autoDigits(value: number): number {
  const magnitude = Math.abs(value);
  if (Number.isInteger(value) || magnitude >= 100) return 0;
  return magnitude >= 1 ? 1 : 2;
}

interface Abbreviation {
  readonly text: string;
  /** A scale word, or nothing. */
  readonly suffix: string;
}

/** From a million on, a number is written with a word for its scale. */
export function abbreviate(
  value: number,
  { digits, ...options }: NumberOptions & { digits?: number | undefined } = {},
): Abbreviation {
  const magnitude = Math.abs(value);
  const scale = SCALE_STEPS.find(({ step }) => magnitude >= step && magnitude >= FULL_FIGURE_LIMIT);
  if (!scale || magnitude === Number.POSITIVE_INFINITY)
    return { text: formatNumber(value, digits, options), suffix: '' };
  const scaled = value / scale.step;
  const text = formatNumber(scaled, Math.abs(scaled) >= 100 ? 0 : 1, { ...options, trimZeros: true });
  return { text, suffix: scale.word };
}

/** A part of a total in percent; nothing where there is no total. */
export function formatShare(part: number, total: number): string {
  if (!Number.isFinite(part) || !Number.isFinite(total) || total === 0) return '';
  return `${formatNumber((part / total) * 100, 1, { trimZeros: true })}%`;
}
