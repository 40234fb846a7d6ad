import type { SchemaElement } from 'hyparquet';
import type { DatasetColumnType } from '../../dashboard-spec/vocabulary.ts';
import { utcTimestampText, utcTimeText } from './utc-texts.ts';

/** Days and moments are milliseconds. */
export type ReadCell = string | number | boolean | null;

/** Makes a column's cells what its type says, whatever the file keeps them as. */
export function parquetCellReader(type: DatasetColumnType, stored: SchemaElement | undefined) {
  const read = type === 'string' ? textReader(stored) : READERS[type];
  return (cell: unknown): ReadCell => (cell === null || cell === undefined ? null : read(cell));
}

const numberOrNull = (value: number) => (Number.isNaN(value) ? null : value);

const milliseconds = (cell: unknown) =>
  numberOrNull(
    Math.trunc(typeof cell === 'bigint' ? Number(cell) : new Date(cell as Date | number | string).getTime()),
  );

const READERS = {
  integer: (cell: unknown) => numberOrNull(Number(cell)),
  number: (cell: unknown) => numberOrNull(Number(cell)),
  boolean: Boolean,
  date: milliseconds,
  timestamp: milliseconds,
} satisfies Record<Exclude<DatasetColumnType, 'string'>, (cell: unknown) => ReadCell>;

/** Columns of a type that datasets don't know are texts as well. */
function textReader(stored: SchemaElement | undefined): (cell: unknown) => string {
  const perMillisecond = stored && ticksPerMillisecond(stored);
  if (perMillisecond) return (ticks) => utcTimeText(Number(ticks) / perMillisecond);
  return (cell) => {
    if (cell instanceof Date) return utcTimestampText(cell.getTime());
    return typeof cell === 'object' ? JSON.stringify(cell, withoutBigIntegers) : String(cell);
  };
}

const withoutBigIntegers = (_: string, value: unknown) => (typeof value === 'bigint' ? Number(value) : value);

/** Of a time of day; null for anything else. */
function ticksPerMillisecond({ converted_type, logical_type }: SchemaElement): number | null {
  if (logical_type?.type === 'TIME') return { MILLIS: 1, MICROS: 1e3, NANOS: 1e6 }[logical_type.unit];
  return { TIME_MILLIS: 1, TIME_MICROS: 1e3 }[converted_type as 'TIME_MILLIS'] ?? null;
}
