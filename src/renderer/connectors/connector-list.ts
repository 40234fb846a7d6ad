import {
  type ConnectorAuthMode,
  type ConnectorConnectionStatus,
  connectorConnectionStatuses,
} from '../../contract/connector-states.ts';
import type { ConnectorToolGroup } from '../../contract/connectors.ts';
import { asJsonObject } from '../../contract/json-object.ts';
import type { BoxReply } from '../../shared/box-reply.ts';
import { firstText } from '../../shared/first-text.ts';
import { readAdminResult } from '../organisation/call-admin.ts';
import { bridge } from '../page-bridge.ts';
import { createObservable, type Observable } from '../state/observable.ts';
import { readGroup } from '../wording/tool-approval.ts';

/** An outside service as the person may use it. */
export interface ConnectorView {
  readonly id: string;
  /** Stands in the names of its tools; never holds a dash. */
  readonly slug: string;
  readonly name: string;
  readonly description: string | null;
  readonly authMode: ConnectorAuthMode;
  readonly tools: readonly ConnectorTool[];
  /** What the person types in to connect it; absent where they sign in at the service. */
  readonly personalAccess?: { readonly fields: readonly KeyField[] };
  readonly connection: {
    readonly status: ConnectorConnectionStatus | 'not_connected';
    readonly connectedAt: string | null;
    readonly expiresAt: string | null;
    /** The server keeps what the person has typed in. */
    readonly valuesSet?: true;
  };
}

export interface KeyField {
  readonly id: string;
  readonly label: string;
  readonly secret: boolean;
  readonly hint: string;
  /** Which parameter of a link that the service hands out holds the value. */
  readonly linkParam?: string;
}

export interface ConnectorTool {
  readonly name: string;
  readonly description: string | null;
  readonly group: ConnectorToolGroup;
  /** The administrator wants each call asked about. */
  readonly alwaysAsk: boolean;
}

/** How much the model finds only by a search; null where the server doesn't tell. */
export interface Searchable {
  readonly tools: number | null;
  readonly skills: number | null;
}

interface KnownConnectors {
  readonly views: readonly ConnectorView[];
  readonly searchable: Searchable;
  /** They could be read at least once. */
  readonly isRead: boolean;
  /** Why the latest reading failed. What was read before it stays. */
  readonly failure: string | null;
}

const UNREADABLE = 'Сервер ответил не тем — список не разобрать';

/** The connectors that the person may use, as far as they could be read. */
export interface ConnectorList extends Observable<KnownConnectors> {
  /** Never fails otherwise than by what is then known. */
  reread(): Promise<void>;
  /** Takes a newer list than any that is still being read. */
  replace(views: readonly ConnectorView[]): void;
}

export function createConnectorList(): ConnectorList {
  const list = createObservable<KnownConnectors>({
    ...{ views: [], searchable: { tools: null, skills: null } },
    ...{ isRead: false, failure: null },
  });
  let asked = 0;
  let shown = 0;
  /** Of several lists the one that was begun last holds, whichever comes first. */
  const show = (mine: number, views: readonly ConnectorView[]) => {
    if (mine < shown) return;
    shown = mine;
    list.set({ views, isRead: true, failure: null });
  };
  const fail = (mine: number, failure: string) => {
    if (mine > shown) list.set({ failure });
  };
  return Object.assign(list, {
    async reread() {
      asked += 1;
      const mine = asked;
      const reply = await bridge()
        .api.request('connectors')
        .catch((): BoxReply => ({ outcome: 'unreachable' }));
      const result = readAdminResult(reply);
      if (!result.ok) return fail(mine, result.message);
      const { searchableTools, searchableSkills } = asJsonObject(result.value);
      list.set({ searchable: { tools: countOf(searchableTools), skills: countOf(searchableSkills) } });
      const views = readConnectors(result.value);
      if (views) show(mine, views);
      else fail(mine, UNREADABLE);
    },
    replace(views: readonly ConnectorView[]) {
      asked += 1;
      show(asked, views);
    },
  });
}

export function workingForModel({ authMode, connection }: ConnectorView): boolean {
  return authMode === 'shared' || connection.status === 'active';
}

export type ConnectedState = 'shared' | Exclude<ConnectorView['connection']['status'], 'revoked'>;

/** How the person stands with one of them. */
export function connectedState({ authMode, connection: { status } }: ConnectorView): ConnectedState {
  if (authMode === 'shared') return 'shared';
  return status === 'revoked' ? 'expired' : status;
}

/** How many of them the person can work with. */
export const workingConnectors = (views: readonly ConnectorView[]) => views.filter(workingForModel).length;

/** Whether a service has ended the person's own access to it. */
export const staleAccess = (views: readonly ConnectorView[]): boolean =>
  views.some(
    ({ authMode, connection: { status } }) => authMode === 'per_user' && (status === 'expired' || status === 'revoked'),
  );

function countOf(value: unknown): number | null {
  return Number.isInteger(value) && Number(value) >= 0 ? Number(value) : null;
}

/** The connectors that the server lets the person use; null when its answer can't be read. */
function readConnectors(body: unknown): readonly ConnectorView[] | null {
  const { connectors } = asJsonObject(body);
  return Array.isArray(connectors) ? connectors.flatMap((value) => readConnector(value) ?? []) : null;
}

function readConnector(value: unknown): ConnectorView | null {
  const { id: givenId, name, slug, description, authMode, tools, personalAccess, connection } = asJsonObject(value);
  const id = firstText(givenId);
  if (id === null) return null;
  const { status, connectedAt, expiresAt, valuesSet } = asJsonObject(connection);
  const fields = readKeyFields(asJsonObject(personalAccess).fields);
  return {
    id,
    name: firstText(name) ?? id,
    slug: firstText(slug) ?? id,
    description: firstText(description),
    authMode: authMode === 'shared' ? 'shared' : 'per_user',
    tools: Array.isArray(tools) ? tools.flatMap((tool) => readTool(tool) ?? []) : [],
    ...(fields.length > 0 && { personalAccess: { fields } }),
    connection: {
      status: connectorConnectionStatuses.find((known) => known === status) ?? 'not_connected',
      connectedAt: firstText(connectedAt),
      expiresAt: firstText(expiresAt),
      ...(valuesSet === true && { valuesSet }),
    },
  };
}

const FIELD_ID = /^[a-z][a-z0-9_]{0,31}$/;

function readKeyFields(values: unknown): readonly KeyField[] {
  if (!Array.isArray(values)) return [];
  return values.map(asJsonObject).flatMap(({ id, label, secret, hint, linkParam }) => {
    if (typeof id !== 'string' || !FIELD_ID.test(id) || typeof label !== 'string' || !label.trim()) return [];
    const parameter = firstText(linkParam);
    return [
      {
        ...{ id, label, secret: secret !== false, hint: firstText(hint) ?? '' },
        ...(parameter !== null && { linkParam: parameter }),
      },
    ];
  });
}

function readTool(value: unknown): ConnectorTool | null {
  const { name: givenName, description, group, alwaysAsk } = asJsonObject(value);
  const name = firstText(givenName);
  if (name === null) return null;
  return { name, description: firstText(description), group: readGroup(group, 'write'), alwaysAsk: alwaysAsk === true };
}
