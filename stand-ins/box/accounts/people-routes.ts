/*
 * Lets administrators list and create accounts, change roles and passwords, and block or unblock
 * people. A change to an existing account loads the row, refuses with a status and a reason if a
 * rule forbids it, and only then writes and answers with the row read afresh. The rules turn on
 * who is an owner: the caller, the person being changed, and whoever else would remain. Blocking
 * also reaches into the sessions, which it ends together with the change to the row.
 */
import { z } from 'zod';
import type { Routes } from '../../local-server.ts';
import type { BoxParts } from '../box-parts.ts';
import { ReadyReply, refuse } from '../checked-routes.ts';
import { newIdentifier } from '../storage/new-identifier.ts';
import { hashPassword } from './password.ts';
import { type Person, ROLES, type Role } from './sessions.ts';

const ACCOUNTS = '/api/auth/admin';
const MOST_LISTED = 200;
const MIN_PASSWORD_LENGTH = 12;

const personSchema = z.object({
  id: z.string(),
  email: z.string(),
  name: z.string(),
  role: z.enum(ROLES),
  banned: z.boolean(),
  createdAt: z.iso.datetime(),
});
const listSchema = z.object({ users: z.array(personSchema), total: z.int() });
/**
 * Query values arrive as text, hence the coercion. Without a limit 200 are listed; 0 or 201
 * doesn't fit the schema.
 */
const listQuerySchema = z.object({ limit: z.coerce.number().int().min(1).max(MOST_LISTED).default(MOST_LISTED) });
const newPassword = z.string().min(MIN_PASSWORD_LENGTH);
const emailSchema = z.string().trim().toLowerCase().pipe(z.email());
const newPersonSchema = z.object({ email: emailSchema, name: z.string().trim().min(1), password: newPassword });
/**
 * The role is left as a plain string so that isRole can turn down an unknown one with a code of
 * its own.
 */
const roleChangeSchema = z.object({ userId: z.string(), role: z.string() });
const passwordChangeSchema = z.object({ userId: z.string(), newPassword });
const oneSchema = z.object({ userId: z.string() });
const answer = z.object({ user: personSchema });

interface PersonRow extends Person {
  readonly banned: number;
  readonly created_ms: number;
}

/** The refusals of the account administration name their reason in `code`. */
const refuseWithCode = (status: number, code: string) => new ReadyReply({ status, body: { code } });

