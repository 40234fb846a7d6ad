import { limitRunning } from '../../shared/limit-running.ts';
import type { Cell } from '../slices/slice-results.ts';
import { holdsAmounts } from './amounts-sql.ts';
import { probeAmountColumns } from './probe-amount-columns.ts';
import {
  arrangeSql,
  categoriesSql,
  positionSql,
  type QueriedDataset,
  type QueryPort,
  type RecordsArranged,
  type RecordsSlice,
  recordsPageSql,
  totalSql,
  visibleColumns,
} from './records-sql.ts';

const collator = new Intl.Collator('ru', { numeric: true });

/** Pages through the rows of one table of an SQL engine. */
export function engineRecordsSource<Signal>(port: QueryPort<Signal>, dataset: QueriedDataset) {
  /** The engine keeps one order at a time, which nobody may change while a page of it is read. */
  const inTurn = limitRunning(1);
  let kept = '';
  const amounts = new Map<string, boolean>();

  const findAmounts = async (name: string, signal?: Signal) => {
    const profile = (await probeAmountColumns(port, dataset, [name], { signal }))?.get(name);
    return profile !== undefined && holdsAmounts(profile);
  };

  /** Whether the rows are asked for in another order than the table's own, or not all of them. */
  const arrange = async ({ sort, filters }: RecordsArranged, signal?: Signal): Promise<boolean> => {
    if (!sort && filters.size === 0) return false;
    const wanted = JSON.stringify([sort?.column, sort?.direction, ...filters]);
    if (kept === wanted) return true;
    const byAmount = sort !== null && (amounts.get(sort.column) ?? (await findAmounts(sort.column, signal)));
    if (sort) amounts.set(sort.column, byAmount);
    const { sql, params } = arrangeSql(dataset, { sort, filters }, byAmount);
    kept = '';
    await port.query(sql, params, signal);
    kept = wanted;
    return true;
  };

  return {
    columns: visibleColumns(dataset),
    page: ({ offset, limit, ...arranged }: RecordsArranged & RecordsSlice, signal?: Signal) =>
      inTurn(async () => {
        const isArranged = await arrange(arranged, signal);
        const rows = await port.query(recordsPageSql(dataset, { offset, limit }, isArranged), [], signal);
        const [[total] = []] = await port.query(totalSql(dataset, isArranged), [], signal);
        return {
          rows: rows.map(([key, ...cells]) => ({ key: Number(key), cells: cells as readonly Cell[] })),
          total: Number(total ?? 0),
        };
      }),
    /** The different values of a column, as texts. */
    async categories(column: string, signal?: Signal): Promise<readonly string[]> {
      const found = await port.query(categoriesSql(dataset, column), [], signal);
      return found.map(([value]) => String(value ?? '')).sort(collator.compare);
    },
    position: (key: number, arranged: RecordsArranged, signal?: Signal) =>
      inTurn(async () => {
        // The key of a row is its place in the table.
        if (!(await arrange(arranged, signal))) return key;
        const [[place] = []] = await port.query(positionSql(dataset), [key], signal);
        return typeof place === 'number' ? place : null;
      }),
  };
}
