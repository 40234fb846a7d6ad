/*
 * Encrypts texts with AES-256-GCM under a key held in a file, and decrypts them again. A sealed
 * text is the base64 of nonce, tag and ciphertext in that order, and unseal cuts it at the same
 * lengths.
 */
import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto';
import { existsSync, readFileSync } from 'node:fs';
import { replaceFile } from '../../replace-file.ts';

const CIPHER = 'aes-256-gcm';
const NONCE_BYTES = 12;
const SEAL_BYTES = 16;

/** Keeps texts so that the tables alone don't tell them. */
export interface Secrets {
  seal(text: string): string;
  unseal(sealed: string): string;
}

/** The key is made when it is first needed, in a file beside the tables. */
export function createSecrets(keyFile: string): Secrets {
  let held: Buffer | null = null;
  const key = () => {
    if (held) return held;
    // AES-256 takes a key of exactly 32 bytes.
    if (!existsSync(keyFile)) replaceFile(keyFile, randomBytes(32));
    held = readFileSync(keyFile);
    return held;
  };
  return {
    seal(text) {
      // GCM needs a new nonce for each text under one key; it also makes equal texts seal
      // differently.
      const nonce = randomBytes(NONCE_BYTES);
      const cipher = createCipheriv(CIPHER, key(), nonce);
      const hidden = Buffer.concat([cipher.update(text), cipher.final()]);
      return Buffer.concat([nonce, cipher.getAuthTag(), hidden]).toString('base64');
    },
    unseal(sealed) {
      const bytes = Buffer.from(sealed, 'base64');
      const hidden = bytes.subarray(NONCE_BYTES + SEAL_BYTES);
      const decipher = createDecipheriv(CIPHER, key(), bytes.subarray(0, NONCE_BYTES));
      decipher.setAuthTag(bytes.subarray(NONCE_BYTES, NONCE_BYTES + SEAL_BYTES));
      // final throws when the tag doesn't match, so a changed text or another key gives an error.
      return Buffer.concat([decipher.update(hidden), decipher.final()]).toString();
    },
  };
}
