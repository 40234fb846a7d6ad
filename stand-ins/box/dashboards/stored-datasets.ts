import type { ArtifactDatasetOrigin, ArtifactRecipeStep, ArtifactRecipeView } from '../../../src/contract/artifacts.ts';
import { asJsonObject, type JsonObject } from '../../../src/contract/json-object.ts';
import { isArtifactSpecV2 } from '../../../src/dashboard-spec/version-2/spec-v2.ts';
import { createRecentMap, type RecentMap } from '../../../src/shared/recent-map.ts';
import type { BoxDatabase } from '../storage/box-database.ts';
import type { Table } from './table.ts';

/** A table that dashboards count on. There is one version of each. */
export interface Dataset extends Table {
  readonly id: string;
  readonly title: string;
  readonly origin: ArtifactDatasetOrigin;
  /** How it was made of its files. */
  readonly steps: readonly Extract<ArtifactRecipeStep, { kind: 'step' }>[];
  readonly code: ArtifactRecipeView['code'];
}

export const DATASET_VERSION = 1;

/** One that is there already stays. */
export function addDataset(
  database: BoxDatabase,
  personId: string,
  { id, title, ...content }: Dataset,
  fileIds: readonly string[] = [],
): void {
  database.run('INSERT OR IGNORE INTO datasets VALUES (?, ?, ?, ?)', id, personId, title, JSON.stringify(content));
  for (const fileId of fileIds) database.run('INSERT INTO dataset_files VALUES (?, ?)', id, fileId);
}

/** The last ones used, since a large one takes long to read. What a dataset holds never changes: it only goes. */
const recentlyRead = new WeakMap<BoxDatabase, RecentMap<string, Dataset>>();
const MOST_RECENT = 10;

/** "deleted" once it has gone with its file, null when there never was one. */
export function findDataset(database: BoxDatabase, personId: string, id: string): Dataset | 'deleted' | null {
  const row = database.first<{ title: string; isDeleted: number }>(
    'SELECT title, content IS NULL AS isDeleted FROM datasets WHERE person_id = ? AND id = ?',
    personId,
    id,
  );
  if (!row || row.isDeleted) return row ? 'deleted' : null;
  const recent = recentlyRead.get(database) ?? createRecentMap<string, Dataset>(MOST_RECENT);
  recentlyRead.set(database, recent);
  const dataset = recent.get(id) ?? { id, title: row.title, ...contentOf(database, id) };
  recent.set(id, dataset);
  return dataset;
}

function contentOf(database: BoxDatabase, id: string): Omit<Dataset, 'id' | 'title'> {
  const { content } = database.first<{ content: string }>('SELECT content FROM datasets WHERE id = ?', id)!;
  return JSON.parse(content);
}

/** The last that was made of a person's files. */
export const newestDataset = (database: BoxDatabase, personId: string): string | undefined =>
  database.first<{ id: string }>(
    `SELECT id FROM datasets WHERE person_id = ? AND content IS NOT NULL
     AND id IN (SELECT dataset_id FROM dataset_files) ORDER BY rowid DESC LIMIT 1`,
    personId,
  )?.id;

/** The datasets that a dashboard names, as far as the box has them, and whether any has been deleted. */
export function datasetsOf(database: BoxDatabase, personId: string, spec: JsonObject) {
  const named: unknown[] = isArtifactSpecV2(spec) && Array.isArray(spec.datasets) ? spec.datasets : [];
  const found = named.map((dataset) => findDataset(database, personId, String(asJsonObject(dataset).id)));
  return {
    kept: found.filter((dataset) => dataset !== null && dataset !== 'deleted'),
    deleted: found.includes('deleted'),
  };
}
