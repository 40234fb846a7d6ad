import type { ConnectorConnectionStatus } from '../../../src/contract/connector-states.ts';
import type { BoxDatabase } from '../storage/box-database.ts';
import type { Secrets } from '../storage/sealed-texts.ts';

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

export interface ConnectionPlace {
  readonly connectorId: string;
  readonly personId: string;
}

/** Where accesses are kept, sealed. */
export interface AccessStore {
  readonly database: BoxDatabase;
  readonly secrets: Secrets;
}

/** Whatever opens the service for a person now: the values that were entered, or what signing in has brought. */
export interface HeldAccess<Access> {
  readonly access: Access;
  /** It no longer opens the service. Of a newer access this says nothing. */
  end(status: 'expired' | 'key_rejected'): void;
  /** Unless there is a newer one already. */
  replace(access: Access): void;
}

export function heldAccess<Access extends object>(
  { database, secrets }: AccessStore,
  { connectorId, personId }: ConnectionPlace,
): HeldAccess<Access> | null {
  const row = database.first<{ credentials: string }>(
    "SELECT credentials FROM connections WHERE connector_id = ? AND person_id = ? AND status = 'active'",
    connectorId,
    personId,
  );
  if (!row) return null;
  const change = (column: 'status' | 'credentials', value: string) =>
    void database.run(
      `UPDATE connections SET ${column} = ? WHERE connector_id = ? AND person_id = ? AND credentials = ?`,
      value,
      connectorId,
      personId,
      row.credentials,
    );
  return {
    access: JSON.parse(secrets.unseal(row.credentials)),
    end: (status) => change('status', status),
    replace: (access) => change('credentials', secrets.seal(JSON.stringify(access))),
  };
}

export function keepConnection(
  { database, secrets }: AccessStore,
  { connectorId, personId }: ConnectionPlace,
  access: object,
  status: ConnectorConnectionStatus = 'active',
): void {
  database.run(
    'INSERT OR REPLACE INTO connections VALUES (?, ?, ?, ?, ?)',
    personId,
    connectorId,
    status,
    Date.now(),
    secrets.seal(JSON.stringify(access)),
  );
}
