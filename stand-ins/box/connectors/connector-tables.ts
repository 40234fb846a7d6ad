/**
 * Declares the storage for a connector's tools, people's decisions and connections, and open
 * consent requests. Rows go when their connector or person is deleted. Flags are integers, 0 or 1,
 * and times are milliseconds. Some inserts elsewhere give values by position, so the column order
 * matters, and UNIQUE (connector_id, name) is what the upsert of tools relies on. A decision names
 * its tool by text, without a reference to connector_tools.
 */
export const CONNECTOR_TABLES = {
  name: 'connectors',
  sql: `
    CREATE TABLE connector_tools (
      id TEXT PRIMARY KEY,
      connector_id TEXT NOT NULL REFERENCES catalogue ON DELETE CASCADE,
      name TEXT NOT NULL,
      description TEXT NOT NULL,
      input_schema TEXT NOT NULL,
      content_hash TEXT NOT NULL,
      tool_group TEXT NOT NULL CHECK (tool_group IN ('read', 'write', 'destructive')),
      group_confirmed INTEGER NOT NULL DEFAULT 0,
      approved INTEGER NOT NULL DEFAULT 0,
      always_ask INTEGER NOT NULL DEFAULT 0,
      decided_ms INTEGER,
      missing_ms INTEGER,
      UNIQUE (connector_id, name)
    );
    CREATE TABLE tool_decisions (
      person_id TEXT NOT NULL REFERENCES people ON DELETE CASCADE,
      connector_id TEXT NOT NULL REFERENCES catalogue ON DELETE CASCADE,
      tool TEXT NOT NULL,
      decision TEXT NOT NULL CHECK (decision IN ('allow', 'ask', 'block')),
      PRIMARY KEY (person_id, connector_id, tool)
    );
    CREATE TABLE connections (
      person_id TEXT NOT NULL REFERENCES people ON DELETE CASCADE,
      connector_id TEXT NOT NULL REFERENCES catalogue ON DELETE CASCADE,
      status TEXT NOT NULL,
      connected_ms INTEGER NOT NULL,
      credentials TEXT NOT NULL,
      PRIMARY KEY (person_id, connector_id)
    );
    CREATE TABLE consent_requests (
      secret_hash TEXT PRIMARY KEY,
      person_id TEXT NOT NULL REFERENCES people ON DELETE CASCADE,
      connector_id TEXT NOT NULL REFERENCES catalogue ON DELETE CASCADE,
      expires_ms INTEGER NOT NULL
    );
  `,
};
