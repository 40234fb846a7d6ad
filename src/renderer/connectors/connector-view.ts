import type { ConnectorAuthMode, ConnectorConnectionStatus } from '../../contract/connector-states.ts';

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

export interface ConnectorTool {
  readonly name: string;
  readonly description: string | null;
}
