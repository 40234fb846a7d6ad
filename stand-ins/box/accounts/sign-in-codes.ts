import type { BoxDatabase } from '../storage/box-database.ts';
import { hashSecret, newSecret } from './sessions.ts';

const VALID_MS = 60_000;

/** What a browser carries from the sign-in page to the application that sent it there. */
export interface SignInCodes {
  /** Holds for a minute, once, and only together with the state. */
  issue(personId: string, state: string): string;
  /** Whose code it was, or null. */
  redeem(code: string, state: string): string | null;
}

export function createSignInCodes(database: BoxDatabase): SignInCodes {
  return {
    issue(personId, state) {
      const code = newSecret();
      database.run(
        'INSERT INTO sign_in_codes VALUES (?, ?, ?, ?)',
        hashSecret(code),
        state,
        personId,
        Date.now() + VALID_MS,
      );
      return code;
    },
    redeem(code, state) {
      const found = database.first<{ person_id: string }>(
        'SELECT person_id FROM sign_in_codes WHERE code_hash = ? AND state = ? AND expires_ms > ?',
        hashSecret(code),
        state,
        Date.now(),
      );
      database.run('DELETE FROM sign_in_codes WHERE code_hash = ? OR expires_ms <= ?', hashSecret(code), Date.now());
      return found?.person_id ?? null;
    },
  };
}
