/*
 * Checks a slice against a table's columns before anything is computed, and returns a message for
 * each misfit found; an empty list means that none was. Filters, groups, measures and correlation
 * are checked first, against the columns of the table. The order comes last, since it refers to
 * the slice's own outputs rather than to those columns.
 */
import { NO_SUCH_COLUMN } from '../../../src/dashboard-spec/refusal-phrases.ts';
import { groupsOf, type Slice, sliceOutputIds } from '../../../src/dashboard-spec/slices/slice.ts';
import { AGGREGATES_OF_NUMBERS } from './aggregates.ts';
import type { Table } from './table.ts';
import { typedCell } from './typed-cells.ts';

const DATES = ['date', 'timestamp'];
const NUMBERS = ['integer', 'number'];

/** Why a table can't answer a slice, in words for the slice's author. */
export function sliceMisfits(slice: Slice, { columns }: Pick<Table, 'columns'>): readonly string[] {
  const { measures, order, correlation } = slice;
  const misfits: string[] = [];
  const typeOf = (name: string) => columns.find((column) => column.name === name)?.type;
  // A missing column gives one message and skips the type check. When types is false or left out,
  // a column of any type will do.
  const needColumn = (name: string, types?: readonly string[] | false) => {
    const type = typeOf(name);
    if (!type) misfits.push(`column "${name}" ${NO_SUCH_COLUMN}`);
    else if (types && !types.includes(type)) {
      misfits.push(`column "${name}" is of type ${type}, not ${types.join(' or ')}`);
    }
  };

  for (const condition of slice.filter.flatMap((filter) => ('any' in filter ? filter.any : [filter]))) {
    const { column, op } = condition;
    needColumn(column);
    const type = typeOf(column);
    const values = 'values' in condition ? condition.values : 'value' in condition ? [condition.value] : [];
    // The search for a substring takes any value; for other operators the first value that
    // typedCell turns down is reported, and the rest of that condition's values are not.
    const stray = type && op !== 'contains' ? values.find((value) => typedCell(type, value) === null) : undefined;
    if (stray !== undefined) {
      misfits.push(`column "${column}" is of type ${type} and can't be compared with ${JSON.stringify(stray)}`);
    }
  }
  for (const { column, grain } of groupsOf(slice)) needColumn(column, grain !== undefined && DATES);
  for (const { id, agg, column } of measures) {
    if (column !== undefined) needColumn(column, AGGREGATES_OF_NUMBERS.has(agg) && NUMBERS);
    else if (agg !== 'count') misfits.push(`measure "${id}": ${agg} needs a column`);
  }
  for (const column of correlation?.columns ?? []) needColumn(column, NUMBERS);

  const { groups, measures: measured } = sliceOutputIds(slice);
  const outputs = [...groups, ...measured];
  // A repeat is an id first seen at an earlier place: in month, revenue, month the last has place
  // 2 but index 0. Only the first repeat is named.
  const twice = outputs.find((id, place) => outputs.indexOf(id) < place);
  if (twice !== undefined) misfits.push(`two of its columns are named "${twice}"; give one of them another name`);
  for (const { by } of order) {
    if (!outputs.includes(by)) misfits.push(`order refers to "${by}"; use one of: ${outputs.join(', ')}`);
  }
  return misfits;
}
