/** What the interface page may read from the server by name. */
export const BRIDGE_OPERATIONS = ['me', 'connectors', 'presets', 'toolDecisions'] as const;
export type BridgeOperation = (typeof BRIDGE_OPERATIONS)[number];

export function isBridgeOperation(name: unknown): name is BridgeOperation {
  return BRIDGE_OPERATIONS.some((operation) => operation === name);
}

/** A request of the administration screens: the page names an operation, never an address. */
export interface AdminRequest {
  readonly operation: string;
  /** Identifiers that stand in the operation's path. */
  readonly params?: Readonly<Record<string, string>> | undefined;
  readonly query?: Readonly<Record<string, string>> | undefined;
  readonly body?: unknown;
  readonly bytes?: Uint8Array | undefined;
}
