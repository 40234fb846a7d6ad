import type { ReactNode } from 'react';
import type { AdminOperation } from '../../../shared/admin-operations.ts';
import type { GroupRecord, RecordScope, UserRecord } from '../../settings/administration/records.ts';
import type { ConnectorRecord } from '../connector-records.ts';
import type { ConnectorRow } from '../rows/connector-rows.ts';

interface ConnectorPageProps {
  readonly row: ConnectorRow;
  /** What the list offers to do with the connector. */
  readonly action: ReactNode;
  /** Null where the administration didn't tell of it. */
  readonly record: ConnectorRecord | null;
  readonly groups: readonly GroupRecord[];
  readonly users: readonly UserRecord[];
  readonly canManage: boolean;
  readonly busy: boolean;
  /** What is being done with this connector. */
  readonly progress: { readonly operation: AdminOperation; readonly words: string } | null;
  readonly notice: string | null;
  /** Whoever is signed in; what they don't save is kept for them. */
  readonly selfId: string | null;
  readonly onDirtyChange: (dirty: boolean) => void;
  readonly onSave: (patch: object, id: string) => Promise<boolean>;
  readonly onMove: (scope: RecordScope, id: string) => Promise<boolean>;
  readonly onProbe: (id: string) => void;
  /** Tools were approved, or an approval taken back. */
  readonly onApplied: () => void;
  /** Has asked already where something would be lost. */
  readonly onBack: () => void;
}

export function ConnectorPage(_props: ConnectorPageProps) {
  return null;
}
