/*
 * Keeps sessions as rows that pair the hash of a token with a person, and defines the roles and
 * the person that the routes work with. A token is handed out once, when a session begins; later
 * the authorization header is cut down to the token, hashed and looked up, to find the person or
 * to end the session.
 */
import { createHash, randomBytes } from 'node:crypto';
import type { BoxDatabase } from '../storage/box-database.ts';

/**
 * Role, isRole and the schema of the account routes all draw on this list, so a role added here is
 * accepted by each of them.
 */
export const ROLES = ['member', 'admin', 'owner'] as const;
export type Role = (typeof ROLES)[number];

export interface Person {
  readonly id: string;
  readonly email: string;
  readonly name: string;
  readonly role: Role;
}

export interface Sessions {
  /** A session for somebody who has just shown who they are; gives its token. */
  begin(personId: string): string;
  personOf(authorization: string | undefined): Person | null;
  end(authorization: string | undefined): void;
  endAllOf(personId: string): void;
}

export function createSessions(database: BoxDatabase): Sessions {
  return {
    begin(personId) {
      const token = newSecret();
      database.run('INSERT INTO sessions VALUES (?, ?)', hashSecret(token), personId);
      return token;
    },
    // Gives null for an unknown token and also for a blocked person whose session row is still
    // there.
    personOf: (authorization) =>
      database.first<Person>(
        `SELECT people.id, email, name, role FROM people JOIN sessions ON person_id = people.id
         WHERE token_hash = ? AND NOT banned`,
        hashSecret(tokenOf(authorization)),
      ) ?? null,
    end: (authorization) =>
      void database.run('DELETE FROM sessions WHERE token_hash = ?', hashSecret(tokenOf(authorization))),
    endAllOf: (personId) => void database.run('DELETE FROM sessions WHERE person_id = ?', personId),
  };
}

/**
 * 32 random bytes make 43 characters that need no escaping in an address or a header. They are
 * beyond guessing, so a single SHA-256 will do for them where passwords need scrypt.
 */
export const newSecret = () => randomBytes(32).toString('base64url');

/** What is kept of a random secret: whoever reads the tables can't use it. */
export const hashSecret = (secret: string) => createHash('sha256').update(secret).digest('hex');

/**
 * 'Bearer abc' and 'bearer abc' both give 'abc'; a value without the prefix is taken as the token
 * itself.
 */
export const tokenOf = (authorization = '') => authorization.replace(/^Bearer /i, '');
