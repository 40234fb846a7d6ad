import type { ArtifactDatasetOrigin, ArtifactRecipeStep, ArtifactRecipeView } from '../../../src/contract/artifacts.ts';
import type { JsonObject } from '../../../src/contract/json-object.ts';
import type { BoxDatabase } from '../storage/box-database.ts';
import { readComputedSpec } from './read-spec.ts';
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

export function addDataset(
  database: BoxDatabase,
  personId: string,
  { id, title, ...content }: Dataset,
  fileIds: readonly string[],
): void {
  database.run('INSERT INTO datasets VALUES (?, ?, ?, ?)', id, personId, title, JSON.stringify(content));
  for (const fileId of fileIds) database.run('INSERT INTO dataset_files VALUES (?, ?)', id, fileId);
}

/** "deleted" once it has gone with its file, null when there never was one. */
export function findDataset(database: BoxDatabase, personId: string, id: string): Dataset | 'deleted' | null {
  const row = database.first<{ title: string; content: string | null }>(
    'SELECT title, content FROM datasets WHERE person_id = ? AND id = ?',
    personId,
    id,
  );
  if (!row) return null;
  return row.content === null ? 'deleted' : { id, title: row.title, ...JSON.parse(row.content) };
}

/** The datasets that a dashboard names, as far as the box has them, and whether any has been deleted. */
export function datasetsOf(database: BoxDatabase, personId: string, spec: JsonObject) {
  const named = readComputedSpec(spec).data?.datasets ?? [];
  const found = named.map(({ id }) => findDataset(database, personId, id));
  return {
    kept: found.filter((dataset) => dataset !== null && dataset !== 'deleted'),
    deleted: found.includes('deleted'),
  };
}
