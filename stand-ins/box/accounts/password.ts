/*
 * Makes passwords, hashes them with scrypt and checks an email and password against the people
 * table. A stored hash is one string, salt and key in base64url with a dot between: hashOf writes
 * it and passwordFits takes it apart. Each credential check keeps its recent attempts in memory,
 * so they are shared by its callers and gone after a restart.
 */
import { randomBytes, randomInt, type ScryptOptions, scrypt, timingSafeEqual } from 'node:crypto';
import { promisify } from 'node:util';
import type { BoxDatabase } from '../storage/box-database.ts';

const derive = promisify<string, Buffer, number, ScryptOptions, Buffer>(scrypt);
/**
 * The stored string doesn't record these numbers, so changing them, or KEY_BYTES, makes every
 * existing password stop fitting.
 */
const COST: ScryptOptions = { N: 2 ** 14, r: 8, p: 1 };
const SALT_BYTES = 16;
const KEY_BYTES = 32;
/** Without letters and digits that look alike. */
const ALPHABET = 'abcdefghijkmnpqrstuvwxyz23456789';

export function newPassword(): string {
  const group = () => Array.from({ length: 4 }, () => ALPHABET[randomInt(ALPHABET.length)]).join('');
  // 16 characters out of an alphabet of 32 give 16 × 5 = 80 random bits.
  return [group(), group(), group(), group()].join('-');
}

export async function hashPassword(password: string): Promise<string> {
  const salt = randomBytes(SALT_BYTES);
  return hashOf(salt, await derive(password, salt, KEY_BYTES, COST));
}

/** The hash of a password that nobody knows. */
export const unknownPassword = () => hashOf(randomBytes(SALT_BYTES), randomBytes(KEY_BYTES));

/**
 * The dot never occurs in base64url, so splitting at it gives back exactly the two parts.
 */
const hashOf = (salt: Buffer, key: Buffer) => `${salt.toString('base64url')}.${key.toString('base64url')}`;

async function passwordFits(password: string, hash: string): Promise<boolean> {
  const [salt = '', key = ''] = hash.split('.');
  const expected = Buffer.from(key, 'base64url');
  // timingSafeEqual throws when the lengths differ, so a stored key has to decode to KEY_BYTES
  // bytes.
  return timingSafeEqual(await derive(password, Buffer.from(salt, 'base64url'), KEY_BYTES, COST), expected);
}

const MOST_WRONG_PASSWORDS = 10;
const FORGIVEN_AFTER_MS = 60_000;

type CheckedCredentials =
  | { readonly outcome: 'known'; readonly personId: string; readonly banned: boolean }
  | { readonly outcome: 'wrong' }
  | { readonly outcome: 'too_many'; readonly retryAfterSeconds: number };

export type CredentialCheck = (email: string, password: string) => Promise<CheckedCredentials>;

export function createCredentialCheck(database: BoxDatabase): CredentialCheck {
  /** Checked for unknown addresses, so that the answer's delay doesn't tell which addresses exist. */
  const nobody = unknownPassword();
  let attempts: { readonly address: string; readonly atMs: number }[] = [];

  return async (email, password) => {
    const address = email.trim().toLowerCase();
    const atMs = Date.now();
    attempts = attempts.filter((attempt) => attempt.atMs > atMs - FORGIVEN_AFTER_MS);
    const own = attempts.filter((attempt) => attempt.address === address);
    if (own.length >= MOST_WRONG_PASSWORDS) {
      // Attempts are kept in order of time, so own[0] is the oldest that still counts. If it is
      // 12,500 ms old, the wait is (60,000 − 12,500) / 1000 = 47.5, rounded up to 48 seconds. A
      // try refused here isn't counted, so it doesn't lengthen the wait.
      return { outcome: 'too_many', retryAfterSeconds: Math.ceil((own[0]!.atMs + FORGIVEN_AFTER_MS - atMs) / 1000) };
    }
    // Counted before it is checked: many at once are many, too.
    attempts.push({ address, atMs });
    const person = database.first<{ id: string; password_hash: string; banned: number }>(
      'SELECT id, password_hash, banned FROM people WHERE email = ?',
      address,
    );
    const fits = await passwordFits(password, person?.password_hash ?? nobody);
    if (!person || !fits) return { outcome: 'wrong' };
    // Forgets the attempt just counted as well, so signing in rightly many times in a row doesn't
    // lock anybody out.
    attempts = attempts.filter((attempt) => attempt.address !== address);
    // A blocked person with the right password is still 'known'; what to do about `banned` is left
    // to the caller.
    return { outcome: 'known', personId: person.id, banned: person.banned === 1 };
  };
}
