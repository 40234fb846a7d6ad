/*
 * Shows who else may use one catalogue record, and lets grants be added or removed. A record that
 * isn't a department's gets only a remark, chosen by its kind and by whether it is enabled. For a
 * department's record the state of the loaded grants decides between a remark, a notice of failure
 * and the editor. The editor's changes go out through the run function that the parent passes in,
 * and its busy flag is handed to the editor.
 */
import type { ReactNode } from 'react';
import { AdminNotice } from '../kit/settings/admin-notice.tsx';
import type { CatalogRecord, GroupRecord, UserRecord } from './catalogue-records.ts';
import type { GrantsLoad } from './grants.ts';
import { GrantsEditor } from './grants-editor.tsx';
import type { AdminChanges } from './use-admin-changes.ts';

/** Why nobody needs to be given a record of the whole company. */
const NO_GRANTS = {
  model: {
    on: 'Модель видят все сотрудники — выдавать доступ поимённо не нужно.',
    off: 'Модель выключена — её не видит никто, и выдавать доступ не к чему.',
  },
  skill: {
    on: 'Навык видят все сотрудники — выдавать доступ поимённо не нужно.',
    off: 'Навык выключен — его не видит никто, и выдавать доступ не к чему.',
  },
  connector: {
    on: 'Коннектор видят все сотрудники — выдавать доступ поимённо не нужно.',
    off: 'Коннектор выключен — его не видит никто, и выдавать доступ не к чему.',
  },
};

interface RecordAccessProps {
  /**
   * Also the start of the operation names: 'skill' gives 'skillGrantCreate' and
   * 'skillGrantDelete'. A new kind needs texts in NO_GRANTS and both of these operations.
   */
  readonly kind: keyof typeof NO_GRANTS;
  readonly record: Pick<CatalogRecord, 'id' | 'scope' | 'enabled'>;
  readonly grants: GrantsLoad;
  readonly users: readonly UserRecord[];
  readonly groups: readonly GroupRecord[];
  readonly changes: Pick<AdminChanges, 'busy' | 'run'>;
}

/** Who may use a record of a catalogue besides those whose it is. */
export function RecordAccess({ kind, record, grants, users, groups, changes: { busy, run } }: RecordAccessProps) {
  const { id, scope, enabled } = record;
  // This has to come before the look at the grants: useGrants reads none for such a record and
  // would report 'loading' for good. It also narrows the scope, so that groupId can be read below.
  if (scope.kind !== 'group') return <Remark>{NO_GRANTS[kind][enabled ? 'on' : 'off']}</Remark>;
  if (grants.state === 'loading') return <Remark>Загружаем выданные доступы…</Remark>;
  if (grants.state === 'failed') return <AdminNotice message={grants.reason} />;
  // Undefined when the department isn't in the list. Then only the remark about it is left out;
  // the editor still gets the id from the scope.
  const owner = groups.find((group) => group.id === scope.groupId);
  return (
    <div className="flex flex-col gap-2">
      {enabled && owner && <Remark>Отдел «{owner.name}» видит эту запись и так. Здесь её открывают остальным.</Remark>}
      <GrantsEditor
        grants={grants.list}
        users={users}
        groups={groups}
        busy={busy}
        ownGroupId={scope.groupId}
        onAdd={(body) => void run(`${kind}GrantCreate`, { params: { id }, body })}
        onRemove={(grantId) => void run(`${kind}GrantDelete`, { params: { id, grantId } })}
      />
    </div>
  );
}

const Remark = ({ children }: { readonly children: ReactNode }) => (
  <p className="text-small text-muted-foreground">{children}</p>
);
