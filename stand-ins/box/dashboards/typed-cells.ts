/*
 * Turns a raw string, number or boolean into what a column of a given type holds, or into null
 * where it doesn't fit. typedCell looks up the reader by type; the two number readers share
 * numberIn, and the two time readers share isDay.
 */
import type { ArtifactRecordColumn } from '../../../src/contract/artifacts.ts';
import { parseAmount } from '../../../src/dashboard-spec/tables/amounts.ts';
import type { FilledCell } from './table.ts';

type ColumnType = ArtifactRecordColumn['type'];

export const DAY = /^\d{4}-\d\d-\d\d$/;
export const MOMENT = /^(\d{4}-\d\d-\d\d)[T ](\d\d:\d\d(?::\d\d(?:\.\d+)?)?(?:Z|[+-]\d\d:\d\d)?)$/;

/** A day that the calendar has: some parsers turn 31 February into a day of March. */
const isDay = (text: string) => {
  // A bare day is parsed as UTC, so a real one comes back unchanged from toISOString; 2023-02-31
  // gives NaN or 2023-03-03, and either is refused.
  const time = DAY.test(text) ? Date.parse(text) : Number.NaN;
  return !Number.isNaN(time) && new Date(time).toISOString().startsWith(text);
};

const numberIn = (value: string | number | boolean) => {
  if (typeof value === 'string') return parseAmount(value)?.value ?? null;
  return typeof value === 'number' ? value : null;
};

const READERS: Readonly<Record<ColumnType, (value: string | number | boolean) => FilledCell | null>> = {
  string: String,
  number: numberIn,
  integer(value) {
    const number = numberIn(value);
    return Number.isInteger(number) ? number : null;
  },
  boolean: (value) => (value === true || value === false || value === 'true' || value === 'false' ? `${value}` : null),
  date: (value) => (isDay(String(value)) ? String(value) : null),
  timestamp(value) {
    const text = String(value);
    const [, day = '', time = ''] = MOMENT.exec(text) ?? [];
    // A space before the time becomes T: 2024-05-01 10:30 is kept as 2024-05-01T10:30.
    if (time) return isDay(day) && !Number.isNaN(Date.parse(`${day}T${time}`)) ? `${day}T${time}` : null;
    return isDay(text) ? text : null;
  },
};

/** What a column of this type holds for a value; null for one that doesn't fit. */
export const typedCell = (type: ColumnType, value: string | number | boolean) => READERS[type](value);
