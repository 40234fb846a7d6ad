/*
 * Makes table columns that show a dataset's cells as they are kept. The column type picks an entry
 * of KINDS, which joins a semantic with a writer for the cell's text. Timestamps fall back to the
 * day writer when they don't have the expected form.
 */
import type { Semantic } from '../../../dashboard-spec/spec-fields.ts';
import type { DatasetColumnType } from '../../../dashboard-spec/vocabulary.ts';
import { formatDate } from '../formatting/dates.ts';
import { nameText } from '../formatting/format-value.ts';
import { NBSP, storedNumber } from '../formatting/numbers.ts';
import type { TableColumn } from './records-source.ts';

/**
 * Here the writer is required, so no column type can go without one.
 */
type Kind = Required<Pick<TableColumn, 'semantic' | 'write'>>;

const TEXT: Semantic = { t: 'text' };
const DAY: Semantic = { t: 'date', grain: 'day' };
const NUMBERS: Kind = {
  semantic: { t: 'number' },
  // A number that is kept as text passes unchanged, so no digit is lost by converting it.
  write: (cell) => (typeof cell === 'number' ? storedNumber(cell) : cell),
};

const KINDS: Readonly<Record<DatasetColumnType, Kind>> = {
  string: { semantic: TEXT, write: String },
  boolean: { semantic: TEXT, write: nameText },
  integer: NUMBERS,
  number: NUMBERS,
  date: { semantic: DAY, write: dayText },
  timestamp: { semantic: DAY, write: momentText },
};

/** A column of a dataset: whoever looks up a row there sees what is kept, and nothing rounded. */
export const storedColumn = (id: string, title: string, type: DatasetColumnType): TableColumn => ({
  ...{ id, title },
  ...KINDS[type],
});

function dayText(cell: string | number): string {
  return formatDate(cell, 'day', 'table');
}

const MOMENT = /^(\d{4}-\d{2}-\d{2})[T ](\d{2}:\d{2})(:\d{2}(?:\.\d+)?)?/;

/** In no other time zone than it was written in. */
function momentText(cell: string | number): string {
  // Without a match the empty list leaves day undefined, which the next line tests.
  const [, day, minute, seconds = ''] = MOMENT.exec(String(cell)) ?? [];
  if (day === undefined) return dayText(cell);
  // Seconds are left out when they are all zeros: ":00.000" vanishes, ":30.000" becomes ":30", and
  // ":30.5" stays.
  return `${dayText(day)}${NBSP}${minute}${/[1-9]/.test(seconds) ? seconds.replace(/\.0+$/, '') : ''}`;
}
