import { scaleOfUnit } from '../../../dashboard-spec/scale-words.ts';
import type { Cell } from '../../../dashboard-spec/slices/slice-results.ts';
import type { Semantic } from '../../../dashboard-spec/spec-fields.ts';
import { NUMERIC_SEMANTIC_TYPES } from '../../../dashboard-spec/vocabulary.ts';
import { formatDate } from './dates.ts';
import { abbreviate, digitsOf, EMPTY, formatNumber, NBSP, withoutRemainder } from './numbers.ts';
import { unitOf } from './units.ts';

const BOOLEAN_WORDS: ReadonlyMap<string, string> = new Map([
  ['true', 'да'],
  ['false', 'нет'],
]);

/** What isn't counted, as people write it. */
export const nameText = (cell: string | number) =>
  typeof cell === 'number' ? String(cell).replace('.', ',') : (BOOLEAN_WORDS.get(cell) ?? cell);

interface ValueOptions {
  /** The full figure, for tooltips, popovers and tables. */
  readonly exact?: boolean;
  /** For changes. */
  readonly sign?: boolean;
}

/** The text of a value as every view of a dashboard shows it. */
export function formatValue(raw: Cell | undefined, semantic: Semantic, { exact, sign }: ValueOptions = {}): string {
  if (raw === null || raw === undefined || raw === '') return EMPTY;
  if (semantic.t === 'date') return formatDate(raw, semantic.grain);
  if (!NUMERIC_SEMANTIC_TYPES.has(semantic.t)) return nameText(raw);
  if (typeof raw === 'string' && raw.trim() === '') return EMPTY;
  const value = withoutRemainder(Number(raw));
  if (!Number.isFinite(value)) return String(raw);
  const magnitude = Math.abs(value);
  if (semantic.t === 'percent') {
    const digits = exact ? exactRateDigits(value) : magnitude < 100 ? 1 : 0;
    return `${formatNumber(value, digits, { sign, trimZeros: !exact })}%`;
  }
  if (semantic.t === 'pp') {
    return join(formatNumber(value, exact ? exactRateDigits(value) : 1, { sign: true }), '', 'п.п.');
  }

  const isWhole = Number.isInteger(value);
  const fixed = semantic.t === 'number' ? semantic.digits : undefined;
  const digits = digitsOf(value, fixed ?? (exact ? (isWhole ? 0 : 2) : undefined));
  const unitInFull = unitOf(semantic, Number(magnitude.toFixed(digits)), false);
  if (exact) return join(formatNumber(value, digits, { sign, trimZeros: semantic.t !== 'money' }), '', unitInFull);
  if (scaleOfUnit(semantic)) return join(formatNumber(value, digits, { sign }), '', unitInFull);
  const { text, suffix } = abbreviate(value, { sign, digits });
  return join(text, suffix, suffix === '' ? unitInFull : unitOf(semantic, value, true));
}

/** Two decimals, or one where the second would be a zero. */
const exactRateDigits = (value: number) => (Number(value.toFixed(2)) === Number(value.toFixed(1)) ? 1 : 2);

/** A number with its scale word and its unit, where it has them. */
export const join = (number: string, suffix: string, unit: string) =>
  [number, suffix, unit].filter((part) => part !== '').join(NBSP);
