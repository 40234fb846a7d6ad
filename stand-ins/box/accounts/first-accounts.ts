/*
 * Creates the starting accounts and keeps their passwords in a file, so that they can be printed
 * later. The database holds the hashes and the file the readable passwords, and both are written
 * in one atomic step to stay matched. Printing reads the file but lets the database decide which
 * entries still count.
 */
import { existsSync, readFileSync } from 'node:fs';
import { z } from 'zod';
import { replaceFile } from '../../replace-file.ts';
import type { BoxDatabase } from '../storage/box-database.ts';
import { newIdentifier } from '../storage/new-identifier.ts';
import { hashPassword, newPassword } from './password.ts';
import type { Role } from './sessions.ts';

interface FirstPerson {
  readonly email: string;
  readonly name: string;
  readonly role: Role;
}

const FIRST_PEOPLE: readonly FirstPerson[] = [
  { email: 'anna@orvanta.test', name: 'Анна Соколова', role: 'member' },
  { email: 'admin@orvanta.test', name: 'Павел Лебедев', role: 'admin' },
  { email: 'owner@orvanta.test', name: 'Ольга Мельникова', role: 'owner' },
];

/** Manages one of the example groups. */
export const MANAGER: FirstPerson = { email: 'marina@orvanta.test', name: 'Марина Ким', role: 'member' };

const firstPasswordsSchema = z.array(z.object({ email: z.string(), password: z.string() }));

export interface PrintedAccount {
  readonly email: string;
  readonly password: string;
  readonly role: Role;
  readonly managesGroup: boolean;
}

/** Makes those that are missing. Their passwords lie readable in the file on purpose: the terminal prints them. */
export async function firstAccounts(database: BoxDatabase, file: string, withManager: boolean): Promise<void> {
  const people = withManager ? [...FIRST_PEOPLE, MANAGER] : FIRST_PEOPLE;
  const isMissing = ({ email }: Pick<FirstPerson, 'email'>) => {
    const person = database.first<{ changed: number }>(
      'SELECT password_changed AS changed FROM people WHERE email = ?',
      email,
    );
    // Older boxes have the manager, but with a password that nobody was told.
    const isUntold = () => email === MANAGER.email && !readFirstPasswords(file).some((known) => known.email === email);
    // Missing means that there is no such person, or that it is the manager with an unchanged
    // password that the file doesn't hold.
    return !person || (!person.changed && isUntold());
  };
  // Hashing is asynchronous, so it is done before the atomic step, whose callback runs without
  // awaiting.
  const missing = await Promise.all(
    people.filter(isMissing).map(async (person) => {
      const password = newPassword();
      return { ...person, password, hash: await hashPassword(password) };
    }),
  );
  // Two boxes may be started on a new folder at once: the second finds what the first has made.
  database.atomically(() => {
    // Asked again, since another process may have written in the meantime. If even one is still
    // missing, the whole list is written, to the table and the file alike.
    if (!missing.some(isMissing)) return;
    for (const { email, name, role, hash } of missing) {
      // On a known email only the hash is replaced; id, name and role stay as they were.
      database.run(
        `INSERT INTO people (id, email, name, role, password_hash, created_ms) VALUES (?, ?, ?, ?, ?, ?)
         ON CONFLICT (email) DO UPDATE SET password_hash = excluded.password_hash`,
        newIdentifier(),
        email,
        name,
        role,
        hash,
        Date.now(),
      );
    }
    // Older entries for the same addresses are left out, so each of them appears once, with its
    // new password.
    const others = readFirstPasswords(file).filter(({ email }) => !missing.some((person) => person.email === email));
    replaceFile(file, JSON.stringify([...others, ...missing.map(({ email, password }) => ({ email, password }))]));
  });
}

/** Those whose first password still holds. */
export function printedAccounts(database: BoxDatabase, file: string): PrintedAccount[] {
  return readFirstPasswords(file).flatMap(({ email, password }) => {
    // An account that is banned, or whose password was changed, gives no row and so drops out of
    // the printed list, though its entry stays in the file.
    const account = database.first<{ role: Role; manages: number }>(
      `SELECT role, EXISTS (SELECT 1 FROM group_members WHERE person_id = id AND level = 'manager') AS manages
       FROM people WHERE email = ? AND NOT banned AND NOT password_changed`,
      email,
    );
    return account ? [{ email, password, role: account.role, managesGroup: account.manages === 1 }] : [];
  });
}

function readFirstPasswords(file: string) {
  // No file yet counts as no passwords. A file with broken content throws instead, so it isn't
  // silently overwritten.
  return existsSync(file) ? firstPasswordsSchema.parse(JSON.parse(readFileSync(file, 'utf8'))) : [];
}
