import type { ConnectorView } from '../connector-list.ts';

interface ToolPermissionsPanelProps {
  readonly connectorId: string;
  readonly tools: ConnectorView['tools'];
  /** In the place of the tools where there are none. */
  readonly emptyWords: string;
  /** The person has decided otherwise about some of them. */
  readonly onChanged: () => void;
}

export function ToolPermissionsPanel(_props: ToolPermissionsPanelProps) {
  return null;
}
