/**
 * Creates the exports table, whose rows each name a person.
 */
export const EXPORT_TABLES = {
  name: 'exports',
  sql: `
    CREATE TABLE exports (
      id TEXT PRIMARY KEY,
      at_ms INTEGER NOT NULL,
      person_id TEXT NOT NULL REFERENCES people,
      event TEXT NOT NULL
    )
  `,
};
