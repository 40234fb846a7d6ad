import type { DatasetColumnType } from '../vocabulary.ts';
import { amountOrderSql } from './amounts-sql.ts';
import type { RecordFilter, RecordsArrangement } from './record-requests.ts';

// How an exported page reads the rows it carries: each dataset is a table of the page's own engine.

export const sqlIdentifier = (name: string) => `"${name.replaceAll('"', '""')}"`;

export interface QueriedColumn {
  readonly name: string;
  readonly type: DatasetColumnType;
}

export interface QueriedDataset {
  readonly columns: readonly QueriedColumn[];
  readonly table: string;
}

export interface QueryPort<Signal> {
  /** Answers with the cells of each row, in the order of the selection. */
  query(sql: string, params: readonly unknown[], signal?: Signal): Promise<readonly (readonly unknown[])[]>;
}

interface Statement {
  readonly sql: string;
  readonly params: readonly unknown[];
}

type WithoutColumn<Filter> = Filter extends unknown ? Omit<Filter, 'column'> : never;
export type RecordsFilters = ReadonlyMap<string, WithoutColumn<RecordFilter>>;

export interface RecordsArranged {
  readonly sort: RecordsArrangement['order'];
  /** By the column that each is for. */
  readonly filters: RecordsFilters;
}

const RECORDS_PAGE_LIMIT = 1000;
const CATEGORIES_LIMIT = 1000;

/** The place of a row in its table. No visible column can bear this name. */
const ROW_KEY_SQL = sqlIdentifier('__orvanta_row');

export const visibleColumns = ({ columns }: Pick<QueriedDataset, 'columns'>) =>
  columns.filter(({ name }) => !name.startsWith('_'));

function findColumn(dataset: QueriedDataset, name: string): QueriedColumn {
  const column = visibleColumns(dataset).find((one) => one.name === name);
  if (!column) throw new Error(`Column "${name}" is not in the dataset`);
  return column;
}

export const datasetFromSql = ({ table }: QueriedDataset) => sqlIdentifier(table);

/** Counts the rows itself: a column of the dataset may hide the engine's `rowid`. */
const keyedRowsSql = (dataset: QueriedDataset) =>
  `FROM (SELECT *, CAST(row_number() OVER () - 1 AS DOUBLE) AS ${ROW_KEY_SQL} FROM ${datasetFromSql(dataset)})`;

/** Equal rows keep the order of the table. */
function recordsOrderSql(dataset: QueriedDataset, sort: RecordsArranged['sort'], byAmount: boolean): string {
  if (!sort) return `ORDER BY ${ROW_KEY_SQL}`;
  const column = sqlIdentifier(findColumn(dataset, sort.column).name);
  const direction = sort.direction === 'desc' ? 'DESC' : 'ASC';
  const terms = byAmount ? amountOrderSql(column, direction) : `${column} ${direction} NULLS LAST`;
  return `ORDER BY ${terms}, ${ROW_KEY_SQL}`;
}

function recordsWhereSql(dataset: QueriedDataset, filters: RecordsFilters): Statement {
  const conditions = [...filters].flatMap(([name, filter]) => conditionsOf(findColumn(dataset, name), filter));
  const sql = conditions.length > 0 ? `WHERE ${conditions.map((one) => one.sql).join(' AND ')}` : '';
  return { sql, params: conditions.flatMap(({ params }) => params) };
}

const DAY = /^\d{4}-\d{2}-\d{2}$/;

function conditionsOf({ name, type }: QueriedColumn, filter: WithoutColumn<RecordFilter>): readonly Statement[] {
  const column = sqlIdentifier(name);
  const text = `CAST(${column} AS VARCHAR)`;
  const unlessNull = (bound: string | number | null, sql: string) =>
    bound === null ? [] : [{ sql: `${column} ${sql}`, params: [bound] }];
  switch (filter.kind) {
    case 'text': {
      const query = filter.query.trim();
      return query ? [{ sql: `strpos(lower(${text}), lower(?)) > 0`, params: [query] }] : [];
    }
    case 'category': {
      const { values } = filter;
      const places = values.map(() => '?').join(', ');
      return values.length > 0 ? [{ sql: `coalesce(${text}, '') IN (${places})`, params: values }] : [];
    }
    case 'number':
      if (type !== 'integer' && type !== 'number') throw new Error(`Column "${name}" is not numeric`);
      return [...unlessNull(filter.min, '>= ?'), ...unlessNull(filter.max, '<= ?')];
    case 'date': {
      if (type !== 'date' && type !== 'timestamp') throw new Error(`Column "${name}" is not a date`);
      const { from, to } = filter;
      const wrong = [from, to].find((day) => day !== null && !DAY.test(day));
      if (wrong !== undefined) throw new Error(`"${wrong}" is not a YYYY-MM-DD day`);
      // The last day counts as a whole.
      return [...unlessNull(from, '>= CAST(? AS DATE)'), ...unlessNull(to, '< CAST(? AS DATE) + INTERVAL 1 DAY')];
    }
  }
}

const orderTable = ({ table }: QueriedDataset) => sqlIdentifier(`${table} in order`);

/** Keeps the place of each chosen row under a sort. Large tables are sorted once for all their pages. */
export function arrangeSql(dataset: QueriedDataset, { sort, filters }: RecordsArranged, byAmount: boolean): Statement {
  const where = recordsWhereSql(dataset, filters);
  const sql = `CREATE OR REPLACE TEMP TABLE ${orderTable(dataset)} AS SELECT ${ROW_KEY_SQL},
   CAST(row_number() OVER (${recordsOrderSql(dataset, sort, byAmount)}) - 1 AS DOUBLE) AS place
   ${keyedRowsSql(dataset)} ${where.sql}`;
  return { sql, params: where.params };
}

/** Asks at which place a row stands in the order that is kept. */
export const positionSql = (dataset: QueriedDataset) =>
  `SELECT place FROM ${orderTable(dataset)} WHERE ${ROW_KEY_SQL} = ?`;

/** Counts the rows that are kept in order, or those of the table. */
export const totalSql = (dataset: QueriedDataset, isArranged: boolean) =>
  `SELECT CAST(count(*) AS DOUBLE) FROM ${isArranged ? orderTable(dataset) : datasetFromSql(dataset)}`;

/** Asks for the different values of a column; an empty cell counts as an empty text. */
export function categoriesSql(dataset: QueriedDataset, name: string): string {
  const value = `coalesce(CAST(${sqlIdentifier(findColumn(dataset, name).name)} AS VARCHAR), '')`;
  return `SELECT DISTINCT ${value} AS v FROM ${datasetFromSql(dataset)} ORDER BY v LIMIT ${CATEGORIES_LIMIT}`;
}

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
