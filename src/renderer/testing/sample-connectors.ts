import type { ConnectorView } from '../connectors/connector-list.ts';

type Status = ConnectorView['connection']['status'];

/** A connector to which each person signs in by themselves. */
export const connector = (slug: string, status: Status, more: Partial<ConnectorView> = {}): ConnectorView => ({
  ...{ id: `id-${slug}`, slug, name: slug.toUpperCase(), description: null, authMode: 'per_user', tools: [] },
  connection: { status, connectedAt: null, expiresAt: null },
  ...more,
});
