import type { GrantsLoad } from '../../settings/administration/grants.ts';
import { GrantsEditor } from '../../settings/administration/grants-editor.tsx';
import type { GroupRecord, UserRecord } from '../../settings/administration/records.ts';
import { useAdminChanges } from '../../settings/administration/use-admin-changes.ts';
import { AdminEmpty } from '../../settings/kit/admin-list.tsx';
import { AdminNotice } from '../../settings/kit/admin-notice.tsx';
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
  const changes = useAdminChanges(onChanged);
  const { id, scope, enabled } = record;
  if (scope.kind !== 'group') {
    return (
      <AdminEmpty>
        {enabled
          ? 'Коннектор видят все сотрудники — выдавать доступ поимённо не нужно.'
          : 'Коннектор выключен — его не видит никто, и выдавать доступ не к чему.'}
      </AdminEmpty>
    );
  }
  if (grants.state === 'loading') return <AdminEmpty>Загружаем выданные доступы…</AdminEmpty>;
  if (grants.state === 'failed') return <AdminNotice message={grants.reason} />;
  return (
    <div className="flex flex-col gap-4">
      <AdminNotice message={changes.notice} />
      <GrantsEditor
        grants={grants.list}
        users={users}
        groups={groups}
        busy={busy || changes.busy}
        ownGroupId={scope.groupId}
        onAdd={(subject) => void changes.run('connectorGrantCreate', { params: { id }, body: subject })}
        onRemove={(grantId) => void changes.run('connectorGrantDelete', { params: { id, grantId } })}
      />
    </div>
  );
}
