/**
 * Two migrations in SQL: one makes groups and their members, whose rows go with the group or the
 * person, and the next adds who granted a membership and when.
 */
export const GROUP_TABLES = {
  name: 'groups',
  sql: `
    CREATE TABLE groups (id TEXT PRIMARY KEY, name TEXT NOT NULL, created_ms INTEGER NOT NULL);
    CREATE TABLE group_members (
      group_id TEXT NOT NULL REFERENCES groups ON DELETE CASCADE,
      person_id TEXT NOT NULL REFERENCES people ON DELETE CASCADE,
      level TEXT NOT NULL CHECK (level IN ('member', 'manager')),
      PRIMARY KEY (group_id, person_id)
    );
  `,
};

/**
 * Both columns may be null, as rows from before this step have nothing to put there.
 */
export const MEMBERSHIP_ORIGIN = {
  name: 'who added a member of a group',
  sql: `
    ALTER TABLE group_members ADD COLUMN granted_by TEXT REFERENCES people;
    ALTER TABLE group_members ADD COLUMN granted_ms INTEGER;
  `,
};
