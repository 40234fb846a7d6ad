/*
 * Reads dates in several written forms and writes them in Russian. formatDate has parseDate turn
 * the value into a local date, settles the grain, and then picks the wording by style. Texts that
 * are no dates come back as they were, so labels such as "итого" can pass through. writeStoredDays
 * applies the same formatting to the days inside a sentence.
 */
import type { DATE_GRAINS } from '../../../dashboard-spec/vocabulary.ts';
import { EMPTY, NBSP } from './numbers.ts';

export type DateGrain = (typeof DATE_GRAINS)[number];

/** `text` for sentences and titles, `axis` for the little room there, `table` in digits. */
export type DateStyle = 'text' | 'axis' | 'table';

/**
 * A number is read by its digits, so 2024 is a year and not a count of milliseconds.
 */
type DateCell = string | number | null | undefined;

/**
 * The two short forms differ only for May: "май 2024", but "7 мая".
 */
const MONTHS = [
  { genitive: 'января', nominative: 'январь', short: 'янв', shortOfDay: 'янв' },
  { genitive: 'февраля', nominative: 'февраль', short: 'фев', shortOfDay: 'фев' },
  { genitive: 'марта', nominative: 'март', short: 'мар', shortOfDay: 'мар' },
  { genitive: 'апреля', nominative: 'апрель', short: 'апр', shortOfDay: 'апр' },
  { genitive: 'мая', nominative: 'май', short: 'май', shortOfDay: 'мая' },
  { genitive: 'июня', nominative: 'июнь', short: 'июн', shortOfDay: 'июн' },
  { genitive: 'июля', nominative: 'июль', short: 'июл', shortOfDay: 'июл' },
  { genitive: 'августа', nominative: 'август', short: 'авг', shortOfDay: 'авг' },
  { genitive: 'сентября', nominative: 'сентябрь', short: 'сен', shortOfDay: 'сен' },
  { genitive: 'октября', nominative: 'октябрь', short: 'окт', shortOfDay: 'окт' },
  { genitive: 'ноября', nominative: 'ноябрь', short: 'ноя', shortOfDay: 'ноя' },
  { genitive: 'декабря', nominative: 'декабрь', short: 'дек', shortOfDay: 'дек' },
] as const;
const QUARTERS = ['I', 'II', 'III', 'IV'] as const;

/**
 * Matches "2024-Q3", "2024Q3" and "2024q3", and nothing with text around it.
 */
const QUARTER = /^(\d{4})-?[Qq]([1-4])$/;
/**
 * Has no end anchor, so a time after the day is ignored: "2024-05-07T10:00:00Z" is 7 May in every
 * time zone.
 */
const YEAR_FIRST = /^(\d{4})(?:-(\d{1,2})(?:-(\d{1,2}))?)?/;
const DAY_FIRST = /^(\d{1,2})\.(\d{1,2})\.(\d{4})(?!\d)/;
/** All words that the language's own reading of dates knows. It skips others, and takes "Week 12 2024" for December. */
const DATE_WORDS =
  /\b(?:(?:mon|tue|wed|thu|fri|sat|sun)[a-z]*|(?:jan|feb|mar|apr|may|jun|jul|aug|sep|oct|nov|dec)[a-z]*|gmt|utc|am|pm)\b/gi;

/** In local time; null for a text that is no date. */
export function parseDate(value: DateCell): Date | null {
  if (value === null || value === undefined) return null;
  const text = String(value);
  const quarter = QUARTER.exec(text);
  // The third quarter gives month index (3 - 1) * 3 = 6, so it starts on 1 July.
  if (quarter) return new Date(Number(quarter[1]), (Number(quarter[2]) - 1) * 3, 1);
  const yearFirst = YEAR_FIRST.exec(text);
  // A missing month or day counts as the first. The date is built from its parts because the
  // language reads a bare "2024-05-07" as UTC, which is still 6 May in zones west of it.
  if (yearFirst) return new Date(Number(yearFirst[1]), Number(yearFirst[2] ?? 1) - 1, Number(yearFirst[3] ?? 1));
  const dayFirst = DAY_FIRST.exec(text);
  if (dayFirst) return new Date(Number(dayFirst[3]), Number(dayFirst[2]) - 1, Number(dayFirst[1]));
  // Asks for four digits in a row and no unknown words: "Mar 5, 2024" goes on, while "Неделя 12
  // 2024" is refused.
  if (!/\d{4}/.test(text) || /\p{L}/u.test(text.replace(DATE_WORDS, ''))) return null;
  const date = new Date(text);
  return Number.isNaN(date.getTime()) ? null : date;
}

/** What a date's own form tells. */
function guessGrain(text: string): DateGrain {
  if (/^\d{4}$/.test(text)) return 'year';
  if (QUARTER.test(text)) return 'quarter';
  // A week is never guessed; it has to be asked for.
  return /^\d{4}-\d{1,2}$/.test(text) ? 'month' : 'day';
}

export function formatDate(value: DateCell, grain?: DateGrain, style: DateStyle = 'text'): string {
  const date = parseDate(value);
  if (!date) return value === null || value === undefined ? EMPTY : String(value);
  const year = String(date.getFullYear()).padStart(4, '0');
  const written = String(value);
  // A quarter's own form overrules the grain that was asked for: "2024-Q3" by day still reads "III
  // кв. 2024".
  const shown = QUARTER.test(written) ? 'quarter' : (grain ?? guessGrain(written));
  if (shown === 'year') return year;
  if (shown === 'quarter') return [QUARTERS[Math.floor(date.getMonth() / 3)], 'кв.', year].join(NBSP);

  const month = MONTHS[date.getMonth()]!;
  const isMonth = shown === 'month';
  if (style === 'table') {
    // May 2024 gives "05" and "2024"; a day is put before them for "07.05.2024". A week is written
    // as its day, here and below.
    const digits = [date.getMonth() + 1, year].map((part) => String(part).padStart(2, '0'));
    return (isMonth ? digits : [String(date.getDate()).padStart(2, '0'), ...digits]).join('.');
  }
  // Days on an axis go without their year, months keep it.
  if (style === 'axis') return (isMonth ? [month.short, year] : [date.getDate(), month.shortOfDay]).join(NBSP);
  return (isMonth ? [month.nominative, year] : [date.getDate(), month.genitive, year]).join(NBSP);
}

/** Datasets keep days in this form. */
const STORED_DAY = /\b\d{4}-\d{2}-\d{2}\b/g;

/** A sentence about a dataset, with its days as tables show them. */
export const writeStoredDays = (text: string) => text.replace(STORED_DAY, (day) => formatDate(day, 'day', 'table'));
