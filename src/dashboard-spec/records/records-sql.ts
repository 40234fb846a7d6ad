import type { DatasetColumnType } from '../vocabulary.ts';
import { amountOrderSql, amountProbeSql, holdsAmounts, PROBE_CELLS, readAmountProfile } from './amounts-sql.ts';
import type { RecordsArrangement } from './record-requests.ts';

// How an exported page reads the rows it carries: each dataset is a table of the page's own engine.

export const sqlIdentifier = (name: string) => `"${name.replaceAll('"', '""')}"`;

export interface QueriedDataset {
  readonly columns: readonly { readonly name: string; readonly type: DatasetColumnType }[];
  readonly table: string;
}

export interface QueryPort<Signal> {
  /** Answers with the cells of each row, in the order of the selection. */
  query(sql: string, params: readonly unknown[], signal?: Signal): Promise<readonly (readonly unknown[])[]>;
}

export const RECORDS_PAGE_LIMIT = 1000;

/** The place of a row in its table. No visible column can bear this name. */
export const ROW_KEY_SQL = sqlIdentifier('__orvanta_row');

export const visibleColumns = ({ columns }: QueriedDataset) => columns.filter(({ name }) => !name.startsWith('_'));

export const datasetFromSql = ({ table }: QueriedDataset) => sqlIdentifier(table);

/** Counts the rows itself: a column of the dataset may hide the engine's `rowid`. */
export const keyedRowsSql = (dataset: QueriedDataset) =>
  `FROM (SELECT *, CAST(row_number() OVER () - 1 AS DOUBLE) AS ${ROW_KEY_SQL} FROM ${datasetFromSql(dataset)})`;

/** Of the columns asked for, those whose texts are amounts. */
export async function findAmountColumns<Signal>(
  port: QueryPort<Signal>,
  dataset: QueriedDataset,
  names: readonly string[],
  signal?: Signal,
): Promise<ReadonlySet<string>> {
  const texts = new Set(visibleColumns(dataset).flatMap(({ name, type }) => (type === 'string' ? [name] : [])));
  const asked = [...new Set(names)].filter((name) => texts.has(name));
  if (asked.length === 0) return new Set();
  const probes = asked.flatMap((name) => amountProbeSql(sqlIdentifier(name)));
  const [cells = []] = await port.query(`SELECT ${probes.join(', ')} FROM ${datasetFromSql(dataset)}`, [], signal);
  const profileAt = (place: number) => readAmountProfile(cells.slice(place * PROBE_CELLS, (place + 1) * PROBE_CELLS));
  return new Set(asked.filter((_, place) => holdsAmounts(profileAt(place))));
}

export type RecordsSort = RecordsArrangement['order'];

/** Equal rows keep the order of the table. */
export function recordsOrderSql(
  dataset: QueriedDataset,
  sort: RecordsSort,
  amountColumns: ReadonlySet<string>,
): string {
  if (!sort) return `ORDER BY ${ROW_KEY_SQL}`;
  if (!visibleColumns(dataset).some(({ name }) => name === sort.column)) {
    throw new Error(`Column "${sort.column}" is not in the dataset`);
  }
  const column = sqlIdentifier(sort.column);
  const direction = sort.direction === 'desc' ? 'DESC' : 'ASC';
  const terms = amountColumns.has(sort.column)
    ? amountOrderSql(column, direction)
    : `${column} ${direction} NULLS LAST`;
  return `ORDER BY ${terms}, ${ROW_KEY_SQL}`;
}

/** Asks at which place a row stands when the table is sorted. */
export function positionSql(
  dataset: QueriedDataset,
  rowKey: number,
  sort: RecordsSort,
  amountColumns: ReadonlySet<string>,
) {
  const order = recordsOrderSql(dataset, sort, amountColumns);
  const places = `SELECT ${ROW_KEY_SQL}, row_number() OVER (${order}) - 1 AS pos ${keyedRowsSql(dataset)}`;
  return { sql: `SELECT CAST(pos AS DOUBLE) FROM (${places}) WHERE ${ROW_KEY_SQL} = ?`, params: [rowKey] };
}
