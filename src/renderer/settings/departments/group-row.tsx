import type { ReactNode } from 'react';
import type { GroupRecord } from '../administration/catalogue-records.ts';
import { AdminAction, AdminBadge, AdminRow } from '../kit/admin-list.tsx';
import { NewName } from '../kit/new-name.tsx';

interface GroupRowProps {
  readonly group: GroupRecord;
  readonly busy: boolean;
  readonly isOpen: boolean;
  readonly onOpen: (open: boolean) => void;
  readonly isRenamed: boolean;
  readonly onRename: (renamed: boolean) => void;
  readonly onNewName: (name: string) => void;
  readonly onDelete: () => void;
  /** The members, drawn while the row is open. */
  readonly children: ReactNode;
}

export function GroupRow({ group, busy, isOpen, isRenamed, children, ...props }: GroupRowProps) {
  const { onOpen, onRename, onNewName, onDelete } = props;
  const { id, name, members } = group;
  const panel = `members-${id}`;
  return (
    <AdminRow
      staying='[aria-label^="Переименовать"]'
      title={
        isRenamed ? (
          <NewName
            label={`Название отдела «${name}»`}
            name={name}
            busy={busy}
            onSave={onNewName}
            onClose={() => onRename(false)}
          />
        ) : (
          name
        )
      }
      badge={!isRenamed && <AdminBadge>{members} чел.</AdminBadge>}
      actions={
        !isRenamed && (
          <>
            <AdminAction
              label={isOpen ? 'Скрыть состав' : 'Состав'}
              about={name}
              expanded={isOpen}
              controls={panel}
              disabled={busy}
              onClick={() => onOpen(!isOpen)}
            />
            <AdminAction label="Переименовать" about={name} disabled={busy} onClick={() => onRename(true)} />
            <AdminAction label="Удалить" about={name} tone="warn" disabled={busy} onClick={onDelete} />
          </>
        )
      }
    >
      {isOpen && <div id={panel}>{children}</div>}
    </AdminRow>
  );
}
