/*
 * Puts the access list of one connector under a notice about the changes made in it.
 * `useAdminChanges` supplies both the notice and the `run` that `RecordAccess` makes its changes
 * with, and is given `onChanged` from the page.
 */
import { AdminNotice } from '../../kit/settings/admin-notice.tsx';
import type { GroupRecord, UserRecord } from '../../organisation/catalogue-records.ts';
import type { GrantsLoad } from '../../organisation/grants.ts';
import { RecordAccess } from '../../organisation/record-access.tsx';
import { useAdminChanges } from '../../organisation/use-admin-changes.ts';
import type { ConnectorRecord } from '../connector-records.ts';

interface ConnectorAccessProps {
  readonly record: ConnectorRecord;
  readonly grants: GrantsLoad;
  readonly onChanged: () => void;
  readonly groups: readonly GroupRecord[];
  readonly users: readonly UserRecord[];
  readonly busy: boolean;
}

/** Who else may use the connector. */
export function ConnectorAccess({ record, grants, onChanged, groups, users, busy }: ConnectorAccessProps) {
  // `busy` stays in `changes` so as not to clash with the prop of that name; either of the two
  // being true marks the list as busy.
  const { notice, run, ...changes } = useAdminChanges(onChanged);
  return (
    <div className="flex flex-col gap-4">
      <AdminNotice message={notice} />
      <RecordAccess
        kind="connector"
        {...{ record, grants, users, groups }}
        changes={{ busy: busy || changes.busy, run }}
      />
    </div>
  );
}
