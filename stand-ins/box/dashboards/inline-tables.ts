/*
 * Takes tables written inside a dashboard out of it and turns them into datasets.
 * `takeInlineTables` checks each table, settles the column types, converts the cells and leaves a
 * reference under the id that the dashboard used. Faults are collected rather than thrown, so one
 * call can report many. `renameTables` comes later, on the checked spec, and swaps those ids for
 * the ones that `datasetOf` computed.
 */
import { createHash } from 'node:crypto';
import type { ArtifactRecordColumn } from '../../../src/contract/artifacts.ts';
import { asJsonObject, isJsonObject, type JsonObject } from '../../../src/contract/json-object.ts';
import { amountColumn, isBlankAmount } from '../../../src/dashboard-spec/tables/amounts.ts';
import { checkRowWidths } from '../../../src/dashboard-spec/tables/table-shape.ts';
import { type InlineDataset, inlineDatasetSchema } from '../../../src/dashboard-spec/version-2/inline-dataset.ts';
import { INLINE_DATASET_MAX_TABLES } from '../../../src/dashboard-spec/vocabulary.ts';
import { type Dataset, FIRST_DATASET_VERSION } from './stored-datasets.ts';
import type { Cell } from './table.ts';
import { DAY, MOMENT, typedCell } from './typed-cells.ts';

type WrittenCell = InlineDataset['rows'][number][number];
type ColumnType = ArtifactRecordColumn['type'];

interface InlineTables {
  /** The dashboard with a reference in place of each table that it brought along. */
  readonly spec: JsonObject;
  /** By the ids that the dashboard gives them. */
  readonly tables: ReadonlyMap<string, Dataset>;
  /** The columns of those that can't become datasets, as far as they can be read: the rest is checked all the same. */
  readonly faulty: ReadonlyMap<string, ArtifactRecordColumn[] | null>;
  readonly errors: readonly string[];
}

/** Makes datasets of the tables that stand in a dashboard themselves. */
export function takeInlineTables(spec: JsonObject, personId: string): InlineTables {
  const tables = new Map<string, Dataset>();
  const faulty = new Map<string, ArtifactRecordColumn[] | null>();
  const errors: string[] = [];
  const written: unknown = spec.datasets;
  if (!Array.isArray(written)) return { spec, tables, faulty, errors };
  // Either key is enough, so a half-written table is reported as a faulty table and not passed on
  // as a reference.
  const isTable = (dataset: unknown) => isJsonObject(dataset) && ('rows' in dataset || 'columns' in dataset);
  const count = written.filter(isTable).length;
  if (count > INLINE_DATASET_MAX_TABLES) {
    // The tables are still read after this, so their own faults are reported as well.
    errors.push(`datasets: ${count} inline tables, at most ${INLINE_DATASET_MAX_TABLES} go into one call`);
  }
  const datasets = written.map((given: unknown, index) => {
    if (!isTable(given)) return given;
    const read = inlineDatasetSchema.safeParse(given);
    if (!read.success) {
      for (const { path, message } of read.error.issues) {
        errors.push(`${['datasets', index, ...path].join('.')}: ${message}`);
      }
      const { id } = asJsonObject(given);
      // Without a usable id the table goes by its place, such as `datasets[0]`.
      const name = typeof id === 'string' && id !== '' ? id : `datasets[${index}]`;
      faulty.set(name, null);
      // A reference stands in even for a faulty table, so places in the list don't shift and
      // slices still have something to point to.
      return { id: name, version: FIRST_DATASET_VERSION };
    }
    const { id, title, origin, sources } = read.data;
    const columns = columnsOf(read.data);
    const faults = [...shapeFaults(read.data), ...cellFaults(read.data, columns)];
    for (const fault of faults) errors.push(`datasets[${index}] ("${id}"): ${fault}`);
    if (faults.length === 0) tables.set(id, datasetOf(read.data, columns, personId));
    else faulty.set(id, columns);
    // Keeps the id that the dashboard gave, because its slices still use it.
    return { id, version: FIRST_DATASET_VERSION, title, origin, ...(sources && { sources }) };
  });
  return { spec: { ...spec, datasets }, tables, faulty, errors };
}

const isBlank = (cell: WrittenCell | undefined) =>
  cell === null || cell === undefined || (typeof cell === 'string' && isBlankAmount(cell));

/** A column whose type isn't given gets that of its cells. */
export function columnsOf({ columns, rows }: Pick<InlineDataset, 'columns' | 'rows'>): ArtifactRecordColumn[] {
  return columns.map(({ name, type }, place) => ({ name, type: type ?? typeOf(rows.map((row) => row[place])) }));
}

