/*
 * Draws the list of grants on a department's record, with a button to withdraw each, and a row for
 * giving access to one more department or person. It changes no grants itself: both actions go to
 * the caller through `onAdd` and `onRemove`, and the list shows whatever `grants` the caller
 * passes next. Its only state of its own is the choice in the select.
 */
import { useRef, useState } from 'react';
import { AddButton } from '../kit/add-button.tsx';
import { Select } from '../kit/select.tsx';
import { AdminAction } from '../kit/settings/admin-list.tsx';
import { useKeptFocus } from '../kit/use-kept-focus.ts';
import type { AdminGrant, GroupRecord, UserRecord } from './catalogue-records.ts';
import { subjectLabel } from './grants.ts';

/**
 * Exactly one of the two ids, unlike `AdminGrant`, where both fields are present and may be null.
 */
type GrantSubject = { readonly subjectUserId: string } | { readonly subjectGroupId: string };

interface GrantsEditorProps {
  readonly grants: readonly AdminGrant[];
  readonly users: readonly UserRecord[];
  readonly groups: readonly GroupRecord[];
  /**
   * Blocks withdrawing, choosing and adding alike while it is true.
   */
  readonly busy: boolean;
  /** The department that the record belongs to. */
  readonly ownGroupId?: string | null;
  readonly onAdd: (subject: GrantSubject) => void;
  readonly onRemove: (grantId: string) => void;
}

/** Who else may use a department's record. */
export function GrantsEditor({ grants, users, groups, busy, ownGroupId = null, onAdd, onRemove }: GrantsEditorProps) {
  const editor = useRef<HTMLDivElement>(null);
  useKeptFocus(editor, 'select');
  // Holds the value of the chosen option: `group:` or `user:` followed by the id, or an empty text
  // while nothing is chosen. The prefix keeps a department and a person with the same id apart.
  const [subject, setSubject] = useState('');
  const add = () => {
    // Cuts at the first colon only, so an id may hold colons itself: `group:a:b` gives `a:b`. With
    // the empty choice `indexOf` gives -1, the slice starts at 0 and the id stays empty, so
    // nothing is added.
    const colon = subject.indexOf(':');
    const id = subject.slice(colon + 1);
    if (id !== '') onAdd(subject.startsWith('group:') ? { subjectGroupId: id } : { subjectUserId: id });
  };
  return (
    <div ref={editor} className="flex flex-col gap-2 text-small">
      {grants.length === 0 && <p className="text-muted-foreground">Доступ пока никому не выдан.</p>}
      <ul className="empty:hidden">
        {grants.map((grant) => {
          // Also handed to the button as `about`, since the label «Отозвать» is the same in each
          // row.
          const label = subjectLabel(grant, users, groups);
          return (
            <li key={grant.id} className="flex items-center justify-between gap-3">
              <span className="truncate font-medium">{label}</span>
              <AdminAction
                label="Отозвать"
                about={label}
                tone="warn"
                disabled={busy}
                onClick={() => onRemove(grant.id)}
              />
            </li>
          );
        })}
      </ul>
      <div className="flex items-center gap-2">
        <Select
          aria-label="Кому выдать доступ"
          value={subject}
          disabled={busy}
          onChange={({ target }) => setSubject(target.value)}
          className="max-w-80 flex-1"
        >
          <option value="">— кому выдать —</option>
          {groups
            .filter(({ id }) => id !== ownGroupId)
            .map(({ id, name }) => (
              <option key={id} value={`group:${id}`}>
                отделу «{name}»
              </option>
            ))}
          {users.map(({ id, email, name }) => (
            <option key={id} value={`user:${id}`}>
              {email || name}
            </option>
          ))}
        </Select>
        <AddButton label="Выдать" off={busy || subject === ''} onClick={add} />
      </div>
    </div>
  );
}
