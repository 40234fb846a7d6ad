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

const RECORDS_PAGE_LIMIT = 1000;

/** The place of a row in its table. No visible column can bear this name. */
const ROW_KEY_SQL = sqlIdentifier('__orvanta_row');

export const visibleColumns = ({ columns }: QueriedDataset) => columns.filter(({ name }) => !name.startsWith('_'));

export const datasetFromSql = ({ table }: QueriedDataset) => sqlIdentifier(table);

/** Counts the rows itself: a column of the dataset may hide the engine's `rowid`. */
const keyedRowsSql = (dataset: QueriedDataset) =>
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

type RecordsSort = NonNullable<RecordsArrangement['order']>;

/** Equal rows keep the order of the table. */
function recordsOrderSql(dataset: QueriedDataset, sort: RecordsSort, amountColumns: ReadonlySet<string>): string {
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

const orderTable = ({ table }: QueriedDataset) => sqlIdentifier(`${table} in order`);

/** Keeps the place of each row under a sort. Large tables are sorted once for all their pages. */
export const arrangeSql = (dataset: QueriedDataset, sort: RecordsSort, amountColumns: ReadonlySet<string>) =>
  `CREATE OR REPLACE TEMP TABLE ${orderTable(dataset)} AS SELECT ${ROW_KEY_SQL},
   CAST(row_number() OVER (${recordsOrderSql(dataset, sort, amountColumns)}) - 1 AS DOUBLE) AS place
   ${keyedRowsSql(dataset)}`;

/** Asks at which place a row stands in the order that is kept. */
export const positionSql = (dataset: QueriedDataset) =>
  `SELECT place FROM ${orderTable(dataset)} WHERE ${ROW_KEY_SQL} = ?`;

export interface RecordsSlice {
  readonly offset: number;
  readonly limit: number;
}

/** Asks for the key of each row and its visible cells: in the order that is kept, or in the table's own. */
export function recordsPageSql(dataset: QueriedDataset, { offset, limit }: RecordsSlice, isArranged: boolean): string {
  const from = Math.max(0, Math.floor(offset));
  const length = Math.min(Math.max(0, Math.floor(limit)), RECORDS_PAGE_LIMIT);
  const selected = [ROW_KEY_SQL, ...visibleColumns(dataset).map(({ name }) => sqlIdentifier(name))].join(', ');
  const rows = `SELECT ${selected} ${keyedRowsSql(dataset)}`;
  if (!isArranged) return `${rows} ORDER BY ${ROW_KEY_SQL} LIMIT ${length} OFFSET ${from}`;
  const places = `SELECT * FROM ${orderTable(dataset)} WHERE place >= ${from} AND place < ${from + length}`;
  return `${rows} JOIN (${places}) USING (${ROW_KEY_SQL}) ORDER BY place`;
}
