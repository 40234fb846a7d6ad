/*
 * Exercises the secret store with a keyring in memory that can be locked and counts how often it
 * is asked. A second store over the same entry plays a restart, since it has to read the key from
 * the keyring again.
 */
import { expect, test } from 'vitest';
import { createSecrets, type KeyringEntry } from './secrets.ts';

function createKeyring() {
  const keyring = { locked: false, asked: 0, text: null as string | null };
  const unlocked = () => {
    // Counted before the lock is looked at, so refused attempts count too.
    keyring.asked++;
    if (keyring.locked) throw new Error('locked');
  };
  const keyringEntry: KeyringEntry = {
    read() {
      unlocked();
      return keyring.text;
    },
    write(text) {
      unlocked();
      keyring.text = text;
    },
  };
  return { keyring, keyringEntry };
}

test('keeps texts readable over a restart, and readable to nobody else', () => {
  const { keyringEntry } = createKeyring();
  const bytes = createSecrets({ keyringEntry }).encrypt('токен');
  expect(Buffer.from(bytes).includes('токен')).toBe(false);
  expect(createSecrets({ keyringEntry }).decrypt(bytes)).toBe('токен');
  // Another keyring yields another key, under which the authentication tag doesn't match.
  expect(() => createSecrets(createKeyring()).decrypt(bytes)).toThrow();
});

test('refuses changed and cut bytes', () => {
  const secrets = createSecrets(createKeyring());
  const bytes = secrets.encrypt('токен');
  // Flips one bit in the encrypted text. The cut below leaves 10 bytes, fewer than the nonce's 12.
  expect(() => secrets.decrypt(bytes.with(-1, bytes.at(-1)! ^ 1))).toThrow();
  expect(() => secrets.decrypt(bytes.subarray(0, 10))).toThrow();
});

test('a locked keyring is asked about once, then for each text to keep, and gets no second key when it opens', () => {
  const { keyring, keyringEntry } = createKeyring();
  // A separate store makes the key before the lock, so the store under test begins without one in
  // memory.
  const bytes = createSecrets({ keyringEntry }).encrypt('токен');
  const secrets = createSecrets({ keyringEntry });
  keyring.locked = true;
  const asked = keyring.asked;
  // The first call is refused by the keyring and the second answers from the remembered refusal:
  // one question, not two.
  expect([secrets.available(), secrets.available(), keyring.asked - asked]).toEqual([false, false, 1]);
  expect(() => secrets.encrypt('токен')).toThrow();
  keyring.locked = false;
  // The second question came from `encrypt`; `available` still answers from the refusal although
  // the keyring is open again.
  expect([secrets.available(), keyring.asked - asked]).toEqual([false, 2]);
  secrets.encrypt('токен');
  expect(secrets.available()).toBe(true);
  expect(secrets.decrypt(bytes)).toBe('токен');
});
