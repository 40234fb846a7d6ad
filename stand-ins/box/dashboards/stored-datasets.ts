import type { ArtifactDatasetOrigin, ArtifactRecipeStep, ArtifactRecipeView } from '../../../src/contract/artifacts.ts';
import { asJsonObject, type JsonObject } from '../../../src/contract/json-object.ts';
import { isArtifactSpecV2 } from '../../../src/dashboard-spec/version-2/spec-v2.ts';
import { createRecentMap, type RecentMap } from '../../../src/shared/recent-map.ts';
import type { BoxDatabase } from '../storage/box-database.ts';
import type { Table } from './table.ts';

/** A file that a dataset was put together from, and how many of its rows came from there. */
export interface DatasetPart {
  readonly fileId: string;
  readonly sheet: string | null;
  readonly rows: number;
}

interface DatasetContent extends Table {
  readonly origin: ArtifactDatasetOrigin;
  /** How it was made of its files. */
  readonly steps: readonly Extract<ArtifactRecipeStep, { kind: 'step' }>[];
  readonly code: ArtifactRecipeView['code'];
  /** Of several files, in the order of their rows. */
  readonly parts?: readonly DatasetPart[];
}

export interface DatasetName {
  readonly id: string;
  readonly version: number;
}

/** A table that dashboards count on. */
export interface Dataset extends DatasetContent, DatasetName {
  readonly title: string;
}

export const FIRST_DATASET_VERSION = 1;

/** What is there already stays. */
export function addDataset(
  database: BoxDatabase,
  personId: string,
  { id, version, title, ...content }: Dataset,
  fileIds: readonly string[] = [],
): void {
  database.run('INSERT OR IGNORE INTO datasets VALUES (?, ?, ?)', id, personId, title);
  database.run('INSERT OR IGNORE INTO dataset_versions VALUES (?, ?, ?)', id, version, JSON.stringify(content));
  for (const fileId of fileIds) database.run('INSERT OR IGNORE INTO dataset_files VALUES (?, ?)', id, fileId);
}

/** The last ones used, since a large one takes long to read. What a version holds never changes: it only goes. */
const recentlyRead = new WeakMap<BoxDatabase, RecentMap<string, Dataset>>();
const MOST_RECENT = 10;

/** "deleted" once it has gone with its file, null when there never was one. */
export function findDataset(
  database: BoxDatabase,
  personId: string,
  { id, version }: DatasetName,
): Dataset | 'deleted' | null {
  const row = database.first<{ title: string; newest: number | null; isThere: number }>(
    `SELECT title, max(n) AS newest, coalesce(max(n = ?), 0) AS isThere
     FROM datasets LEFT JOIN dataset_versions ON dataset_id = id WHERE person_id = ? AND id = ? GROUP BY id`,
    ...[version, personId, id],
  );
  if (!row?.isThere) return row?.newest === null ? 'deleted' : null;
  const recent = recentlyRead.get(database) ?? createRecentMap<string, Dataset>(MOST_RECENT);
  recentlyRead.set(database, recent);
  const key = JSON.stringify([id, version]);
  const dataset = recent.get(key) ?? { id, version, title: row.title, ...contentOf(database, id, version) };
  recent.set(key, dataset);
  return dataset;
}

function contentOf(database: BoxDatabase, id: string, version: number): DatasetContent {
  const { content } = database.first<{ content: string }>(
    'SELECT content FROM dataset_versions WHERE dataset_id = ? AND n = ?',
    ...[id, version],
  )!;
  return JSON.parse(content);
}

/** The newest versions of the datasets that were made of a file. */
export const datasetsOfFile = (database: BoxDatabase, fileId: string): DatasetName[] =>
  database.all(
    `SELECT dataset_id AS id, max(n) AS version FROM dataset_versions
     WHERE dataset_id IN (SELECT dataset_id FROM dataset_files WHERE file_id = ?) GROUP BY dataset_id`,
    fileId,
  );

const SALES = 'Продажи';

/** The last table of sales that was made of a person's files. */
export const newestSales = (database: BoxDatabase, personId: string): DatasetName | undefined =>
  database.first(
    `SELECT id, max(n) AS version FROM datasets JOIN dataset_versions ON dataset_id = id
     WHERE person_id = ? AND title = ? AND id IN (SELECT dataset_id FROM dataset_files)
     GROUP BY id ORDER BY datasets.rowid DESC LIMIT 1`,
    ...[personId, SALES],
  );

/** The datasets that a dashboard names, as far as the box has them, and whether any has been deleted. */
export function datasetsOf(database: BoxDatabase, personId: string, spec: JsonObject) {
  const named: unknown[] = isArtifactSpecV2(spec) && Array.isArray(spec.datasets) ? spec.datasets : [];
  const found = named.map((dataset) => {
    const { id, version } = asJsonObject(dataset);
    return findDataset(database, personId, { id: String(id), version: Number(version) });
  });
  return {
    kept: found.filter((dataset) => dataset !== null && dataset !== 'deleted'),
    deleted: found.includes('deleted'),
  };
}