/** What administrators do with people's accounts. Only an owner touches another owner's, and one owner always stays. */
export function peopleRoutes({ database, sessions, routes }: BoxParts): Routes {
  const COLUMNS = 'id, email, name, role, banned, created_ms';
  const find = (id: string) => database.first<PersonRow>(`SELECT ${COLUMNS} FROM people WHERE id = ?`, id);
  // The table keeps `banned` as a number and the time in milliseconds, while the answer has a
  // boolean and an ISO string. The other columns pass through as they are, so a column added to
  // COLUMNS lands in this object too.
  const record = ({ banned, created_ms, ...person }: PersonRow) => ({
    ...person,
    banned: banned === 1,
    createdAt: new Date(created_ms).toISOString(),
  });
  // The row has to exist, so handlers call this only after find or the insert has succeeded.
  const changed = (id: string) => ({ user: record(find(id)!) });
  // True only when somebody who isn't an owner acts on an owner: admin on owner is true, while
  // owner on owner and admin on admin are false.
  const outranks = (other: Person, person: Person) => other.role === 'owner' && person.role !== 'owner';

  return {
    [`GET ${ACCOUNTS}/list-users`]: routes.forAdministrators(
      { query: listQuerySchema, answer: listSchema },
      ({ query }) => ({
        users: database.all<PersonRow>(`SELECT ${COLUMNS} FROM people ORDER BY rowid LIMIT ?`, query.limit).map(record),
        total: database.first<{ total: number }>('SELECT count(*) AS total FROM people')!.total,
      }),
    ),

    [`POST ${ACCOUNTS}/create-user`]: routes.forAdministrators(
      { body: newPersonSchema, answer },
      async ({ body: { email, name, password } }) => {
        const id = newIdentifier();
        const added = database.run(
          'INSERT OR IGNORE INTO people (id, email, name, password_hash, created_ms) VALUES (?, ?, ?, ?, ?)',
          id,
          email,
          name,
          await hashPassword(password),
          Date.now(),
        );
        // A conflicting row is skipped instead of raising an error, and the falsy result is read
        // as an email already in use.
        return added ? changed(id) : refuseWithCode(422, 'USER_ALREADY_EXISTS_USE_ANOTHER_EMAIL');
      },
    ),

    [`POST ${ACCOUNTS}/set-role`]: routes.forAdministrators(
      { body: roleChangeSchema, answer },
      ({ person, body: { userId, role } }) => {
        const other = find(userId);
        // Comes before the other refusals, so an administrator who isn't an owner gets this answer
        // even for an unknown person or role. Past it the caller is an owner, which is why
        // outranks isn't asked here.
        if (person.role !== 'owner') return refuseWithCode(403, 'YOU_ARE_NOT_ALLOWED_TO_CHANGE_USERS_ROLE');
        if (!isRole(role)) return refuseWithCode(400, 'YOU_ARE_NOT_ALLOWED_TO_SET_NON_EXISTENT_VALUE');
        if (!other) return refuse(404, 'not_found');
        // Looks for an unblocked owner other than the person being changed. With two unblocked
        // owners, demoting one finds the other and goes ahead; with a single one nothing is found
        // and the demotion is refused. Giving somebody the owner role passes either way.
        const stays = database.first(`SELECT 1 FROM people WHERE role = 'owner' AND NOT banned AND id <> ?`, userId);
        if (role !== 'owner' && !stays) return refuse(409, 'last_owner');
        database.run('UPDATE people SET role = ? WHERE id = ?', role, userId);
        return changed(userId);
      },
    ),

    [`POST ${ACCOUNTS}/set-user-password`]: routes.forAdministrators(
      { body: passwordChangeSchema, answer },
      async ({ person, body: { userId, newPassword } }) => {
        const other = find(userId);
        if (!other) return refuse(404, 'not_found');
        if (outranks(other, person)) return refuse(403, 'forbidden');
        const hash = await hashPassword(newPassword);
        database.run('UPDATE people SET password_hash = ?, password_changed = 1 WHERE id = ?', hash, userId);
        return changed(userId);
      },
    ),

    [`POST ${ACCOUNTS}/ban-user`]: routes.forAdministrators(
      { body: oneSchema, answer },
      ({ person, body: { userId } }) => {
        const other = find(userId);
        if (!other) return refuse(404, 'not_found');
        // Together with the check below this keeps an owner in place: only an owner can block an
        // owner, and never themselves, so the one who acts remains.
        if (userId === person.id) return refuseWithCode(400, 'YOU_CANNOT_BAN_YOURSELF');
        if (outranks(other, person)) return refuseWithCode(403, 'YOU_ARE_NOT_ALLOWED_TO_BAN_USERS');
        // Both writes succeed or neither does. personOf passes over blocked people anyway, but if
        // the session rows stayed, unblocking would bring the old tokens back to life.
        database.atomically(() => {
          database.run('UPDATE people SET banned = 1 WHERE id = ?', userId);
          sessions.endAllOf(userId);
        });
        return changed(userId);
      },
    ),

    [`POST ${ACCOUNTS}/unban-user`]: routes.forAdministrators(
      { body: oneSchema, answer },
      ({ person, body: { userId } }) => {
        const other = find(userId);
        if (!other) return refuse(404, 'not_found');
        if (outranks(other, person)) return refuseWithCode(403, 'YOU_ARE_NOT_ALLOWED_TO_BAN_USERS');
        database.run('UPDATE people SET banned = 0 WHERE id = ?', userId);
        return changed(userId);
      },
    ),
  };
}

/**
 * Compares with `some` because `includes` on this tuple accepts only a Role, not any string.
 */
const isRole = (role: string): role is Role => ROLES.some((known) => known === role);
