/*
 * Draws the people of one department and lets them be added, removed or switched between manager
 * and plain member. The members are read here by the department's id, while the known people and
 * the means of making changes come from the parent. A change goes out through the parent's `run`;
 * its answer is handed to `show`, and if `run` reports no success the members are read again.
 * `AddMember` offers those of the loaded people who can still join and leads back into the same
 * `setLevel` that the rows use.
 */
import { useRef } from 'react';
import { Select } from '../../kit/select.tsx';
import { AdminAction, AdminBadge, AdminEmpty, AdminList, AdminRow } from '../../kit/settings/admin-list.tsx';
import { AdminNotice } from '../../kit/settings/admin-notice.tsx';
import { useKeptFocus } from '../../kit/use-kept-focus.ts';
import { personName, type readPeople, type UserRecord } from '../../organisation/catalogue-records.ts';
import type { AdminChanges } from '../../organisation/use-admin-changes.ts';
import { type AdminList as ListOf, useAdminList } from '../../organisation/use-admin-list.ts';
import { type GroupLevel, type GroupMember, grantedLabel, LEVEL_LABEL, readGroupMembers } from './group-members.ts';

interface MembersPanelProps {
  readonly groupId: string;
  /**
   * Derived from the reader itself, so the type follows whatever `readPeople` returns: a list
   * together with a total.
   */
  readonly people: ListOf<ReturnType<typeof readPeople>>;
  /**
   * Shared with the parent: its `busy` disables the buttons here also while the parent creates,
   * renames or deletes a department.
   */
  readonly changes: AdminChanges;
}

/** Who belongs to a department, and what each may do there. */
export function MembersPanel({ groupId: id, people, changes: { busy, notice, run } }: MembersPanelProps) {
  // `members` is null until there is an answer. Code below must keep that apart from an empty
  // array, which means that nobody belongs here.
  const { value: members, failure, reread, show } = useAdminList('groupMembers', readGroupMembers, { params: { id } });
  // Until the people are there this gives no users and a null total, and the null keeps the line
  // about the first N of them from showing.
  const { list: users = [], total = null } = people.value ?? {};
  const panel = useRef<HTMLDivElement>(null);
  useKeptFocus(panel, 'select', 'li');

  // Null when the person isn't among those loaded, which happens when the total exceeds the list;
  // `grantedLabel` is given that null.
  const nameOf = (userId: string) => {
    const user = users.find((known) => known.id === userId);
    return user ? personName(user) : null;
  };
  // Takes exactly what `run` takes. The reread waits until `run` has settled, so it can't overtake
  // the change it is meant to check.
  const change = async (...request: Parameters<typeof run>) => {
    // Without an answer it may have been done all the same.
    if (!(await run(...request))) await reread();
  };
  // Adding and changing a level are one request: `AddMember` comes here with 'member', a row's
  // button with the opposite of the present level. The members in the answer go straight to
  // `show`.
  const setLevel = (userId: string, level: GroupLevel) =>
    void change('groupMemberSet', { params: { id }, body: { userId, level } }, ({ value }) => show(value));
  const remove = (userId: string) =>
    void change('groupMemberRemove', { params: { id, userId } }, ({ value }) => show(value));

  // The parent already shows `notice` below its list. A failure with the same text is left out
  // here, so that one mishap isn't announced twice.
  return (
    <div ref={panel} className="flex flex-col gap-3">
      <AdminNotice message={failure === notice ? null : failure} />
      {!members && failure === null && <AdminEmpty>Загружаем…</AdminEmpty>}
      {members?.length === 0 && <AdminEmpty>В отделе пока никого нет.</AdminEmpty>}
      <AdminList>
        {members?.map((member) => {
          // The button names the level it leads to, not the present one: for a manager it offers
          // to make them a member, and the click sends 'member'. Label and click each test
          // `level`, so they must be changed together.
          const { userId, email, level } = member;
          const name = personName(member);
          const other = level === 'manager' ? 'Сделать участником' : 'Сделать управляющим';
          return (
            <AdminRow
              key={userId}
              title={name}
              subtitle={`${email} · ${grantedLabel(member, nameOf)}`}
              badge={<AdminBadge>{LEVEL_LABEL[level]}</AdminBadge>}
              actions={
                <>
                  <AdminAction
                    label={other}
                    about={name}
                    disabled={busy}
                    onClick={() => setLevel(userId, level === 'manager' ? 'member' : 'manager')}
                  />
                  <AdminAction label="Убрать" about={name} tone="warn" disabled={busy} onClick={() => remove(userId)} />
                </>
              }
            />
          );
        })}
      </AdminList>
      <div className="flex items-center gap-2">
        <AddMember
          isLoading={(!people.value && people.failure === null) || (!members && failure === null)}
          users={users}
          members={members}
          busy={busy}
          onAdd={(userId) => setLevel(userId, 'member')}
        />
        <AdminAction label="Обновить" disabled={busy} onClick={() => void reread()} />
      </div>
      {total !== null && total > users.length && (
        <p className="text-small text-muted-foreground">
          Показаны первые {users.length} сотрудников из {total} — остальных пока не выбрать.
        </p>
      )}
    </div>
  );
}

interface AddMemberProps {
  /**
   * True while people or members are awaited and haven't failed. Without it the still empty
   * `users` would read as a list that failed to load.
   */
  readonly isLoading: boolean;
  readonly users: readonly UserRecord[];
  /** While they aren't known nobody can be added: a manager would become a plain member. */
  readonly members: readonly GroupMember[] | null;
  readonly busy: boolean;
  /**
   * Gets the id as soon as somebody is picked; there is no separate button to confirm.
   */
  readonly onAdd: (userId: string) => void;
}

/**
 * The value is held at the empty option, so after a pick the field shows its invitation again and
 * is ready for the next person. Choosing the empty option itself adds nobody.
 */
function AddMember({ isLoading, users, members, busy, onAdd }: AddMemberProps) {
  // With unknown members this is empty, and an empty list disables the field.
  const addable = members ? addableUsers(users, members) : [];
  return (
    <Select
      aria-label="Кого добавить в отдел"
      value=""
      disabled={busy || addable.length === 0}
      onChange={({ target }) => target.value !== '' && onAdd(target.value)}
      className="max-w-96 flex-1"
    >
      <option value="">{invitation()}</option>
      {addable.map((user) => (
        <option key={user.id} value={user.id}>
          {user.name.trim() ? `${user.name} · ${user.email}` : user.email}
        </option>
      ))}
    </Select>
  );

  // The order matters: loading comes before the empty list, as `users` is empty in both cases.
  // With three people loaded and all three in the department, it says that all those loaded are in
  // already.
  function invitation(): string {
    if (isLoading) return 'Загружаем…';
    if (users.length === 0) return 'Список сотрудников не загрузился';
    return members && addable.length === 0 ? 'Все загруженные уже в отделе' : 'Добавить сотрудника…';
  }
}

/** Nobody who belongs to the department, nor who can't sign in. */
function addableUsers(users: readonly UserRecord[], members: readonly GroupMember[]): readonly UserRecord[] {
  // A set, so that the members aren't searched again for each person. With users a, b (banned) and
  // c, and a as the only member, just c is left.
  const own = new Set(members.map(({ userId }) => userId));
  return users.filter(({ id, banned }) => !banned && !own.has(id));
}
