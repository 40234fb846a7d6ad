import type { GroupRecord } from '../../settings/administration/records.ts';

interface NewConnectorProps {
  readonly groups: readonly GroupRecord[];
  readonly busy: boolean;
  /** What the server is doing for it. */
  readonly progress: string | null;
  /** Whoever is signed in; what they don't save is kept for them. */
  readonly selfId: string | null;
  readonly onDirtyChange: (dirty: boolean) => void;
  /** False when it was refused: the form stays as it is. */
  readonly onCreate: (body: object) => Promise<boolean>;
}

/** The section in which an administrator adds a connector. */
export function NewConnector(_props: NewConnectorProps) {
  return null;
}
