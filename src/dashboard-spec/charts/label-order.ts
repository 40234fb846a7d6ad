/*
 * Finds out whether labels have an order of their own, and what it is. `looksOrdinal` is the loose
 * test: it takes the categories as they stand and is content when enough of them look like ranges.
 * `sequenceRanks` is strict: it gives every label a distinct rank or returns nothing. Dates are
 * handled apart from both, by `isDateValue` and `compareDates`.
 */
import type { Cell } from '../slices/slice-results.ts';
import { SCALE_WORDS, SCALES } from '../tables/amounts.ts';

/**
 * Members are written as `normalForm` leaves a label: in lower case and without a final dot.
 */
const ORDINAL_SEQUENCES: readonly (readonly string[])[] = [
  ['пн', 'вт', 'ср', 'чт', 'пт', 'сб', 'вс'],
  ['понедельник', 'вторник', 'среда', 'четверг', 'пятница', 'суббота', 'воскресенье'],
  ['янв', 'фев', 'мар', 'апр', 'май', 'июн', 'июл', 'авг', 'сен', 'окт', 'ноя', 'дек'],
  [
    ...['январь', 'февраль', 'март', 'апрель', 'май', 'июнь'],
    ...['июль', 'август', 'сентябрь', 'октябрь', 'ноябрь', 'декабрь'],
  ],
];

/** So many of the labels have to look like ranges. */
const RANGE_SHARE = 0.6;
const OPEN_RANGE = /^(?:до|менее|меньше|<|≤)\s*\d/i;
const RANGE_FROM = /^(?:от|свыше|более|больше|>|≥)\s*\d/i;
/** What follows the first number of a range: «–20», «+», «лет и старше». */
const RANGE_TAIL = /^(?:[-–—]\s*\d|\+|(?:\S+\s+)?(?:и\s+)?(?:более|больше|старше|выше))/i;
/**
 * The groups are prefix, number, scale word and tail, read by position in `rangeStart`, so
 * `SCALE_WORDS` must bring no capturing group of its own.
 */
const RANGE = new RegExp(
  String.raw`^(от|свыше|более|больше|>|≥)?\s*(\d+(?:[.,]\d+)?)\s*(${SCALE_WORDS})?\.?\s*(.*)$`,
  's',
);
/**
 * Joins "1 000" and "1,000" into 1000, but leaves "1,5" alone, as exactly three digits have to
 * follow.
 */
const THOUSANDS_SEPARATOR = /(?<=\d)[\s,](?=\d{3}(?!\d))/g;

const CLOCK_TIME = /^([01]?\d|2[0-3]):([0-5]\d)$/;
const PLAIN_NUMBER = /^-?\d+(?:[.,]\d+)?$/;

const normalForm = (text: string) => text.trim().toLowerCase().replace(/\.$/, '');
const numberFrom = (text: string) => Number(text.replace(',', '.'));

function looksLikeRange(text: string): boolean {
  const label = text.trim();
  if (OPEN_RANGE.test(label) || RANGE_FROM.test(label)) return true;
  // Strips the leading number, so that «18–24» is judged by «–24»; a bare 2025 leaves nothing and
  // is no range.
  return /^\d/.test(label) && RANGE_TAIL.test(label.replace(/^[\d\s.,]+/, ''));
}

/** Whether categories stand in an order that sorting by value would break. */
export function looksOrdinal(labels: readonly string[]): boolean {
  // Without this, an empty list would pass as ordered, since `every` holds for no places at all.
  if (labels.length === 0) return false;
  const forms = labels.map(normalForm);
  const inOrder = ORDINAL_SEQUENCES.some((sequence) => {
    const places = forms.map((form) => sequence.indexOf(form));
    // Places must rise strictly, though gaps are fine: «пн», «ср» passes. An unknown label has
    // place -1 and fails.
    return places.every((place, index) => place > (places[index - 1] ?? -1));
  });
  // Rounded up: of four labels, three have to look like ranges.
  return inOrder || labels.filter(looksLikeRange).length >= Math.ceil(labels.length * RANGE_SHARE);
}

function plainRanks(forms: readonly string[]): number[] | undefined {
  const times = forms.map((form) => CLOCK_TIME.exec(form));
  if (times.every((time) => time !== null)) {
    // Minutes since midnight: 09:30 becomes 570.
    return times.map(([, hours, minutes]) => Number(hours) * 60 + Number(minutes));
  }
  return forms.every((form) => PLAIN_NUMBER.test(form)) ? forms.map(numberFrom) : undefined;
}

function rangeStart(text: string): number | undefined {
  const label = text.trim().toLowerCase().replace(THOUSANDS_SEPARATOR, '');
  // Without a lower end it goes before every other range. Two such labels share this rank, and
  // `sequenceRanks` then gives up.
  if (OPEN_RANGE.test(label)) return Number.NEGATIVE_INFINITY;
  const [, prefix, number, scale, tail = ''] = RANGE.exec(label) ?? [];
  // A number with neither a prefix nor the tail of a range, as in «5 штук», is not taken for one.
  if (number === undefined || (prefix === undefined && !RANGE_TAIL.test(tail))) return;
  // In «1–3 млн» the scale stands behind the second number.
  const scaleWord = scale ?? new RegExp(SCALE_WORDS).exec(tail)?.[0] ?? '';
  return numberFrom(number) * (SCALES.get(scaleWord) ?? 1);
}

/** The place of each label, if together they are days, months, times, numbers or ranges. */
export function sequenceRanks(labels: readonly Cell[]): ReadonlyMap<string, number> | undefined {
  const texts = [...new Set(labels.map(String))];
  const forms = texts.map(normalForm);
  const sequence = ORDINAL_SEQUENCES.find((members) => forms.every((form) => members.includes(form)));
  // From the most certain reading to the least: a known sequence, then plain times or numbers,
  // then the starts of ranges.
  const ranks = sequence ? forms.map((form) => sequence.indexOf(form)) : (plainRanks(forms) ?? texts.map(rangeStart));
  const ranked = new Map<string, number>();
  for (const [index, text] of texts.entries()) {
    const rank = ranks[index];
    if (rank === undefined) return;
    ranked.set(text, rank);
  }
  // Labels that tie have no clear order: «от 5» and «5+» both start at 5, so there are no ranks at
  // all.
  return new Set(ranks).size === texts.length ? ranked : undefined;
}

const MIN_YEAR = 1000;
const MAX_YEAR = 9999;

/** A year, a month, a day or a quarter. */
export function isDateValue(value: Cell): boolean {
  if (typeof value === 'number') return Number.isInteger(value) && value >= MIN_YEAR && value <= MAX_YEAR;
  return value !== null && /^\d{4}(?:-\d{1,2}(?:-\d{1,2})?|-?q[1-4])?$/i.test(value.trim());
}

const numbersIn = (date: Cell) => (String(date).match(/\d+/g) ?? []).map(Number);

export function compareDates(one: Cell, other: Cell): number {
  const [left, right] = [numbersIn(one), numbersIn(other)];
  for (let index = 0; index < Math.max(left.length, right.length); index += 1) {
    // A part that is missing counts as 0, so 2025 comes before 2025-01, and that before
    // 2025-01-15.
    const difference = (left[index] ?? 0) - (right[index] ?? 0);
    if (difference !== 0) return difference;
  }
  return 0;
}
