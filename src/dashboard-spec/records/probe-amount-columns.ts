/*
 * Finds out with a single query whether the cells of several text columns read as amounts. The
 * names are narrowed to visible text columns, the filters become one WHERE clause, and the one row
 * that comes back is cut into a profile for each column asked for.
 */
import type { SliceFilter } from '../slices/slice.ts';
import { type AmountProfile, amountProbeSql, PROBE_CELLS, readAmountProfile } from './amounts-sql.ts';
import { datasetFromSql, type QueriedDataset, type QueryPort, sqlIdentifier, visibleColumns } from './records-sql.ts';
import { SliceFilterSql } from './slice-filter-sql.ts';

interface ProbeOptions<Signal> {
  /** Only these rows are looked at. */
  readonly filter?: readonly SliceFilter[];
  readonly signal?: Signal | undefined;
}

/** What the columns of texts among the named ones hold; null where a filter doesn't fit the dataset. */
export async function probeAmountColumns<Signal>(
  port: QueryPort<Signal>,
  dataset: QueriedDataset,
  names: readonly string[],
  { filter = [], signal }: ProbeOptions<Signal> = {},
): Promise<ReadonlyMap<string, AmountProfile> | null> {
  const texts = new Set(visibleColumns(dataset).flatMap(({ name, type }) => (type === 'string' ? [name] : [])));
  const asked = [...new Set(names)].filter((name) => texts.has(name));
  // This comes before the filters are compiled, so with no text column to ask for, even an unfit
  // filter gives an empty map and not null.
  if (asked.length === 0) return new Map();
  const compiler = new SliceFilterSql(dataset.columns);
  const conditions = filter.map((one, place) => compiler.compile(one, `filter[${place}]`));
  if (compiler.errors.length > 0) return null;

  const probes = asked.flatMap((name) => amountProbeSql(sqlIdentifier(name)));
  const where = conditions.length > 0 ? ` WHERE ${conditions.join(' AND ')}` : '';
  const sql = `SELECT ${probes.join(', ')} FROM ${datasetFromSql(dataset)}${where}`;
  const [cells = []] = await port.query(sql, compiler.params, signal);
  // The probes were laid out in the order of `asked`, four to a column, so the column at place 1
  // owns cells 4 to 7.
  const profileAt = (place: number) => readAmountProfile(cells.slice(place * PROBE_CELLS, (place + 1) * PROBE_CELLS));
  return new Map(asked.map((name, place) => [name, profileAt(place)]));
}
