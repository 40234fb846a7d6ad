import type { ConnectorAuthMode } from '../../contract/connector-states.ts';
import type { ConnectorToolGroup } from '../../contract/connectors.ts';
import { asJsonObject, type JsonObject } from '../../contract/json-object.ts';
import { type PersonalAccess, personalFieldDestinationSchema } from '../../contract/personal-access.ts';
import { firstText } from '../../shared/first-text.ts';
import { type RecordScope, readList, readScope } from '../organisation/catalogue-records.ts';
import { probeFailureOf } from '../wording/connector-probe.ts';
import { readGroup } from '../wording/tool-approval.ts';

/** A connector as its administrators know it. Its secrets stay at the server. */
export interface ConnectorRecord {
  readonly id: string;
  readonly name: string;
  readonly slug: string;
  readonly description: string | null;
  readonly transport: string;
  readonly url: string;
  readonly headerNames: readonly string[];
  readonly timeoutMs: number | null;
  readonly authMode: ConnectorAuthMode;
  readonly secretPresent: boolean;
  /** How the stored key ends. */
  readonly secretHint: string | null;
  readonly oauthClientId: string | null;
  readonly oauthScope: string | null;
  readonly oauthAuthorizationEndpoint: string | null;
  readonly oauthTokenEndpoint: string | null;
  readonly oauthClientSecretPresent: boolean;
  readonly oauthClientSecretHint: string | null;
  /** What each person types in to connect it; null where they sign in at the service. */
  readonly personalAccess: PersonalAccess | null;
  readonly probeOk: boolean;
  /** Null also before the first probe, and while one is on its way. */
  readonly probeError: string | null;
  readonly probeCheckedAt: string | null;
  readonly enabled: boolean;
  readonly scope: RecordScope;
}

/** A tool of a connector, also one that nobody has approved. */
export interface ConnectorToolRecord {
  readonly id: string;
  readonly name: string;
  readonly description: string | null;
  readonly approved: boolean;
  /** Null for one that nobody has decided about yet. */
  readonly decidedAt: string | null;
  /** Since when the service no longer offers it. */
  readonly missingSince: string | null;
  /** Of what the service says of the tool: an approval holds for this and nothing else. */
  readonly contentHash: string;
  readonly alwaysAsk: boolean;
  readonly group: ConnectorToolGroup;
  /** Before that, the group is the server's proposal. */
  readonly groupConfirmed: boolean;
}

export const readConnectorRecords = (body: unknown) => readList(body, 'connectors', readConnectorRecord);

export function readConnectorRecord(entry: JsonObject): ConnectorRecord | null {
  const id = firstText(entry.id);
  if (id === null) return null;
  const config = asJsonObject(entry.config);
  const secret = asJsonObject(entry.secret);
  const oauth = asJsonObject(entry.oauth);
  const clientSecret = asJsonObject(oauth.clientSecret);
  const probe = asJsonObject(entry.probe);
  const { headerNames, timeoutMs } = config;
  return {
    id,
    name: firstText(entry.name) ?? id,
    slug: firstText(entry.slug) ?? '',
    description: firstText(entry.description),
    transport: firstText(entry.transport) ?? 'http',
    url: firstText(config.url) ?? '',
    headerNames: Array.isArray(headerNames) ? headerNames.filter((name) => typeof name === 'string') : [],
    timeoutMs: typeof timeoutMs === 'number' ? timeoutMs : null,
    authMode: entry.authMode === 'per_user' ? 'per_user' : 'shared',
    secretPresent: secret.present === true,
    secretHint: firstText(secret.hint),
    oauthClientId: firstText(oauth.clientId),
    oauthScope: firstText(oauth.scope),
    oauthAuthorizationEndpoint: firstText(oauth.authorizationEndpoint),
    oauthTokenEndpoint: firstText(oauth.tokenEndpoint),
    oauthClientSecretPresent: clientSecret.present === true,
    oauthClientSecretHint: firstText(clientSecret.hint),
    personalAccess: readPersonalAccessRecord(entry.personalAccess),
    probeOk: probe.status === 'ok',
    probeError: probeFailureOf(entry),
    probeCheckedAt: firstText(probe.checkedAt),
    enabled: entry.enabled !== false,
    scope: readScope(entry.scope),
  };
}

/** Null as a whole where one of its fields can't be read: half of it would be saved in the place of all. */
function readPersonalAccessRecord(value: unknown): PersonalAccess | null {
  const { fields } = asJsonObject(value);
  if (!Array.isArray(fields) || fields.length === 0) return null;
  const read = fields.map(asJsonObject).map(({ id, label, secret, hint, destination }) => {
    const place = personalFieldDestinationSchema.safeParse(destination);
    if (typeof id !== 'string' || typeof label !== 'string' || !place.success) return null;
    const fieldHint = typeof hint === 'string' ? hint : '';
    return { id, label, secret: secret !== false, hint: fieldHint, destination: place.data };
  });
  const known = read.filter((field) => field !== null);
  return known.length === read.length ? { fields: known } : null;
}

/** Null when the server's answer can't be read. */
export function readConnectorTools(body: unknown): readonly ConnectorToolRecord[] | null {
  return Array.isArray(asJsonObject(body).tools) ? readList(body, 'tools', readToolRecord) : null;
}

function readToolRecord(entry: JsonObject): ConnectorToolRecord | null {
  const id = firstText(entry.id);
  const name = firstText(entry.name);
  const contentHash = firstText(entry.contentHash);
  if (id === null || name === null || contentHash === null) return null;
  return {
    ...{ id, name, contentHash, description: firstText(entry.description) },
    approved: entry.approved === true,
    decidedAt: firstText(entry.decidedAt),
    missingSince: firstText(entry.missingSince),
    alwaysAsk: entry.alwaysAsk === true,
    group: readGroup(entry.group, 'write'),
    groupConfirmed: entry.groupConfirmed === true,
  };
}
