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
