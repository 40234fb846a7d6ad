import type { Entry } from '../access/catalogue.ts';
import type { BoxParts } from '../box-parts.ts';
import { type ConnectorDetails, openConnectors } from './connector-catalogue.ts';
import { takeOverTools } from './connector-tools.ts';
import { judgeCredentials, outsideServiceAt } from './outside-services.ts';

/** Tries the service with the access that there is, notes what came of it, and takes over the tools it offers. */
export function probeConnector(
  { database, secrets }: Pick<BoxParts, 'database' | 'secrets'>,
  { id, details }: Entry<ConnectorDetails>,
): Entry<ConnectorDetails> {
  const { config, authMode, secret } = details;
  const service = outsideServiceAt(config.url);
  const isConnected = () =>
    database.first("SELECT 1 FROM connections WHERE connector_id = ? AND status = 'active'", id) !== undefined;
  const outcome = () => {
    if (!service) return { status: 'failed', error: 'unreachable' } as const;
    if (authMode === 'per_user') return { status: isConnected() ? 'ok' : 'pending', error: null } as const;
    const isTaken = secret && judgeCredentials([secrets.unseal(secret.sealed)]) !== 'key_rejected';
    return isTaken ? ({ status: 'ok', error: null } as const) : ({ status: 'failed', error: 'unauthorized' } as const);
  };
  const probe = { ...outcome(), checkedAt: new Date().toISOString() };
  if (service && probe.status === 'ok') takeOverTools(database, id, service.tools);
  return openConnectors(database).change(id, { details: { ...details, probe } });
}
