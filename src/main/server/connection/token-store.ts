import { rmSync } from 'node:fs';
import { dirname } from 'node:path';
import { z } from 'zod';
import type { SecretStore } from '../../../platform/services/secrets.ts';
import { jsonObjectIn } from '../../../shared/json-object-in.ts';
import { messageOf } from '../../../shared/message-of.ts';
import { makePrivateDirectory, writeFileAtomic } from '../../data-folder/private-files.ts';
import { readBytesIfPresent } from '../../data-folder/read-if-present.ts';
import type { Logger } from '../../log/logger.ts';

export const TOKEN_FILE_NAME = 'session-token.bin';

export const ENCRYPTION_UNAVAILABLE_MESSAGE =
  'OS encryption is unavailable: the session token is not persisted and stays in memory until the app closes';

const storedSessionSchema = z.object({ origin: z.string(), token: z.string() });
export type StoredSession = Readonly<z.infer<typeof storedSessionSchema>>;

/** The one session kept over restarts, whichever server it belongs to. */
export interface TokenStore {
  /** Whether the platform can encrypt, as far as is known. */
  readonly persistenceEnabled: boolean;
  /** The token for that origin, or the session of another server, which is then deleted here. */
  take(origin: string): { readonly token: string | null; readonly foreignSession: StoredSession | null };
  /** What was stored before goes, also when this token can't be encrypted and isn't kept. */
  save(origin: string, token: string): void;
  clear(): void;
}

export interface TokenStoreDeps {
  readonly file: string;
  readonly encryption: SecretStore;
  readonly logger: Logger;
}

export function createTokenStore({ file, encryption, logger }: TokenStoreDeps): TokenStore {
  const clear = () => {
    try {
      rmSync(file, { force: true });
    } catch (error) {
      // The person must get out of their account all the same.
      logger.error(`Stored session token could not be deleted: ${messageOf(error)}`);
    }
  };

  const loadRecord = (): StoredSession | null => {
    if (!encryption.available()) return null;
    let text: string;
    try {
      const bytes = readBytesIfPresent(file);
      if (!bytes) return null;
      text = encryption.decrypt(bytes);
    } catch (error) {
      // The next start may find the disk and the keyring as they were when the session was stored.
      logger.error(`Stored session token could not be opened; requiring a fresh sign-in: ${messageOf(error)}`);
      return null;
    }
    const record = storedSessionSchema.safeParse(jsonObjectIn(text)).data;
    if (record) return record;
    logger.error('Stored session token could not be read; discarding it and requiring a fresh sign-in');
    clear();
    return null;
  };

  const seal = (text: string) => {
    try {
      return encryption.encrypt(text);
    } catch {
      logger.warn(ENCRYPTION_UNAVAILABLE_MESSAGE);
      return null;
    }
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
      return { token: null, foreignSession: record };
    },
    save(origin, token) {
      const sealed = seal(JSON.stringify({ origin, token }));
      if (!sealed) return clear();
      makePrivateDirectory(dirname(file));
      writeFileAtomic(file, sealed);
    },
    clear,
  };
}
