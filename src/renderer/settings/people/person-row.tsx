/*
 * Draws one person of the list with the actions an administrator has: role, accesses, password and
 * block. The row holds no state about what is open; it reports each wish through a callback and is
 * told the outcome by its props. Only the text of a new password lives here, in `NewPassword`. The
 * accesses unfold as the body of the row, the password field as its form.
 */
import { useState } from 'react';
import { Button } from '../../kit/button.tsx';
import { OWN_ESCAPE } from '../../kit/dialog.tsx';
import { endOnKeys } from '../../kit/end-on-keys.ts';
import { Select } from '../../kit/select.tsx';
import { AdminAction, AdminBadge } from '../../kit/settings/admin-list.tsx';
import { useUnsaved } from '../../kit/settings/leave-guard.tsx';
import { PanelRow } from '../../kit/settings/panel-row.tsx';
import { Labeled } from '../../kit/settings/setting-fields.tsx';
import { personName, type Role, readRoleValue, type UserRecord } from '../../organisation/catalogue-records.ts';
import { ROLE_LABEL } from './role-label.ts';
import { MIN_PASSWORD } from './temporary-password.ts';
import { UserAccessPanel } from './user-access-panel.tsx';

interface PersonRowProps {
  readonly person: UserRecord;
  /** Everybody who is known by name. */
  readonly people: readonly UserRecord[];
  /**
   * Locks the role and the block, so nobody can demote or shut out themselves from their own row.
   * Accesses and password stay within reach.
   */
  readonly isSelf: boolean;
  /**
   * Depends on who is signed in, not on the person in the row. Without it the role is shown but
   * can't be changed.
   */
  readonly canSetRole: boolean;
  readonly busy: boolean;
  readonly showsAccess: boolean;
  readonly onAccess: (open: boolean) => void;
  /**
   * Held by the parent, like `showsAccess`, so that it can close this row when another one opens.
   */
  readonly asksPassword: boolean;
  readonly onPassword: (open: boolean) => void;
  /**
   * Gets the text as typed, without any check of its length here.
   */
  readonly onNewPassword: (password: string) => void;
  readonly onRole: (role: Role) => void;
  /**
   * True asks for a block, false for its end; the row sends the opposite of `banned`.
   */
  readonly onBlock: (block: boolean) => void;
}

export function PersonRow({ person, people, isSelf, canSetRole, busy, ...props }: PersonRowProps) {
  const { showsAccess, onAccess, asksPassword, onPassword, onNewPassword, onRole, onBlock } = props;
  // The id is also the key of the access panel: another person in this row gets a fresh panel,
  // with neither the search nor the answer of the one before.
  const { id, email, role, banned } = person;
  // Passed along to the actions as well, since each row repeats the same labels and only the name
  // tells them apart.
  const name = personName(person);
  return (
    <PanelRow
      about={name}
      busy={busy}
      isOpen={showsAccess}
      onOpen={onAccess}
      opener={['Доступы', 'Скрыть доступы']}
      staying='[aria-label^="Пароль"]'
      title={name}
      subtitle={email}
      badge={banned && <AdminBadge tone="warn">заблокирован</AdminBadge>}
      actions={(opener) => (
        <>
          <RoleSelect name={name} value={role} disabled={busy || isSelf || !canSetRole} onChange={onRole} />
          {opener}
          <AdminAction
            label="Пароль"
            about={name}
            expanded={asksPassword}
            disabled={busy}
            onClick={() => onPassword(!asksPassword)}
          />
          <span className="flex w-32 justify-end @max-lg:w-auto">
            <AdminAction
              label={banned ? 'Разблокировать' : 'Заблокировать'}
              about={name}
              tone={banned ? 'muted' : 'warn'}
              disabled={busy || isSelf}
              onClick={() => onBlock(!banned)}
            />
          </span>
        </>
      )}
      form={
        asksPassword && <NewPassword name={name} busy={busy} onSave={onNewPassword} onClose={() => onPassword(false)} />
      }
    >
      <UserAccessPanel key={id} userId={id} users={people} />
    </PanelRow>
  );
}

interface RoleSelectProps {
  readonly name: string;
  readonly value: Role | null;
  readonly disabled: boolean;
  readonly onChange: (role: Role) => void;
}

/**
 * The order in which the roles are offered, from the fewest rights to the most.
 */
const OFFERED_ROLES = ['member', 'admin', 'owner'] as const;

/**
 * The value comes from the record, so a choice is only a request: the new role shows once the
 * person is read with it.
 */
function RoleSelect({ name, value, disabled, onChange }: RoleSelectProps) {
  return (
    <Select
      quiet
      aria-label={`Роль: ${name}`}
      value={value ?? 'member'}
      disabled={disabled}
      onChange={({ target }) => {
        // The DOM gives a plain string. Whatever `readRoleValue` doesn't take for a role is
        // dropped without a call.
        const role = readRoleValue(target.value);
        if (role) onChange(role);
      }}
    >
      {OFFERED_ROLES.map((role) => (
        <option key={role} value={role}>
          {ROLE_LABEL[role]}
        </option>
      ))}
    </Select>
  );
}

interface NewPasswordProps {
  readonly name: string;
  readonly busy: boolean;
  readonly onSave: (password: string) => void;
  readonly onClose: () => void;
}

/**
 * While busy the field is read-only but still hears keys, so both key handlers test `busy`
 * themselves. The buttons are simply off.
 */
function NewPassword({ name, busy, onSave, onClose }: NewPasswordProps) {
  // Lives only as long as the form is shown: closing it drops what was typed.
  const [password, setPassword] = useState('');
  // Even a single space counts as unsaved, as the password is never trimmed.
  useUnsaved(password !== '');
  // Stands above the field as it is; the field's `name` adds the person to it, to tell whose
  // password this is.
  const label = `Новый временный пароль (от ${MIN_PASSWORD} символов)`;
  return (
    <div className="grid grid-cols-[1fr_auto_auto] items-end gap-2">
      <Labeled
        {...OWN_ESCAPE}
        autoFocus
        label={label}
        name={`${label}: ${name}`}
        readOnly={busy}
        value={password}
        onChange={setPassword}
        onKeyDown={endOnKeys(
          () => !busy && onSave(password),
          () => !busy && onClose(),
        )}
      />
      <Button look="outline" off={busy} onClick={() => onSave(password)}>
        Сменить
      </Button>
      <Button off={busy} onClick={onClose}>
        Отмена
      </Button>
    </div>
  );
}
