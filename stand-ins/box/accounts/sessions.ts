import { createHash, randomBytes } from 'node:crypto';
import type { BoxDatabase } from '../storage/box-database.ts';
import { hashPassword, passwordFits } from './password.ts';

export interface Person {
  readonly id: string;
  readonly email: string;
  readonly name: string;
  readonly role: 'member' | 'admin';
}

export interface Sessions {
  /** The new session's token, or null for a wrong address or password and for somebody who is blocked. */
  signIn(email: string, password: string): Promise<string | null>;
  /** A session for somebody who has just shown otherwise who they are. */
  begin(personId: string): string;
  personOf(authorization: string | undefined): Person | null;
  signOut(authorization: string | undefined): void;
}

export function createSessions(database: BoxDatabase): Sessions {
  /** Checked for unknown addresses, so that the answer's delay doesn't tell which addresses exist. */
  const nobody = hashPassword(randomBytes(16).toString('hex'));

  const begin = (personId: string) => {
    const token = randomBytes(32).toString('base64url');
    database.run('INSERT INTO sessions VALUES (?, ?)', hashToken(token), personId);
    return token;
  };

  return {
    async signIn(email, password) {
      const person = database.first<{ id: string; password_hash: string; banned: number }>(
        'SELECT id, password_hash, banned FROM people WHERE email = ?',
        email.trim().toLowerCase(),
      );
      const fits = await passwordFits(password, person?.password_hash ?? (await nobody));
      return person && fits && !person.banned ? begin(person.id) : null;
    },
    begin,
    personOf: (authorization) =>
      database.first<Person>(
        `SELECT people.id, email, name, role FROM people JOIN sessions ON person_id = people.id
         WHERE token_hash = ? AND NOT banned`,
        hashToken(tokenOf(authorization)),
      ) ?? null,
    signOut: (authorization) =>
      void database.run('DELETE FROM sessions WHERE token_hash = ?', hashToken(tokenOf(authorization))),
  };
}

const tokenOf = (authorization = '') => authorization.replace(/^Bearer /i, '');

const hashToken = (token: string) => createHash('sha256').update(token).digest('hex');
