/*
 * Fills the box with example dashboards, a separate set for each person in the database. Tables
 * and files are stored first, because a dashboard is built from the ids that its datasets have
 * got.
 */
import type { BoxParts } from '../box-parts.ts';
import { createStoredFiles } from '../files/stored-files.ts';
import { newIdentifier } from '../storage/new-identifier.ts';
import { branchesDashboard, branchReport } from './branches-dashboard.ts';
import { addDashboard, addTable, addTableFile, madeOfFiles } from './example-data.ts';
import { FIRST_VERSION_DASHBOARD } from './first-version-dashboard.ts';
import { galleryDashboard } from './gallery-dashboard.ts';
import { MONTHS_TABLE, ORDERS_TABLE, SALONS_TABLE } from './gallery-tables.ts';
import { addDataset } from './stored-datasets.ts';
import { recordsWorkbook, SHEET_NAME } from './table-files.ts';

/** Dashboards that show together all that one can hold, for everybody. */
export function addGalleryExamples(parts: BoxParts): void {
  for (const { id } of parts.database.all<{ id: string }>('SELECT id FROM people')) {
    addDashboard(parts, id, FIRST_VERSION_DASHBOARD);
    addBranches(parts, id);
    addGallery(parts, id);
  }
}

function addGallery(parts: BoxParts, personId: string): void {
  const add = (title: string, fileName: string, table: typeof ORDERS_TABLE) => {
    // The id is made here, not in the table's definition, so each person's copy is a dataset of
    // its own.
    const id = `ds_${newIdentifier()}`;
    addTable(parts, personId, { id, title, fileName, table });
    return id;
  };
  const datasets = {
    orders: add('Заказы', 'Заказы 2025.csv', ORDERS_TABLE),
    salons: add('Салоны', 'Салоны 2025.csv', SALONS_TABLE),
    months: add('Итоги по месяцам', 'Итоги по месяцам.csv', MONTHS_TABLE),
  };
  addDashboard(parts, personId, galleryDashboard(datasets));
}

/** Of three files one is left; another is in the trash, and the last has gone for good. */
function addBranches(parts: BoxParts, personId: string): void {
  const files = createStoredFiles(parts);
  // The arguments are months: April, May and June.
  const [april, may, june] = [branchReport(4), branchReport(5), branchReport(6)];
  const kept = addTableFile(parts, personId, 'Филиалы, апрель.csv', april);
  const { fileId: trashed } = files.add(personId, 'Филиалы, май.xlsx', recordsWorkbook(may));
  // The file has to be stored before it can go to the trash, and its rows still go into the
  // dataset below.
  files.trash(files.find(personId, trashed)!);
  // One entry for each file, with the number of rows it gave. The id of the third is freshly made
  // and belongs to no file added here, which is how a file that is gone looks.
  const made = [
    { fileId: kept.id, sheet: null, rows: april.rows.length },
    { fileId: trashed, sheet: SHEET_NAME, rows: may.rows.length },
    { fileId: `fil_${newIdentifier()}`, sheet: null, rows: june.rows.length },
  ];
  const id = `ds_${newIdentifier()}`;
  const title = 'Отчёты филиалов';
  // The rows are joined in the same order as the entries of `made`, so the first
  // `april.rows.length` rows are those of April, and those of May follow.
  const rows = [april, may, june].flatMap((table) => table.rows);
  // The columns are taken from April alone, so the three reports must have the same columns in the
  // same order.
  const dataset = { id, title, ...madeOfFiles, columns: april.columns, rows, parts: made };
  addDataset(
    parts.database,
    personId,
    dataset,
    made.map(({ fileId }) => fileId),
  );
  addDashboard(parts, personId, branchesDashboard(id, title));
}
