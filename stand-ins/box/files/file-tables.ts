/**
 * Declares the tables for files and for the chats that hold them. A null trashed_ms means in use.
 * Thread ids have no foreign key, so a link may precede its thread. Rows are inserted by position,
 * so column order matters.
 */
export const FILE_TABLES = {
  name: 'files',
  sql: `
    CREATE TABLE files (
      id TEXT PRIMARY KEY,
      person_id TEXT NOT NULL REFERENCES people ON DELETE CASCADE,
      name TEXT NOT NULL,
      origin TEXT NOT NULL CHECK (origin IN ('library', 'attachment')),
      created_ms INTEGER NOT NULL,
      version_id TEXT NOT NULL,
      version_ms INTEGER NOT NULL,
      sha256 TEXT NOT NULL,
      size_bytes INTEGER NOT NULL,
      used_ms INTEGER NOT NULL,
      trashed_ms INTEGER
    );
    CREATE INDEX files_of_people ON files (person_id, created_ms);
    CREATE TABLE file_threads (
      file_id TEXT NOT NULL REFERENCES files ON DELETE CASCADE,
      thread_id TEXT NOT NULL,
      linked_by TEXT NOT NULL CHECK (linked_by IN ('user', 'model')),
      PRIMARY KEY (file_id, thread_id)
    );
  `,
};
