import type { ConnectorAuthMode } from '../../../src/contract/connector-states.ts';
import type { ConnectorConfig, connectorTransports } from '../../../src/contract/connectors.ts';
import type { PersonalAccess } from '../../../src/contract/personal-access.ts';
import { accessOf } from '../access/access-of.ts';
import { type Entry, openCatalogue } from '../access/catalogue.ts';
import type { BoxDatabase } from '../storage/box-database.ts';

/** Encrypted text in base64, and the end of the text to tell it by. */
export interface KeptSecret {
  readonly sealed: string;
  readonly hint: string | null;
}

export interface ConnectorOAuth {
  readonly clientId: string | null;
  readonly clientSecret: KeptSecret | null;
  readonly scope: string | null;
  readonly authorizationEndpoint: string | null;
  readonly tokenEndpoint: string | null;
}

export interface Probe {
  /** Pending as long as nobody has connected whose access could be tried. */
  readonly status: 'ok' | 'failed' | 'pending';
  readonly error: string | null;
  readonly checkedAt: string;
}

export interface ConnectorDetails {
  readonly slug: string;
  readonly description: string | null;
  readonly transport: (typeof connectorTransports)[number];
  readonly config: ConnectorConfig;
  readonly authMode: ConnectorAuthMode;
  readonly secret: KeptSecret | null;
  readonly oauth: ConnectorOAuth | null;
  readonly personalAccess: PersonalAccess | null;
  readonly probe: Probe | null;
}

export const openConnectors = (database: BoxDatabase) => openCatalogue<ConnectorDetails>(database, 'connectors');

/** The connectors that a person may use. What is shared and has never answered works for nobody. */
export function connectorsOf(database: BoxDatabase, personId: string): readonly Entry<ConnectorDetails>[] {
  const sourcesOf = accessOf(database, personId);
  return openConnectors(database)
    .all()
    .filter((connector) => sourcesOf(connector).length > 0)
    .filter((connector) => connector.details.authMode === 'per_user' || hasAnswered(database, connector));
}

/** Now or earlier: a service that is away for a while stays in the list, with the tools that it named. */
function hasAnswered(database: BoxDatabase, { id, details }: Entry<ConnectorDetails>): boolean {
  if (details.probe?.status === 'ok') return true;
  const named = 'SELECT id FROM connector_tools WHERE connector_id = ? AND missing_ms IS NULL LIMIT 1';
  return database.first<{ id: string }>(named, id) !== undefined;
}
