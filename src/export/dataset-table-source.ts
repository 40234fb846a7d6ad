import {
  arrangeSql,
  datasetFromSql,
  findAmountColumns,
  positionSql,
  type QueriedDataset,
  recordsPageSql,
  visibleColumns,
} from '../dashboard-spec/records/records-sql.ts';
import type { Semantic } from '../dashboard-spec/spec-fields.ts';
import type { DatasetColumnType } from '../dashboard-spec/vocabulary.ts';
import type { Arrangement, RecordsSource } from '../renderer/dashboards/data/records-source.ts';
import { limitRunning } from '../shared/limit-running.ts';
import type { EnginePort } from './engine/query-port.ts';

const SEMANTICS: Record<DatasetColumnType, Semantic> = {
  integer: { t: 'number' },
  number: { t: 'number' },
  date: { t: 'date', grain: 'day' },
  boolean: { t: 'category' },
  string: { t: 'text' },
  timestamp: { t: 'text' },
};

/** The rows of one embedded dataset. */
export function datasetTableSource(port: EnginePort, dataset: QueriedDataset): RecordsSource {
  /** The engine keeps one order at a time, which nobody may change while a page of it is read. */
  const inTurn = limitRunning(1);
  let arranged: Arrangement['sort'] = null;
  const amounts = new Map<string, ReadonlySet<string>>();

  const arrange = async (sort: NonNullable<Arrangement['sort']>) => {
    if (arranged?.column === sort.column && arranged.direction === sort.direction) return;
    const amountColumns = amounts.get(sort.column) ?? (await findAmountColumns(port, dataset, [sort.column]));
    amounts.set(sort.column, amountColumns);
    arranged = null;
    await port.query(arrangeSql(dataset, sort, amountColumns), []);
    arranged = sort;
  };

  return {
    columns: visibleColumns(dataset).map(({ name, type }) => ({ id: name, title: name, semantic: SEMANTICS[type] })),
    page: ({ sort, ...slice }) =>
      inTurn(async () => {
        if (sort) await arrange(sort);
        const rows = await port.query(recordsPageSql(dataset, slice, sort !== null), []);
        const [[total] = []] = await port.query(`SELECT count(*) FROM ${datasetFromSql(dataset)}`, []);
        return { rows: rows.map(([key, ...cells]) => ({ key: Number(key), cells })), total: Number(total) };
      }),
    position: (key, { sort }) =>
      inTurn(async () => {
        // The key of a row is its place in the table.
        if (!sort) return key;
        await arrange(sort);
        const [[place] = []] = await port.query(positionSql(dataset), [key]);
        return typeof place === 'number' ? place : null;
      }),
  };
}
