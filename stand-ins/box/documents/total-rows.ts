import { isTotalLabel } from '../../../src/dashboard-spec/charts/chart-labels.ts';
import type { CsvTable } from './read-csv.ts';

export interface TotalRows {
  /** The last rows of the file, where they sum up the others: among these, every sum would be twice the truth. */
  readonly totals: CsvTable['rows'];
}

const FIGURE = /^[\d\s.,%+−–-]*$/;
const isTotal = (row: readonly string[]) => isTotalLabel(row.find((cell) => !FIGURE.test(cell)) ?? '');

export function setTotalsApart<Table extends CsvTable>(table: Table): Table & TotalRows {
  const { rows } = table;
  const end = rows.findLastIndex((row) => !isTotal(row)) + 1;
  // A table of nothing but totals has no others that they sum up.
  return end === 0 ? { ...table, totals: [] } : { ...table, rows: rows.slice(0, end), totals: rows.slice(end) };
}
