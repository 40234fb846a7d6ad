/*
 * Checks an address and password while limiting wrong tries per address. Recent attempts are kept
 * in memory by each created check, so they are shared by its callers and gone after a restart.
 */
import type { BoxDatabase } from '../storage/box-database.ts';
import { passwordFits, unknownPassword } from './password.ts';

const MOST_WRONG_PASSWORDS = 10;
const FORGIVEN_AFTER_MS = 60_000;

export type CheckedCredentials =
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
      // Attempts are in order of time, so the first is the oldest. If it was made 12.5 seconds
      // ago, 47.5 seconds remain and 48 are reported. Refused calls aren't recorded and don't
      // lengthen the wait.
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
    // A fitting password clears the address's count, even for a banned person.
    attempts = attempts.filter((attempt) => attempt.address !== address);
    return { outcome: 'known', personId: person.id, banned: person.banned === 1 };
  };
}
