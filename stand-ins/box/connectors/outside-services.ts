import type { Entry } from '../access/catalogue.ts';
import type { BoxParts } from '../box-parts.ts';
import { type ConnectorDetails, openConnectors } from './connector-catalogue.ts';
import { takeOverTools } from './connector-tools.ts';
import { CALENDAR } from './services/calendar.ts';
import { CRM } from './services/crm.ts';
import { DIRECTORY } from './services/directory.ts';
import type { OutsideService } from './services/practice-service.ts';

/** Opens a service while the person connects it, and is withdrawn before the assistant comes. */
const WITHDRAWN_KEY = 'demo-withdrawn';

/** What the example services say to a key. All others are rejected. */
const KEYS: Readonly<Record<string, 'ok' | 'limited_access'>> = {
  'demo-key': 'ok',
  'demo-read-only': 'limited_access',
  [WITHDRAWN_KEY]: 'ok',
};

/** No outside service can be reached from here: these few play them, by the host of their address. */
const SERVICES: Readonly<Record<string, OutsideService>> = {
  'directory.example': DIRECTORY,
  'crm.example': CRM,
  'calendar.example': CALENDAR,
};

export function outsideServiceAt(address: string): OutsideService | null {
  const { hostname } = new URL(address);
  return Object.hasOwn(SERVICES, hostname) ? SERVICES[hostname]! : null;
}

/** A login or a client's id may come with the key: one value that the service knows is enough. */
export function judgeCredentials(values: readonly string[]): 'ok' | 'limited_access' | 'key_rejected' {
  const verdicts = values.map((value) => (Object.hasOwn(KEYS, value) ? KEYS[value] : undefined));
  return verdicts.find((verdict) => verdict !== undefined) ?? 'key_rejected';
}

/** The same when a tool is called with them. */
export const judgeCall = (values: readonly string[]) =>
  values.includes(WITHDRAWN_KEY) ? 'key_rejected' : judgeCredentials(values);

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
