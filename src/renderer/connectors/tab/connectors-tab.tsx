import type { Role } from '../../settings/administration/records.ts';
import type { ConnectorView } from '../connector-list.ts';

interface ConnectorsTabProps {
  readonly role: Role | null;
  /** Whoever is signed in; their unsaved connector is kept for them. */
  readonly selfId: string | null;
  /** The connector whose page opens at once. */
  readonly openRow: string | null;
  /** Learns of each list that the tab reads. */
  readonly onViews: (views: readonly ConnectorView[]) => void;
  readonly onDirtyChange: (dirty: boolean) => void;
}

export function ConnectorsTab(_props: ConnectorsTabProps) {
  return null;
}
