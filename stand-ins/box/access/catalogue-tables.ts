/**
 * SQL for the catalogue and the grants on its entries. An entry has a group, an owner or neither,
 * never both, while a grant names exactly one person or one group. With foreign keys enforced,
 * deleting a person removes their own entries and the grants to them, but only blanks them as
 * author or granter.
 */
export const CATALOGUE_TABLES = {
  name: 'catalogue',
  sql: `
    CREATE TABLE catalogue (
      id TEXT PRIMARY KEY,
      collection TEXT NOT NULL,
      name TEXT NOT NULL,
      enabled INTEGER NOT NULL,
      group_id TEXT REFERENCES groups,
      owner_id TEXT REFERENCES people ON DELETE CASCADE,
      author_id TEXT REFERENCES people ON DELETE SET NULL,
      updated_ms INTEGER NOT NULL,
      details TEXT NOT NULL,
      CHECK (group_id IS NULL OR owner_id IS NULL)
    );
    CREATE TABLE grants (
      id TEXT PRIMARY KEY,
      entry_id TEXT NOT NULL REFERENCES catalogue ON DELETE CASCADE,
      person_id TEXT REFERENCES people ON DELETE CASCADE,
      group_id TEXT REFERENCES groups ON DELETE CASCADE,
      granted_by TEXT REFERENCES people ON DELETE SET NULL,
      granted_ms INTEGER NOT NULL,
      CHECK ((person_id IS NULL) <> (group_id IS NULL))
    );
  `,
};
