/*
 * Turns slice conditions into SQL text with ? placeholders and keeps the values apart in params.
 * compile walks a filter, #condition writes one comparison, and #bind checks a value against its
 * column's type, stores it and returns its placeholder. One instance gathers errors and params
 * over all its compile calls, so the conditions must stand in the query in the order they were
 * compiled.
 */
import { z } from 'zod';
import type { SliceCondition, SliceFilter } from '../slices/slice.ts';
import type { DatasetColumnType } from '../vocabulary.ts';
import { type QueriedDataset, sqlIdentifier, visibleColumns } from './records-sql.ts';

type Scalar = string | number | boolean;

const COMPARISONS = { eq: '=', ne: '<>', lt: '<', gte: '>=' } as const;
/**
 * The cast gives the placeholder a date type, which the "+ INTERVAL 1 DAY" of upTo needs to work
 * on.
 */
const PLACEHOLDERS: Readonly<Partial<Record<DatasetColumnType, string>>> = {
  date: 'CAST(? AS DATE)',
  timestamp: 'CAST(? AS TIMESTAMP)',
};

const calendarDay = z.iso.date();
const isDay = (text: string) => calendarDay.safeParse(text).success;
const TIME = /^[ T](?:[01]\d|2[0-3]):[0-5]\d(?::[0-5]\d(?:\.\d{1,6})?)?$/;
const DAY_LENGTH = 10;
/**
 * The first ten characters must be a real day and the rest empty or a time: "2025-02-28 23:59"
 * passes, "2025-02-30" and a time with a zone behind it don't.
 */
const isMoment = (text: string) =>
  isDay(text.slice(0, DAY_LENGTH)) && (text.length === DAY_LENGTH || TIME.test(text.slice(DAY_LENGTH)));

/** Makes the filters of a slice into conditions over one dataset. They hold only while there are no errors. */
export class SliceFilterSql {
  readonly errors: string[] = [];
  /** In the order of their places in the conditions. */
  readonly params: Scalar[] = [];
  readonly #columns: QueriedDataset['columns'];

  constructor(columns: QueriedDataset['columns']) {
    this.#columns = visibleColumns({ columns });
  }

  compile(filter: SliceFilter, path: string): string {
    if (!('any' in filter)) return this.#condition(filter, path);
    return `(${filter.any.map((one, place) => this.#condition(one, `${path}.any[${place}]`)).join(' OR ')})`;
  }

  #condition(condition: SliceCondition, path: string): string {
    const found = this.#columns.find(({ name }) => name === condition.column);
    if (!found) {
      const available = this.#columns.map(({ name }) => name).join(', ');
      this.errors.push(`${path}: column "${condition.column}" is not in the dataset; available: ${available}`);
      // FALSE keeps the text well formed, so the other conditions are still checked and their
      // errors gathered in the same pass.
      return 'FALSE';
    }
    const { name, type } = found;
    const column = sqlIdentifier(name);
    const bound = (value: Scalar) => this.#bind(value, type, path);
    // A day that ends a period belongs to it whole.
    const upTo = (value: Scalar) =>
      type === 'timestamp' && isDay(String(value))
        ? `${column} < ${bound(value)} + INTERVAL 1 DAY`
        : `${column} <= ${bound(value)}`;
    switch (condition.op) {
      case 'is_null':
        return `${column} IS NULL`;
      case 'not_null':
        return `${column} IS NOT NULL`;
      case 'contains':
        if (type !== 'string') {
          this.errors.push(`${path}: "contains" works only on string columns, "${name}" is ${type}`);
          return 'FALSE';
        }
        // strpos takes % and _ in the value as plain characters, which LIKE would not.
        return `strpos(lower(CAST(${column} AS VARCHAR)), lower(${bound(String(condition.value))})) > 0`;
      case 'in':
      case 'not_in':
        return `${column} ${condition.op === 'in' ? 'IN' : 'NOT IN'} (${condition.values.map(bound).join(', ')})`;
      case 'between':
        // Template parts are evaluated from left to right, so the lower bound enters params before
        // the upper one.
        return `(${column} >= ${bound(condition.values[0])} AND ${upTo(condition.values[1])})`;
      case 'lte':
        return upTo(condition.value);
      case 'gt':
        // The opposite of upTo: after "2025-03-31" a timestamp column starts at 1 April, not at
        // midnight of 31 March.
        return `NOT (${upTo(condition.value)})`;
      case 'eq':
      case 'ne':
      case 'lt':
      case 'gte':
        return `${column} ${COMPARISONS[condition.op]} ${bound(condition.value)}`;
    }
  }

  #bind(value: Scalar, type: DatasetColumnType, path: string): string {
    const misfit = misfitOf(value, type);
    if (misfit) this.errors.push(`${path}: ${JSON.stringify(value)} ${misfit}`);
    // A misfit is stored too, so that params and placeholders stay equal in number.
    this.params.push(value);
    return PLACEHOLDERS[type] ?? '?';
  }
}

/** What is wrong with a value for a column of this type. */
function misfitOf(value: Scalar, type: DatasetColumnType): string | null {
  if (type === 'integer' || type === 'number') {
    return typeof value === 'number' ? null : `must be a number for a ${type} column`;
  }
  if (type === 'boolean') return typeof value === 'boolean' ? null : 'must be true or false';
  if (typeof value !== 'string') return `must be a string for a ${type} column`;
  if (type === 'date' && !isDay(value)) return 'is not a date; use YYYY-MM-DD';
  if (type === 'timestamp' && !isMoment(value)) return 'is not a timestamp; use YYYY-MM-DD or YYYY-MM-DDTHH:MM:SS';
  return null;
}
