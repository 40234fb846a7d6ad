/*
 * Lists the people with their rights and carries out what is asked for in the rows and in the form
 * above them. One `useAdminChanges` serves both, so a running change turns all of them busy and
 * there is one notice for every outcome. It is given `people.reread`, so the list can be read anew
 * after a change. Which row is unfolded is kept here, by id.
 */
import { useState } from 'react';
import { AdminEmpty, AdminList, AdminSection } from '../../kit/settings/admin-list.tsx';
import { AdminNotice } from '../../kit/settings/admin-notice.tsx';
import { canSetRole, type Role, readPeople } from '../../organisation/catalogue-records.ts';
import { useAdminChanges } from '../../organisation/use-admin-changes.ts';
import { useAdminList } from '../../organisation/use-admin-list.ts';
import { NewPerson } from './new-person.tsx';
import { PersonRow } from './person-row.tsx';
import { shortPassword } from './temporary-password.ts';

interface UsersTabProps {
  /**
   * Decides whether the roles in the rows can be changed at all.
   */
  readonly role: Role | null;
  /** Whoever is signed in. */
  readonly selfId: string | null;
}

/** Everybody who can sign in, with their rights. */
export function UsersTab({ role, selfId }: UsersTabProps) {
  const people = useAdminList('usersList', readPeople);
  const changes = useAdminChanges(people.reread);
  const { busy, notice, tell, run } = changes;
  // One id rather than a flag in each row, so opening the accesses of one person closes those of
  // another.
  const [accessOf, setAccessOf] = useState<string | null>(null);
  // Apart from `accessOf`: a password can be asked for while accesses are open, in the same row or
  // another.
  const [passwordOf, setPasswordOf] = useState<string | null>(null);

  const changePassword = (userId: string, newPassword: string) => {
    // Refused before anything is sent; the field stays open with what was typed, so it can be made
    // longer.
    const refusal = shortPassword(newPassword);
    if (refusal) return tell(refusal);
    // Closing the field is left to `run` as its follow-up, not done as soon as the request goes
    // out.
    void run('userSetPassword', { body: { userId, newPassword } }, () => setPasswordOf(null));
  };
  // A null list hasn't been read, an empty one has nobody in it, and each has its own text. The
  // total may exceed the list: with 50 people read out of 120, a warning tells that only the first
  // 50 are shown.
  const { list = null, total = null } = people.value ?? {};

  return (
    <div className="flex flex-col gap-6">
      <NewPerson selfId={selfId} changes={changes} />
      <AdminSection title={list ? `Сотрудники · ${list.length}` : 'Сотрудники'}>
        {!list && people.failure === null && <AdminEmpty>Загружаем…</AdminEmpty>}
        {list?.length === 0 && <AdminEmpty>Пока никого нет</AdminEmpty>}
        <AdminList>
          {list?.map((person) => (
            <PersonRow
              key={person.id}
              person={person}
              people={list}
              isSelf={person.id === selfId}
              canSetRole={canSetRole(role)}
              busy={busy}
              showsAccess={person.id === accessOf}
              onAccess={(open) => setAccessOf(open ? person.id : null)}
              asksPassword={person.id === passwordOf}
              onPassword={(open) => setPasswordOf(open ? person.id : null)}
              onNewPassword={(password) => changePassword(person.id, password)}
              onRole={(role) => void run('userSetRole', { body: { userId: person.id, role } })}
              onBlock={(block) => void run(block ? 'userBan' : 'userUnban', { body: { userId: person.id } })}
            />
          ))}
        </AdminList>
        {list && total !== null && total > list.length && (
          <p className="text-small text-destructive">
            Показаны первые {list.length} из {total}. Остальные в список не поместились — постраничного просмотра пока
            нет.
          </p>
        )}
      </AdminSection>
      <p className="text-small text-muted-foreground">
        Удалить сотрудника нельзя — сервер этого не позволяет никому, включая владельца. Ушедшего блокируют: активные
        сессии перестают работать, и войти он больше не может.
      </p>
      <AdminNotice message={notice ?? people.failure} />
    </div>
  );
}
