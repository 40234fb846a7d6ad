import type { Cell } from '../slices/slice-results.ts';
import type { Semantic } from '../spec-fields.ts';
import { NUMERIC_SEMANTIC_TYPES } from '../vocabulary.ts';

// Patterns stand here as text, since amounts are also read in SQL.
export const SPACES = '[ \t\n\r\f\v\u00a0\u1680\u2000-\u200a\u202f\u205f\u3000\ufeff]';
export const MONEY_MARK = String.raw`(₽|руб\.?|р\.?)$`;
export const PERCENT_MARK = '%$';
export const ANY_MARK = String.raw`(₽|руб\.?|р\.?|%)$`;
export const DOT_END = String.raw`\.$`;

export const SCALES: ReadonlyMap<string, number> = new Map([
  ['тыс', 1_000],
  ['млн', 1_000_000],
  ['млрд', 1_000_000_000],
  ['трлн', 1_000_000_000_000],
]);
export const SCALE_WORDS = [...SCALES.keys()].join('|');

export const NUMBER = String.raw`^([+\-−]?\d+(?:\.\d+)?)(${SCALE_WORDS})?$`;
/** Texts that say that there is no value, squeezed. */
export const BLANKS: readonly string[] = ['', '—', '–', '-', 'н/д', 'нд', 'n/a', 'нетданных'];

const spaces = new RegExp(SPACES, 'g');
const moneyMark = new RegExp(MONEY_MARK);
const percentMark = new RegExp(PERCENT_MARK);
const anyMark = new RegExp(ANY_MARK);
const dotEnd = new RegExp(DOT_END);
const wholeNumberText = new RegExp(NUMBER);

const squeeze = (text: string) => text.toLowerCase().replace(spaces, '');

export interface Amount {
  readonly value: number;
  readonly kind: 'money' | 'percent' | 'plain';
  /** A scale word such as «млн» has multiplied it. */
  readonly scaled: boolean;
}

/** Reads a number as people write it: «1,2 млн ₽», «15 %», «10 тыс.». */
export function parseAmount(text: string): Amount | null {
  const squeezed = squeeze(text);
  const bare = squeezed.replace(anyMark, '').replace(dotEnd, '').replaceAll(',', '.');
  const [, number, scale] = wholeNumberText.exec(bare) ?? [];
  if (number === undefined) return null;
  const value = Number(number.replace('−', '-')) * (SCALES.get(scale ?? '') ?? 1);
  if (!Number.isFinite(value)) return null;
  const kind = moneyMark.test(squeezed) ? 'money' : percentMark.test(squeezed) ? 'percent' : 'plain';
  return { value, kind, scaled: scale !== undefined };
}

export const isBlankAmount = (text: string) => BLANKS.includes(squeeze(text));

/** What was seen beside the numbers of a column. */
interface AmountMarks {
  readonly money: boolean;
  readonly percent: boolean;
}

const isNumeric = (semantic: Semantic) => NUMERIC_SEMANTIC_TYPES.has(semantic.t);

/** Rouble signs fill in a currency that was left open; they never replace one. */
export function amountSemantic(declared: Semantic | undefined, marks: AmountMarks): Semantic {
  const settled =
    declared?.t === 'percent' || declared?.t === 'pp' || (declared?.t === 'money' && declared.currency !== undefined);
  if (marks.money && !settled) return { t: 'money', currency: 'RUB' };
  if (declared && isNumeric(declared)) return declared;
  return { t: marks.percent ? 'percent' : 'number' };
}

export type AmountColumn =
  | { readonly ok: true; readonly semantic: Semantic; readonly cells: Cell[]; readonly converted: boolean }
  /** In a column of numbers, the first text that is none. */
  | { readonly ok: false; readonly bad: string };

/** Turns a column's texts into numbers if it was declared as numbers, or if all are amounts and one shows it by a mark. */
export function amountColumn(semantic: Semantic, cells: readonly Cell[]): AmountColumn {
  const asGiven: AmountColumn = { ok: true, semantic, cells: [...cells], converted: false };
  if (semantic.t === 'date' || !cells.some((cell) => typeof cell === 'string')) return asGiven;
  const declared = isNumeric(semantic) ? semantic : undefined;
  const numbers: Cell[] = [];
  const marks = { money: false, percent: false, scaled: false };
  for (const cell of cells) {
    const amount = typeof cell === 'string' && !isBlankAmount(cell) ? parseAmount(cell) : undefined;
    if (amount === null) return declared ? { ok: false, bad: String(cell) } : asGiven;
    numbers.push(typeof cell === 'string' ? (amount?.value ?? null) : cell);
    marks.money ||= amount?.kind === 'money';
    marks.percent ||= amount?.kind === 'percent';
    marks.scaled ||= amount?.scaled === true;
  }
  if (!declared && !marks.money && !marks.percent && !marks.scaled) return asGiven;
  return { ok: true, semantic: amountSemantic(declared, marks), cells: numbers, converted: true };
}
