/*
 * Fills the box's storage with example files, datasets and dashboards. A table is first written
 * out as a CSV file of the person, then stored as a dataset that points to that file. Dashboards
 * take the path of reading, counting and saving, and a fault on the way throws, so a wrong example
 * stops the setup.
 */
import type { JsonObject } from '../../../src/contract/json-object.ts';
import type { BoxParts } from '../box-parts.ts';
import { createStoredFiles } from '../files/stored-files.ts';
import { countDashboard, NOTHING_TO_COUNT } from './count-dashboard.ts';
import { atOnce } from './in-steps.ts';
import { readDraft } from './read-draft.ts';
import { createStoredDashboards } from './stored-dashboards.ts';
import { addDataset, FIRST_DATASET_VERSION } from './stored-datasets.ts';
import type { Cell, Table } from './table.ts';

/** A CSV file of a person's library. */
export function addTableFile(parts: BoxParts, personId: string, fileName: string, { columns, rows }: Table) {
  const files = createStoredFiles(parts);
  const csv = [columns.map(({ name }) => name), ...rows].map((row) => `${row.map(csvCell).join(',')}\n`).join('');
  const { fileId } = files.add(personId, fileName, Buffer.from(csv));
  const file = files.find(personId, fileId)!;
  files.keep(file);
  return file;
}

/**
 * A cell with a comma, quote or line feed is quoted and its quotes doubled: `a "b"` becomes `"a
 * ""b"""`. Null passes through as it is, and `join` then writes it as an empty field.
 */
const csvCell = (cell: Cell) => (/[",\n]/.test(String(cell)) ? `"${String(cell).replaceAll('"', '""')}"` : cell);

/** What the box has made of a file. */
export const madeOfFiles = {
  version: FIRST_DATASET_VERSION,
  origin: 'file' as const,
  steps: [{ kind: 'step' as const, text: 'Даты и числа прочитаны как даты и числа', by: 'code' as const }],
  code: { cells: [], mappers: [], sql: null },
};

/** A file of the person's library, and the dataset that was made of it. */
export function addTable(
  parts: BoxParts,
  personId: string,
  { id, title, fileName, table }: Record<'id' | 'title' | 'fileName', string> & { readonly table: Table },
): void {
  // The file has to exist first, because the dataset records its id.
  const file = addTableFile(parts, personId, fileName, table);
  addDataset(parts.database, personId, { id, title, ...madeOfFiles, ...table }, [file.id]);
}

/** A dashboard with these versions, as if a chat had made them. */
export function addDashboard({ database }: BoxParts, personId: string, ...specs: readonly JsonObject[]): void {
  const dashboards = createStoredDashboards(database);
  let dashboard = null;
  for (const spec of specs) {
    const read = readDraft(database, personId, { spec }, null);
    if (!read.ok) throw new Error(`An example is wrong: ${JSON.stringify(read.errors)}`);
    const { draft } = read;
    for (const dataset of draft.datasets ? draft.brought : []) addDataset(database, personId, dataset);
    const { sliceResults, errors, notes } = draft.datasets ? atOnce(countDashboard(draft)) : NOTHING_TO_COUNT;
    // Notes count as faults here too, so an example has to pass without a single remark.
    const faults = [...read.faults, ...errors, ...notes];
    if (faults.length > 0) throw new Error(`An example is wrong: ${JSON.stringify(faults)}`);
    // Each save receives the dashboard that the save before returned, and null the first time. The
    // order of the specs is therefore the order of the versions.
    dashboard = dashboards.save(personId, dashboard, { spec: draft.spec, sliceResults });
  }
}
