/*
 * Draws one department as a row that opens to show its members and can have its name edited in
 * place. It keeps no state: whether it is open or being renamed comes from the parent, and each
 * click is only reported back.
 */
import type { ReactNode } from 'react';
import { AdminAction, AdminBadge } from '../../kit/settings/admin-list.tsx';
import { NewName } from '../../kit/settings/new-name.tsx';
import { PanelRow } from '../../kit/settings/panel-row.tsx';
import type { GroupRecord } from '../../organisation/catalogue-records.ts';

interface GroupRowProps {
  readonly group: GroupRecord;
  /**
   * Turns off renaming and deleting, and is passed on to the panel and the name field.
   */
  readonly busy: boolean;
  readonly isOpen: boolean;
  readonly onOpen: (open: boolean) => void;
  /**
   * While true, the name field stands in for the title, and the badge and all actions, the opener
   * included, are gone.
   */
  readonly isRenamed: boolean;
  readonly onRename: (renamed: boolean) => void;
  /**
   * Gets the name to save. The row itself reports the end of renaming only when the field closes.
   */
  readonly onNewName: (name: string) => void;
  readonly onDelete: () => void;
  /** The members, drawn while the row is open. */
  readonly children: ReactNode;
}

export function GroupRow({ group, busy, isOpen, isRenamed, children, ...props }: GroupRowProps) {
  const { onOpen, onRename, onNewName, onDelete } = props;
  const { name, members } = group;
  // The `staying` selector looks for an aria-label that starts with the same word as the rename
  // action's label, so change the two together.
  return (
    <PanelRow
      about={name}
      busy={busy}
      isOpen={isOpen}
      onOpen={onOpen}
      opener={['Состав', 'Скрыть состав']}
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
      actions={(opener) =>
        !isRenamed && (
          <>
            {opener}
            <AdminAction label="Переименовать" about={name} disabled={busy} onClick={() => onRename(true)} />
            <AdminAction label="Удалить" about={name} tone="warn" disabled={busy} onClick={onDelete} />
          </>
        )
      }
    >
      {children}
    </PanelRow>
  );
}
