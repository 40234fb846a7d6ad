import type { ConnectorConnectionStatus } from '../../../src/contract/connector-states.ts';
import type { BoxParts } from '../box-parts.ts';
import type { BoxDatabase } from '../storage/box-database.ts';

export interface Connection {
  readonly status: ConnectorConnectionStatus;
  readonly connectedAt: string;
}

/** How a person stands with an outside service. */
export function connectionOf(database: BoxDatabase, connectorId: string, personId: string): Connection | null {
  const row = database.first<Pick<Connection, 'status'> & { readonly connected_ms: number }>(
    'SELECT status, connected_ms FROM connections WHERE connector_id = ? AND person_id = ?',
    connectorId,
    personId,
  );
  return row ? { status: row.status, connectedAt: new Date(row.connected_ms).toISOString() } : null;
}

/** The values that the person entered to open the service; none for whoever signed in there. */
export function enteredValues(
  { database, secrets }: Pick<BoxParts, 'database' | 'secrets'>,
  connectorId: string,
  personId: string,
): readonly string[] {
  const row = database.first<{ credentials: string }>(
    'SELECT credentials FROM connections WHERE connector_id = ? AND person_id = ?',
    connectorId,
    personId,
  );
  return row ? Object.values(JSON.parse(secrets.unseal(row.credentials))) : [];
}

interface NewConnection {
  readonly connectorId: string;
  readonly personId: string;
  /** Whatever opens the service for this person. */
  readonly credentials: object;
}

export function keepConnection(
  { database, secrets }: Pick<BoxParts, 'database' | 'secrets'>,
  { connectorId, personId, credentials }: NewConnection,
): void {
  database.run(
    'INSERT OR REPLACE INTO connections VALUES (?, ?, ?, ?, ?)',
    personId,
    connectorId,
    'active',
    Date.now(),
    secrets.seal(JSON.stringify(credentials)),
  );
}
