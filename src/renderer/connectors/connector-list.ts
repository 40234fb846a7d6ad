import {
  type ConnectorAuthMode,
  type ConnectorConnectionStatus,
  connectorConnectionStatuses,
} from '../../contract/connector-states.ts';
import { asJsonObject } from '../../contract/json-object.ts';
import { firstText } from '../../shared/first-text.ts';
import { bridge } from '../page-bridge.ts';
import { createObservable, type Observable } from '../state/observable.ts';

/** An outside service as the person may use it. */
export interface ConnectorView {
  readonly id: string;
  /** Stands in the names of its tools; never holds a dash. */
  readonly slug: string;
  readonly name: string;
  readonly description: string | null;
  readonly authMode: ConnectorAuthMode;
  readonly tools: readonly ConnectorTool[];
  readonly connection: {
    readonly status: ConnectorConnectionStatus | 'not_connected';
    readonly connectedAt: string | null;
    readonly expiresAt: string | null;
  };
}

interface ConnectorTool {
  readonly name: string;
  readonly description: string | null;
}

/** How many there are that the agent isn't shown, but can find; null when the server doesn't say. */
export interface Searchable {
  readonly tools: number | null;
  readonly skills: number | null;
}

interface KnownConnectors {
  readonly views: readonly ConnectorView[];
  readonly searchable: Searchable;
}

/** The connectors that the person may use, as far as they could be read. */
export interface ConnectorList extends Observable<KnownConnectors> {
  reread(): Promise<void>;
}

export function createConnectorList(): ConnectorList {
  const list = createObservable<KnownConnectors>({ views: [], searchable: { tools: null, skills: null } });
  let asked = 0;
  let shown = 0;
  return Object.assign(list, {
    async reread() {
      asked += 1;
      const mine = asked;
      const reply = await bridge().api.request('connectors');
      const known = reply.outcome === 'response' && reply.status === 200 ? readConnectors(reply.body) : null;
      // Of several readings the one that began last holds, whichever answers first.
      if (known === null || mine < shown) return;
      shown = mine;
      list.set(known);
    },
  });
}

/** The connectors that the server lets the person use; null when its answer can't be read. */
function readConnectors(body: unknown): KnownConnectors | null {
  const { connectors, searchableTools, searchableSkills } = asJsonObject(body);
  if (!Array.isArray(connectors)) return null;
  return {
    views: connectors.flatMap((value) => readConnector(value) ?? []),
    searchable: { tools: countOf(searchableTools), skills: countOf(searchableSkills) },
  };
}

const countOf = (value: unknown) => (Number.isSafeInteger(value) && Number(value) >= 0 ? Number(value) : null);

function readConnector(value: unknown): ConnectorView | null {
  const { id: givenId, name, slug, description, authMode, tools, connection } = asJsonObject(value);
  const id = firstText(givenId);
  if (id === null) return null;
  const { status, connectedAt, expiresAt } = asJsonObject(connection);
  return {
    id,
    name: firstText(name) ?? id,
    slug: firstText(slug) ?? id,
    description: firstText(description),
    authMode: authMode === 'shared' ? 'shared' : 'per_user',
    tools: Array.isArray(tools) ? tools.flatMap((tool) => readTool(tool) ?? []) : [],
    connection: {
      status: connectorConnectionStatuses.find((known) => known === status) ?? 'not_connected',
      connectedAt: firstText(connectedAt),
      expiresAt: firstText(expiresAt),
    },
  };
}

function readTool(value: unknown): ConnectorTool | null {
  const { name: givenName, description } = asJsonObject(value);
  const name = firstText(givenName);
  return name === null ? null : { name, description: firstText(description) };
}
