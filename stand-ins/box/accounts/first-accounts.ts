import { existsSync, readFileSync } from 'node:fs';
import { z } from 'zod';
import { replaceFile } from '../../replace-file.ts';
import type { BoxDatabase } from '../storage/box-database.ts';
import { newIdentifier } from '../storage/new-identifier.ts';
import { hashPassword, newPassword } from './password.ts';
import type { Role } from './sessions.ts';

const FIRST_PEOPLE = [
  { email: 'anna@orvanta.test', name: 'Анна Соколова', role: 'member' },
  { email: 'admin@orvanta.test', name: 'Павел Лебедев', role: 'admin' },
  { email: 'owner@orvanta.test', name: 'Ольга Мельникова', role: 'owner' },
] as const;

const firstPasswordsSchema = z.array(z.object({ email: z.string(), password: z.string() }));

export interface PrintedAccount {
  readonly email: string;
  readonly password: string;
  readonly role: Role;
}

/** Makes those that are missing. Their passwords lie readable in the file on purpose: the terminal prints them. */
export async function firstAccounts(database: BoxDatabase, file: string): Promise<PrintedAccount[]> {
  const isMissing = ({ email }: { readonly email: string }) =>
    !database.first('SELECT 1 FROM people WHERE email = ?', email);
  const missing = await Promise.all(
    FIRST_PEOPLE.filter(isMissing).map(async (person) => {
      const password = newPassword();
      return { ...person, password, hash: await hashPassword(password) };
    }),
  );
  // Two boxes may be started on a new folder at once: the second finds what the first has made.
  database.atomically(() => {
    if (!missing.some(isMissing)) return;
    for (const { email, name, role, hash } of missing) {
      database.run(
        'INSERT INTO people (id, email, name, role, password_hash, created_ms) VALUES (?, ?, ?, ?, ?, ?)',
        newIdentifier(),
        email,
        name,
        role,
        hash,
        Date.now(),
      );
    }
    const others = readFirstPasswords(file).filter(({ email }) => !missing.some((person) => person.email === email));
    replaceFile(file, JSON.stringify([...others, ...missing.map(({ email, password }) => ({ email, password }))]));
  });

  return readFirstPasswords(file).flatMap(({ email, password }) => {
    const account = database.first<{ role: Role }>(
      'SELECT role FROM people WHERE email = ? AND NOT banned AND NOT password_changed',
      email,
    );
    return account ? [{ email, password, role: account.role }] : [];
  });
}

function readFirstPasswords(file: string) {
  return existsSync(file) ? firstPasswordsSchema.parse(JSON.parse(readFileSync(file, 'utf8'))) : [];
}
