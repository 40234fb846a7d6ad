import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto';
import { createRequire } from 'node:module';

/** Encrypts small texts with a key that only the system's keyring holds. */
export interface SecretStore {
  /** A refusal is remembered: the system may ask the person to unlock the keyring, and the program waits meanwhile. */
  available(): boolean;
  /** Asks the keyring anew after a refusal, and throws when it refuses again. */
  encrypt(text: string): Uint8Array;
  /** Throws when the store isn't available or the bytes aren't from this installation. */
  decrypt(bytes: Uint8Array): string;
}

/** One text that the system keeps for this program. Every call fails while the keyring is missing or locked. */
export interface KeyringEntry {
  read(): string | null;
  write(text: string): void;
}

const CIPHER = 'aes-256-gcm';
const KEY_BYTES = 32;
const NONCE_BYTES = 12;
const TAG_BYTES = 16;

export function createSecrets({ keyringEntry }: { keyringEntry: KeyringEntry }): SecretStore {
  let knownKey: Buffer | null = null;
  let refused = false;
  const key = () => {
    refused = true;
    knownKey ??= readOrMakeKey(keyringEntry);
    refused = false;
    return knownKey;
  };

  return {
    available() {
      try {
        return !refused && key().length === KEY_BYTES;
      } catch {
        return false;
      }
    },
    encrypt(text) {
      const nonce = randomBytes(NONCE_BYTES);
      const cipher = createCipheriv(CIPHER, key(), nonce);
      const secret = Buffer.concat([cipher.update(text, 'utf8'), cipher.final()]);
      return Buffer.concat([nonce, cipher.getAuthTag(), secret]);
    },
    decrypt(bytes) {
      const secretStart = NONCE_BYTES + TAG_BYTES;
      const decipher = createDecipheriv(CIPHER, key(), bytes.subarray(0, NONCE_BYTES), { authTagLength: TAG_BYTES });
      decipher.setAuthTag(bytes.subarray(NONCE_BYTES, secretStart));
      return decipher.update(bytes.subarray(secretStart), undefined, 'utf8') + decipher.final('utf8');
    },
  };
}

function readOrMakeKey(entry: KeyringEntry): Buffer {
  const kept = entry.read();
  if (kept !== null) return Buffer.from(kept, 'base64');
  const made = randomBytes(KEY_BYTES);
  entry.write(made.toString('base64'));
  return made;
}

/** The program's entry in the keyring of the person who is logged in. */
export function systemKeyringEntry(programName: string): KeyringEntry {
  const open = () => {
    // Loaded at the first use: native code that the start need not wait for.
    const { Entry } = createRequire(import.meta.url)('@napi-rs/keyring') as typeof import('@napi-rs/keyring');
    // Linux would fall back on the kernel's keyring, which forgets at each restart.
    return new Entry(programName, 'encryption-key', { linux: { store: 'secret-service' } });
  };
  return {
    read: () => open().getPassword(),
    write: (text) => open().setPassword(text),
  };
}
