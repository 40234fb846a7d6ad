/*
 * Keeps a single session, an origin with its token, as encrypted JSON in one file. `save` replaces
 * the file, `take` reads it back and compares the origin, and `clear` removes it. Content that
 * can't be decrypted or isn't such a pair is logged, deleted and treated as no session. While
 * encryption is unavailable, nothing is written or read.
 */
import { readFileSync, rmSync } from 'node:fs';
import { dirname } from 'node:path';
import { isJsonObject } from '../../contract/json-object.ts';
import { makePrivateDirectory, writeFileAtomic } from '../shell/data-folder/private-files.ts';
import type { Logger } from '../shell/log/logger.ts';

export const ENCRYPTION_UNAVAILABLE_MESSAGE =
  'OS encryption is unavailable: the session token is not persisted and stays in memory until the app closes';

/** The platform's encryption of small texts. */
export interface StringEncryption {
  available(): boolean;
  encrypt(text: string): Uint8Array;
  decrypt(bytes: Uint8Array): string;
}

export interface StoredSession {
  readonly origin: string;
  readonly token: string;
}

export interface TokenStore {
  readonly persistenceEnabled: boolean;
  /** The token for that origin, or the session of another server, which is then deleted here. */
  take(origin: string): { readonly token: string | null; readonly foreignSession: StoredSession | null };
  save(origin: string, token: string): void;
  clear(): void;
}

export interface TokenStoreDeps {
  readonly file: string;
  readonly encryption: StringEncryption;
  readonly logger: Logger;
}

export function createTokenStore({ file, encryption, logger }: TokenStoreDeps): TokenStore {
  // With `force` a missing file is no error, so clearing twice does no harm.
  const clear = () => rmSync(file, { force: true });

  const loadRecord = (): StoredSession | null => {
    // Asked before decrypting: a failure there ends in `clear`, which would lose a session that
    // may be readable once encryption is back.
    if (!encryption.available()) return null;
    const bytes = bytesOf(file);
    // No file is the normal state before the first sign-in, so it is not logged.
    if (!bytes) return null;
    try {
      const record: unknown = JSON.parse(encryption.decrypt(bytes));
      if (isJsonObject(record) && typeof record.origin === 'string' && typeof record.token === 'string') {
        return { origin: record.origin, token: record.token };
      }
    } catch {
      // Told below, as for any other content that is no session.
    }
    logger.error('Stored session token could not be read; discarding it and requiring a fresh sign-in');
    clear();
    return null;
  };

  return {
    get persistenceEnabled() {
      return encryption.available();
    },
    take(origin) {
      const record = loadRecord();
      if (!record) return { token: null, foreignSession: null };
      if (record.origin === origin) return { token: record.token, foreignSession: null };
      logger.warn(`Stored session belongs to ${record.origin} but the configured server is ${origin}; discarding it`);
      clear();
      // The file is gone by now, so this is the caller's one chance to use the other server's
      // token.
      return { token: null, foreignSession: record };
    },
    save(origin, token) {
      if (!encryption.available()) return logger.warn(ENCRYPTION_UNAVAILABLE_MESSAGE);
      makePrivateDirectory(dirname(file));
      writeFileAtomic(file, encryption.encrypt(JSON.stringify({ origin, token })));
    },
    clear,
  };
}

function bytesOf(file: string): Uint8Array | null {
  try {
    return readFileSync(file);
  } catch {
    // Any failure to read counts as no file, and the file is left in place.
    return null;
  }
}
