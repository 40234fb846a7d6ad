/*
 * Turns the server's untyped answer into connector views, checking each field on the way. A bad
 * entry is left out or filled with a default, so one of them doesn't cost the person the whole
 * list.
 */
import { connectorConnectionStatuses } from '../../contract/connector-states.ts';
import { asJsonObject } from '../../contract/json-object.ts';
import { firstText } from '../../shared/first-text.ts';
import type { ConnectorTool, ConnectorView } from './connector-view.ts';

/** The connectors that the server lets the person use; null when its answer can't be read. */
export function readConnectors(body: unknown): readonly ConnectorView[] | null {
  const { connectors } = asJsonObject(body);
  // Null means that there was no list at all, unlike an empty one. `?? []` makes `flatMap` drop an
  // entry that couldn't be read.
  return Array.isArray(connectors) ? connectors.flatMap((value) => readConnector(value) ?? []) : null;
}

function readConnector(value: unknown): ConnectorView | null {
  const { id: givenId, name, slug, description, authMode, tools, connection } = asJsonObject(value);
  const id = firstText(givenId);
  // The id is the one field that can't be replaced. It also fills in for others: `crm` without a
  // name or slug is called `crm` in both.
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

/**
 * A tool without a name is dropped; one without a description is kept with null.
 */
function readTool(value: unknown): ConnectorTool | null {
  const { name: givenName, description } = asJsonObject(value);
  const name = firstText(givenName);
  return name === null ? null : { name, description: firstText(description) };
}
