/*
 * Traces a file to the chats, datasets and dashboards that use it, and deletes the datasets that
 * rest on it alone. Two SQL fragments are shared by the queries, so that what is reported as not
 * surviving is also what gets deleted.
 */
import type { FileUsage } from '../../../src/contract/files.ts';
import type { BoxDatabase } from '../storage/box-database.ts';

/**
 * Takes the file id once. A dataset counts only while it has versions, which is how a deleted one
 * drops out of the usage.
 */
const DATASETS =
  'SELECT dataset_id FROM dataset_files WHERE file_id = ? AND dataset_id IN (SELECT dataset_id FROM dataset_versions)';
/**
 * Takes the file id once and must stand in a query over datasets, whose id it refers to. True when
 * another file feeds the dataset, too.
 */
const IS_SHARED = 'EXISTS (SELECT 1 FROM dataset_files WHERE dataset_id = datasets.id AND file_id <> ?)';

/** Where a file is used. */
export function usageOf(database: BoxDatabase, fileId: string): FileUsage {
  // A link to a thread that isn't stored is kept, with a null title. Dashboards are searched
  // through the datasets in the spec of every version, and DISTINCT folds several versions into
  // one entry.
  return {
    threads: database.all(
      `SELECT thread_id AS threadId, json_extract(info, '$.title') AS title FROM file_threads
       JOIN files ON files.id = file_id
       LEFT JOIN threads ON threads.id = thread_id AND threads.person_id = files.person_id
       WHERE file_id = ?`,
      fileId,
    ),
    dashboards: database.all(
      `SELECT DISTINCT dashboards.id AS artifactId, title FROM dashboards
       JOIN dashboard_versions ON dashboard_id = dashboards.id, json_each(spec, '$.datasets') AS used
       WHERE dashboards.person_id = (SELECT person_id FROM files WHERE id = ?)
         AND json_extract(spec, used.fullkey || '.id') IN (${DATASETS})`,
      fileId,
      fileId,
    ),
    datasets: database
      .all<{ id: string; title: string; shared: number }>(
        `SELECT id, title, ${IS_SHARED} AS shared FROM datasets WHERE id IN (${DATASETS})`,
        fileId,
        fileId,
      )
      .map(({ id, title, shared }) => ({ datasetId: id, name: title, survives: shared === 1 })),
  };
}

/** Dashboards keep what they have counted on them. */
export function deleteDatasetsOf(database: BoxDatabase, fileId: string): void {
  // Only the versions go, and only for datasets that no other file feeds.
  database.run(
    `DELETE FROM dataset_versions WHERE dataset_id IN
     (SELECT id FROM datasets WHERE id IN (${DATASETS}) AND NOT ${IS_SHARED})`,
    fileId,
    fileId,
  );
}

/** The columns of the tables in each of a person's files. */
export function columnsByFile(database: BoxDatabase, personId: string): ReadonlyMap<string, readonly string[]> {
  // Only the newest version of each dataset counts. A file without tables has no entry, so callers
  // need a default.
  const columns = new Map<string, string[]>();
  const found = database.all<{ file_id: string; name: string }>(
    `SELECT DISTINCT file_id, json_extract(value, '$.name') AS name
     FROM dataset_files JOIN datasets ON datasets.id = dataset_files.dataset_id
     JOIN dataset_versions AS version ON version.dataset_id = datasets.id, json_each(content, '$.columns')
     WHERE person_id = ? AND n = (SELECT max(n) FROM dataset_versions WHERE dataset_id = datasets.id)`,
    personId,
  );
  for (const { file_id, name } of found) columns.set(file_id, [...(columns.get(file_id) ?? []), name]);
  return columns;
}
