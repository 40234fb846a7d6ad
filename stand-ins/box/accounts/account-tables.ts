/**
 * Creates the box's settings, people and sessions. The unique email is more than a check: the
 * upsert of the first accounts names it as its conflict target.
 */
export const ACCOUNT_TABLES = {
  name: 'accounts',
  sql: `
    CREATE TABLE box (name TEXT PRIMARY KEY, value TEXT NOT NULL);
    CREATE TABLE people (
      id TEXT PRIMARY KEY,
      email TEXT NOT NULL UNIQUE,
      name TEXT NOT NULL,
      role TEXT NOT NULL CHECK (role IN ('member', 'admin')),
      password_hash TEXT NOT NULL,
      banned INTEGER NOT NULL DEFAULT 0,
      created_ms INTEGER NOT NULL
    );
    CREATE TABLE sessions (
      token_hash TEXT PRIMARY KEY,
      person_id TEXT NOT NULL REFERENCES people ON DELETE CASCADE
    );
  `,
};

/**
 * Builds on the people table above. SQLite can't alter a CHECK in place, so a column with the
 * wider rule is added, filled from the old one and renamed; the copy has to come before the drop.
 */
export const OWNER_TABLES = {
  name: 'owners and sign-in through the browser',
  sql: `
    ALTER TABLE people ADD COLUMN wider_role TEXT NOT NULL DEFAULT 'member'
      CHECK (wider_role IN ('member', 'admin', 'owner'));
    UPDATE people SET wider_role = role;
    ALTER TABLE people DROP COLUMN role;
    ALTER TABLE people RENAME COLUMN wider_role TO role;
    ALTER TABLE people ADD COLUMN password_changed INTEGER NOT NULL DEFAULT 0;
    CREATE TABLE sign_in_codes (
      code_hash TEXT PRIMARY KEY,
      state TEXT NOT NULL,
      person_id TEXT NOT NULL REFERENCES people ON DELETE CASCADE,
      expires_ms INTEGER NOT NULL
    );
  `,
};
