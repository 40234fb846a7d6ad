import { createContext, useContext } from 'react';
import type { ConnectorView } from './connector-list.ts';

/** What a chat offers about connectors to all that is drawn in it. */
export interface ConnectorHelp {
  readonly views: readonly ConnectorView[];
  /** Opens the settings at one connector, or at their list; null where the chat can't. */
  readonly open: ((id: string | null) => void) | null;
  /** Starts to connect one. */
  readonly connect: ((id: string, onRefused: () => void) => void) | null;
  /** Those that the chat's preset needs. */
  readonly preset: PresetConnections | null;
}

export interface PresetConnections {
  readonly title: string;
  readonly rows: readonly PresetConnection[];
}

export interface PresetConnection {
  readonly id: string;
  readonly name: string;
  /** How it stands with it. */
  readonly label: string;
  /** What a press would do about it; null for one that works. */
  readonly action: string | null;
}

export const ConnectorHelpContext = createContext<ConnectorHelp>({
  views: [],
  open: null,
  connect: null,
  preset: null,
});

export const useConnectorHelp = (): ConnectorHelp => useContext(ConnectorHelpContext);
