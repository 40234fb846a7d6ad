import { isBlankAmount, parseAmount } from '../../../src/dashboard-spec/tables/amounts.ts';
import type { CsvTable } from './read-csv.ts';
import { endsGroups, isTotal } from './row-labels.ts';

export interface TotalRows {
  /** The rows that sum up others: among these, every sum would be a multiple of the truth. */
  readonly totals: CsvTable['rows'];
  /** All rows, as the file has them. */
  readonly allRows: CsvTable['rows'];
}

interface Known {
  /** Rows of nothing but sums, with no word that says so. */
  readonly sums?: CsvTable['rows'];
  /** The places of the columns with which another table begins beside the first. */
  readonly besides?: readonly number[];
}

export function setTotalsApart<Table extends CsvTable & Known>(table: Table): Table & TotalRows {
  const { rows: allRows, besides = [], sums = [] } = table;
  const known = new Set(sums);
  const hasGroups = allRows.some(endsGroups);
  const rows: (readonly string[])[] = [];
  const totals: (readonly string[])[] = [];
  const starts = [0, ...besides];
  for (const row of allRows) {
    const parts = starts.map((start, index) => row.slice(start, starts[index + 1]));
    const areTotals = parts.map((part) => isTotal(part, hasGroups));
    const only = (wanted: boolean) =>
      parts.flatMap((part, index) => (areTotals[index] === wanted ? part : part.map(() => '')));
    if (known.has(row)) totals.push(row);
    else if (!areTotals.includes(true)) rows.push(row);
    else if (only(false).every((cell) => cell === '')) totals.push(row);
    else {
      totals.push(only(true));
      rows.push(only(false));
    }
  }
  // A table of nothing but totals has no others that they sum up.
  if (rows.length === 0) return { ...table, totals: [], allRows };
  if (totals.length === 0 && sumsUp(rows)) totals.push(...rows.splice(-1));
  return { ...table, rows, totals, allRows };
}

/** Whether the last row says nothing but the sums of the others, as when somebody has only pressed «Σ». */
function sumsUp(rows: readonly (readonly string[])[]): boolean {
  const [last = [], ...others] = rows.toReversed();
  const filled = Array.from(last.keys()).filter((place) => !isBlankAmount(last[place] ?? ''));
  const isShort = filled.length < (others[0] ?? []).filter((cell) => cell !== '').length;
  if (others.length < 2 || filled.length === 0 || !isShort) return false;
  return filled.every((place) => {
    const sum = parseAmount(last[place] ?? '')?.value;
    if (sum === undefined) return false;
    const amounts = others.map((row) => parseAmount(row[place] ?? '')?.value ?? 0);
    const found = amounts.reduce((all, amount) => all + amount, 0);
    return amounts.filter((amount) => amount !== 0).length > 1 && Math.abs(found - sum) <= Math.abs(sum) * 1e-9;
  });
}
