import type { Tool } from '@modelcontextprotocol/sdk/types.js';
import { canonicalize } from '../../../src/contract/canonical-json.ts';
import type { Entry } from '../access/catalogue.ts';
import type { BoxParts } from '../box-parts.ts';
import { type ConnectorDetails, openConnectors, type Probe } from './connector-catalogue.ts';
import { takeOverTools } from './connector-tools.ts';
import { requestWithToken } from './service-request.ts';
import { listTools } from './service-session.ts';
import { findSignIn } from './service-sign-in.ts';

/** Whose accesses are tried before it counts as nobody's. */
const MOST_TRIED = 3;

type Connector = Pick<Entry<ConnectorDetails>, 'id' | 'details'>;

export interface ProbeOutcome {
  readonly probe: Probe;
  /** What the service offers, if it said so. */
  readonly tools: readonly Tool[] | null;
}

/** Those whose own access worked the last time, the latest first. */
export const connectedPeople = ({ database }: Pick<BoxParts, 'database'>, connectorId: string): readonly string[] =>
  database
    .all<{ id: string }>(
      "SELECT person_id AS id FROM connections WHERE connector_id = ? AND status = 'active' ORDER BY connected_ms DESC",
      connectorId,
    )
    .map(({ id }) => id);

/** Asks the service for its tools, with the shared access or one of the people's. */
export async function tryConnector(
  { services }: Pick<BoxParts, 'services'>,
  connector: Connector,
  people: readonly string[],
  longestMs?: number,
): Promise<ProbeOutcome> {
  const { transport, authMode, config, personalAccess } = connector.details;
  const end = (status: Probe['status'], error: string | null = null, tools: readonly Tool[] | null = null) => ({
    probe: { status, error, checkedAt: new Date().toISOString() },
    tools,
  });
  if (transport !== 'http') return end('failed', 'transport_not_supported');
  for (const personId of authMode === 'shared' ? [''] : people.slice(0, MOST_TRIED)) {
    const answer = await services.askFor(personId, connector, listTools, longestMs);
    if (answer.ok) return end('ok', null, answer.value);
    if (authMode === 'shared' || !wantsAccess(answer.reason)) return end('failed', answer.reason);
  }

  // Nobody's access can be tried, but whether there is a service that wants one.
  const answer = await services.ask(connector.details, () => requestWithToken(config, null), listTools, longestMs);
  if (answer.ok) return end('ok', null, answer.value);
  // Without the value that belongs there, the address needn't lead anywhere.
  const isIncomplete = personalAccess?.fields.some(({ destination }) => destination.kind === 'path');
  if (!wantsAccess(answer.reason) && !(isIncomplete && answer.reason.startsWith('http_4')))
    return end('failed', answer.reason);
  const signIn = personalAccess ? null : await findSignIn(connector.details, services.fetch);
  return signIn && !signIn.ok ? end('failed', signIn.reason) : end('pending');
}

const wantsAccess = (reason: string) => reason === 'unauthorized' || reason === 'forbidden';

/** Notes what came of a probe; null when the record has been changed meanwhile, of which the probe says nothing. */
export function noteProbe(
  { database }: Pick<BoxParts, 'database'>,
  before: Entry<ConnectorDetails>,
  { probe, tools }: ProbeOutcome,
): Entry<ConnectorDetails> | null {
  const connectors = openConnectors(database);
  const now = connectors.find(before.id);
  if (!now || !isSame(before, now)) return null;
  return database.atomically(() => {
    if (tools) takeOverTools(database, now.id, tools);
    return connectors.change(now.id, { details: { ...now.details, probe } });
  });
}

/** Whether it is as it was, whatever its latest probe has brought. */
export function isSame(before: Entry<ConnectorDetails>, now: Entry<ConnectorDetails>): boolean {
  const [one, other] = [before, now].map(({ name, enabled, scope, details }) =>
    canonicalize({ name, enabled, scope, details: { ...details, probe: null } }),
  );
  return one === other;
}
