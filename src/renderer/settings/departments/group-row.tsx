import { type ReactNode, useRef, useState } from 'react';
import { OWN_ESCAPE } from '../../kit/dialog.tsx';
import { Input } from '../../kit/text-field.tsx';
import { useKeptFocus } from '../../kit/use-kept-focus.ts';
import type { GroupRecord } from '../administration/records.ts';
import { AdminAction, AdminBadge, AdminRow } from '../kit/admin-list.tsx';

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
  const row = useRef<HTMLLIElement>(null);
  useKeptFocus(row, '[aria-label^="Переименовать"]');
  return (
    <AdminRow
      ref={row}
      title={isRenamed ? <NewName name={name} busy={busy} onSave={onNewName} onClose={() => onRename(false)} /> : name}
      badge={!isRenamed && <AdminBadge>{members} чел.</AdminBadge>}
      actions={
        !isRenamed && (
          <>
            <AdminAction
              label={isOpen ? 'Скрыть состав' : 'Состав'}
              aria-label={`${isOpen ? 'Скрыть состав' : 'Состав'}: ${name}`}
              expanded={isOpen}
              controls={panel}
              disabled={busy}
              onClick={() => onOpen(!isOpen)}
            />
            <AdminAction
              label="Переименовать"
              aria-label={`Переименовать: ${name}`}
              disabled={busy}
              onClick={() => onRename(true)}
            />
            <AdminAction
              label="Удалить"
              aria-label={`Удалить: ${name}`}
              tone="warn"
              disabled={busy}
              onClick={onDelete}
            />
          </>
        )
      }
    >
      {isOpen && <div id={panel}>{children}</div>}
    </AdminRow>
  );
}

interface NewNameProps {
  readonly name: string;
  readonly busy: boolean;
  readonly onSave: (name: string) => void;
  readonly onClose: () => void;
}

function NewName({ name, busy, onSave, onClose }: NewNameProps) {
  const [text, setText] = useState(name);
  const cannotSave = busy || text.trim() === '';
  const save = () => !cannotSave && onSave(text.trim());
  return (
    <span className="flex flex-1 items-center gap-2">
      <Input
        {...OWN_ESCAPE}
        autoFocus
        aria-label={`Название отдела «${name}»`}
        readOnly={busy}
        value={text}
        onChange={({ target }) => setText(target.value)}
        onKeyDown={({ key }) => {
          if (key === 'Enter') save();
          if (key === 'Escape' && !busy) onClose();
        }}
      />
      <AdminAction label="Сохранить" disabled={cannotSave} onClick={save} />
      <AdminAction label="Отмена" disabled={busy} onClick={onClose} />
    </span>
  );
}