/** What all the cells are that say something. */
function typeOf(cells: readonly (WrittenCell | undefined)[]): ColumnType {
  const filled = cells.filter((cell) => cell !== undefined && !isBlank(cell));
  // `every` is true of an empty list, so without the length check a column of blanks would count
  // as boolean.
  const areAll = (test: (cell: WrittenCell | undefined) => boolean) => filled.length > 0 && filled.every(test);
  if (areAll((cell) => typeof cell === 'boolean')) return 'boolean';
  // Goes before the test for numbers, which whole numbers would pass too: 1 and 2 give integer, 1
  // and 2.5 give number.
  if (areAll(Number.isInteger)) return 'integer';
  if (areAll((cell) => typeof cell === 'number')) return 'number';
  // The pattern checks how the text looks, and `fits` whether it can be read as a date at all.
  if (areAll((cell) => DAY.test(String(cell)) && fits('date', cell))) return 'date';
  if (areAll((cell) => MOMENT.test(String(cell)) && fits('timestamp', cell))) return 'timestamp';
  // Texts such as «1,5 млн ₽» are numbers, a code of digits alone is none.
  if (filled.some((cell) => typeof cell === 'boolean')) return 'string';
  const amounts = amountColumn({ t: 'text' }, filled as Cell[]);
  return amounts.ok && amounts.converted ? 'number' : 'string';
}

/**
 * An empty cell fits every type; for others, null from `typedCell` means that the cell can't be
 * read as that type.
 */
const fits = (type: ColumnType, cell: WrittenCell | undefined) =>
  cell === null || cell === undefined || typedCell(type, cell) !== null;

function shapeFaults({ columns, rows }: InlineDataset): string[] {
  const faults: string[] = [];
  const names = columns.map(({ name }) => name);
  // A name is repeated if it first occurs at an earlier place: in a, b, a the third has index 0,
  // below 2.
  const twice = names.find((name, place) => names.indexOf(name) < place);
  if (twice !== undefined) faults.push(`two columns are named "${twice}"`);
  checkRowWidths(rows, columns.length, '', faults);
  return faults;
}

/** The first cell of each column that isn't of its type. */
function cellFaults({ rows }: InlineDataset, columns: readonly ArtifactRecordColumn[]): string[] {
  return columns.flatMap(({ name, type }, place) => {
    // Blank cells are passed over, whatever the type. The row number in the message counts from
    // zero.
    const found = rows.findIndex((row) => !isBlank(row[place]) && !fits(type, row[place]));
    if (found < 0) return [];
    return `rows[${found}] has ${JSON.stringify(rows[found]?.[place])} in column "${name}", which is of type ${type}`;
  });
}

export const typedRows = ({ rows }: Pick<InlineDataset, 'rows'>, columns: readonly ArtifactRecordColumn[]): Cell[][] =>
  rows.map((row) =>
    columns.map(({ type }, place) => {
      const cell = row[place] ?? null;
      // A blank text becomes null in a typed column, but in a string column it goes to `typedCell`
      // like other text.
      return cell === null || (type !== 'string' && isBlank(cell)) ? null : typedCell(type, cell);
    }),
  );

/** The same table sent again is the same dataset. */
function datasetOf(table: InlineDataset, columns: ArtifactRecordColumn[], personId: string): Dataset {
  const { title, origin } = table;
  const rows = typedRows(table, columns);
  // The person is part of the content, so the same table sent by two people gives two datasets.
  // Cells go in after conversion, along with the settled column types.
  const content = JSON.stringify([personId, table.id, title, origin, columns, rows]);
  const digest = createHash('sha256').update(content).digest('hex');
  const id = `ds_${digest.slice(0, 24)}`;
  const madeOf = { steps: [], code: { cells: [], mappers: [], sql: null } };
  return { id, version: FIRST_DATASET_VERSION, title, origin, columns, rows, ...madeOf };
}

/** The checked dashboard, with the ids that its tables have got. */
export function renameTables<Spec extends { datasets: { id: string }[]; slices: Record<string, { dataset: string }> }>(
  spec: Spec,
  tables: ReadonlyMap<string, Pick<Dataset, 'id'>>,
): Spec {
  // Ids that aren't among the tables stay as they are. Datasets and slices go through the same
  // function, so a slice keeps pointing to its dataset.
  const idOf = (id: string) => tables.get(id)?.id ?? id;
  const slices = Object.entries(spec.slices).map(([name, slice]) => [name, { ...slice, dataset: idOf(slice.dataset) }]);
  return {
    ...spec,
    datasets: spec.datasets.map((dataset) => ({ ...dataset, id: idOf(dataset.id) })),
    slices: Object.fromEntries(slices),
  };
}
