import type { Cell } from '../../../dashboard-spec/slices/slice-results.ts';
import type { Semantic } from '../../../dashboard-spec/spec-fields.ts';
import { NUMERIC_SEMANTIC_TYPES } from '../../../dashboard-spec/vocabulary.ts';
import { formatDate } from './dates.ts';
import { abbreviate, autoDigits, EMPTY, formatNumber, NBSP } from './numbers.ts';
import { unitOf } from './units.ts';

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
  if (!NUMERIC_SEMANTIC_TYPES.has(semantic.t)) return String(raw);
  if (typeof raw === 'string' && raw.trim() === '') return EMPTY;
  const value = Number(raw);
  if (!Number.isFinite(value)) return String(raw);
  const magnitude = Math.abs(value);
  if (semantic.t === 'percent') {
    return `${formatNumber(value, exact || magnitude < 100 ? 1 : 0, { sign, trimZeros: !exact })}%`;
  }
  if (semantic.t === 'pp') return join(formatNumber(value, 1, { sign: true }), '', 'п.п.');

  const fixed = semantic.t === 'number' ? semantic.digits : undefined;
  const unitInFull = (digits: number) => unitOf(semantic, Number(magnitude.toFixed(digits)), false);
  if (exact) {
    const isMoney = semantic.t === 'money';
    const digits = fixed ?? (Number.isInteger(value) ? 0 : isMoney ? 2 : magnitude >= 100 ? 1 : 2);
    return join(formatNumber(value, digits, { sign, trimZeros: !isMoney }), '', unitInFull(digits));
  }
  const digits = fixed ?? autoDigits(value);
  const { text, suffix } = abbreviate(value, { sign, digits });
  return join(text, suffix, suffix === '' ? unitInFull(digits) : unitOf(semantic, value, true));
}

/** A number with its scale word and its unit, where it has them. */
export const join = (number: string, suffix: string, unit: string) =>
  [number, suffix, unit].filter((part) => part !== '').join(NBSP);
