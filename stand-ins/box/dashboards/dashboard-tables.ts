/**
 * Creates the tables for dashboards, their versions and the datasets with their files. Deleting a
 * person cascades to their dashboards and datasets, and from these to versions and file links. A
 * file link names its file without a foreign key, so it can outlast the file, and the index finds
 * datasets by file.
 */
export const DASHBOARD_TABLES = {
  name: 'dashboards',
  sql: `
    CREATE TABLE dashboards (
      id TEXT PRIMARY KEY,
      person_id TEXT NOT NULL REFERENCES people ON DELETE CASCADE,
      title TEXT NOT NULL,
      thread_id TEXT,
      created_ms INTEGER NOT NULL,
      updated_ms INTEGER NOT NULL
    );
    CREATE TABLE dashboard_versions (
      dashboard_id TEXT NOT NULL REFERENCES dashboards ON DELETE CASCADE,
      n INTEGER NOT NULL,
      id TEXT NOT NULL,
      parent INTEGER,
      label TEXT,
      thread_id TEXT,
      turn_id TEXT,
      created_ms INTEGER NOT NULL,
      spec TEXT NOT NULL,
      slice_results TEXT NOT NULL,
      PRIMARY KEY (dashboard_id, n)
    );
    -- Without content once it has gone with its file.
    CREATE TABLE datasets (
      id TEXT PRIMARY KEY,
      person_id TEXT NOT NULL REFERENCES people ON DELETE CASCADE,
      title TEXT NOT NULL,
      content TEXT
    );
    CREATE TABLE dataset_files (
      dataset_id TEXT NOT NULL REFERENCES datasets ON DELETE CASCADE,
      file_id TEXT NOT NULL,
      PRIMARY KEY (dataset_id, file_id)
    );
    CREATE INDEX datasets_of_files ON dataset_files (file_id);
  `,
};
