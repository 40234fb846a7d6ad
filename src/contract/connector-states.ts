/**
 * Lists the authentication modes and connection statuses of connectors and derives a union type
 * from each.
 */
export const connectorAuthModes = ['shared', 'per_user'] as const;
export type ConnectorAuthMode = (typeof connectorAuthModes)[number];

export const connectorConnectionStatuses = ['active', 'expired', 'revoked', 'key_rejected', 'needs_update'] as const;
export type ConnectorConnectionStatus = (typeof connectorConnectionStatuses)[number];
