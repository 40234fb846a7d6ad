/*
 * Serves rows already held in memory through the same asynchronous page and position calls as
 * other record sources. A request first turns the sort into a list of row keys, then slices that
 * list or searches it; the rows themselves are never moved. Cells become comparable values once
 * per sort, and the latest key list is shared by later requests.
 */
import type { Cell } from '../../../dashboard-spec/slices/slice-results.ts';
import type { Semantic } from '../../../dashboard-spec/spec-fields.ts';
import { amountColumn, parseAmount } from '../../../dashboard-spec/tables/amounts.ts';
import { NUMERIC_SEMANTIC_TYPES } from '../../../dashboard-spec/vocabulary.ts';
import { parseDate } from '../formatting/dates.ts';
import type { Arrangement, RecordsSource, TableColumn } from './records-source.ts';
import { sortInPieces } from './sort-in-pieces.ts';

type Sort = NonNullable<Arrangement['sort']>;
type SortValue = number | string | null;

const collator = new Intl.Collator('ru', { numeric: true });

/** Rows that the page itself holds. The key of each is its place among them. */
export function clientRows(columns: readonly TableColumn[], rows: readonly (readonly Cell[])[]): RecordsSource {
  const given = [...rows.keys()];
  /** Of the latest sort: all pages of a table come from one arrangement. */
  let latest: { readonly sort: Sort; readonly keys: Promise<readonly number[]> } | null = null;

  const arranged = async ({ sort }: Arrangement): Promise<readonly number[]> => {
    // Without a sort, or with an unknown column, the search gives -1 and `column` is undefined,
    // which leads to the given order.
    const place = columns.findIndex(({ id }) => id === sort?.column);
    const column = columns[place];
    if (!sort || !column) return given;
    // The promise is stored before it settles, so requests for the same sort share one run.
    // Direction and column are compared by value, because callers may pass a fresh sort object.
    if (latest?.sort.column !== sort.column || latest.sort.direction !== sort.direction) {
      const cells = rows.map((row) => row[place] ?? null);
      latest = { sort, keys: sortedKeys(sortValues(column.semantic, cells), sort) };
    }
    return latest.keys;
  };

  return {
    columns,
    async page({ offset, limit, sort }) {
      const keys = (await arranged({ sort })).slice(offset, offset + limit);
      return { rows: keys.map((key) => ({ key, cells: rows[key]! })), total: rows.length };
    },
    async position(key, arrangement) {
      const position = (await arranged(arrangement)).indexOf(key);
      return position < 0 ? null : position;
    },
  };
}

/** What is missing stands last in both directions; equal values keep their order. */
async function sortedKeys(values: readonly SortValue[], { direction }: Sort): Promise<readonly number[]> {
  // Flipping the comparison keeps ties at zero. For [1, 2, 1, 2] descending gives keys [1, 3, 0,
  // 2], where reversing the ascending list would give [3, 1, 2, 0].
  const sign = direction === 'asc' ? 1 : -1;
  const known: number[] = [];
  const missing: number[] = [];
  for (const [key, value] of values.entries()) (value === null ? missing : known).push(key);
  return [...(await sortInPieces(known, (one, other) => sign * compare(values[one]!, values[other]!))), ...missing];
}

const compare = (one: number | string, other: number | string) =>
  typeof one === 'number' && typeof other === 'number' ? one - other : collator.compare(String(one), String(other));

function sortValues(declared: Semantic, cells: readonly Cell[]): readonly SortValue[] {
  // Amounts are tried first, even in a text column, so '950 ₽' sorts below '1 200 ₽' by value.
  // Only when nothing was converted does the declared type decide.
  const read = amountColumn(declared, cells);
  if (read.ok && read.converted) return read.cells.map(finite);
  if (declared.t === 'date') return cells.map((cell) => finite(parseDate(cell)?.getTime() ?? null));
  if (!NUMERIC_SEMANTIC_TYPES.has(declared.t)) return cells.map((cell) => (cell === null ? null : String(cell)));
  return cells.map((cell) => finite(typeof cell === 'string' ? (parseAmount(cell)?.value ?? null) : cell));
}

const finite = (cell: Cell) => (typeof cell === 'number' && Number.isFinite(cell) ? cell : null);
