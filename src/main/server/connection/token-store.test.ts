/*
 * Runs the token store against real files in temporary directories, with a fake encryption that
 * can be locked. `storeIn` builds the store along with everything it was given, and calling it
 * again with an earlier file plays a restart of the program. The tests then look at the file, at
 * what `take` returns and at the logged `lines`.
 */
import { existsSync, mkdtempSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { createTestLog } from '../test-log.ts';
import { createTokenStore, ENCRYPTION_UNAVAILABLE_MESSAGE } from './token-store.ts';

const ORIGIN = 'https://one.example';

function storeIn(file = join(mkdtempSync(join(tmpdir(), 'tokens-')), 'session-token.bin')) {
  const keyring = { available: true };
  const log = createTestLog();
  // XOR with 0xff undoes itself, so one function serves both ways: 's' is 0x73, becomes 0x8c and
  // turns back into 0x73. The bytes on disk still differ from the text, so a plain write would be
  // noticed.
  const flipped = (bytes: Uint8Array) => bytes.map((byte) => byte ^ 0xff);
  const encryption = {
    available: () => keyring.available,
    encrypt(text: string) {
      if (!keyring.available) throw new Error('The keyring is locked');
      return flipped(Buffer.from(text));
    },
    decrypt: (bytes: Uint8Array) => Buffer.from(flipped(bytes)).toString(),
  };
  // The store holds this same `encryption` object, so a test can replace `decrypt` on it after the
  // store is made.
  return { file, keyring, encryption, ...log, store: createTokenStore({ file, encryption, logger: log.logger }) };
}

test('a session outlives the program, unreadable to others', () => {
  const { file, store } = storeIn();
  store.save(ORIGIN, 'secret-token');
  // The mask drops the file type bits that `mode` also carries.
  expect(statSync(file).mode & 0o777).toBe(0o600);
  expect(readFileSync(file, 'utf8')).not.toContain('secret-token');
  expect(storeIn(file).store.take(ORIGIN)).toEqual({ token: 'secret-token', foreignSession: null });
});

test("another server's session is handed out once, to be ended there", () => {
  const { store } = storeIn();
  store.save(ORIGIN, 'token');
  const foreignSession = { origin: ORIGIN, token: 'token' };
  expect(store.take('https://two.example')).toEqual({ token: null, foreignSession });
  // The first `take` deleted the file, so even the matching origin finds nothing now.
  expect(store.take(ORIGIN)).toEqual({ token: null, foreignSession: null });
});

// The first case decrypts to something that is no JSON object; the second decrypts and parses, but
// its numeric token fails the schema. `contents` is handed `encrypt` so that the second can be
// built.
test.each([
  ['foreign bytes', () => Buffer.from('junk')],
  ['a token that is no text', (encrypt: (text: string) => Uint8Array) => encrypt(`{"origin":"${ORIGIN}","token":7}`)],
])('%s are discarded with one error', (_, contents) => {
  const { file, store, lines, encryption } = storeIn();
  writeFileSync(file, contents(encryption.encrypt));
  expect(store.take(ORIGIN).token).toBeNull();
  expect(existsSync(file)).toBe(false);
  expect(lines).toEqual(['Stored session token could not be read; discarding it and requiring a fresh sign-in']);
});

test('a session that the keyring will not open once is there at the next start', () => {
  const { file, store, encryption } = storeIn();
  store.save(ORIGIN, 'token');
  const { decrypt } = encryption;
  // A decryption that throws doesn't prove the record is damaged, so the file must stay, unlike in
  // the test above.
  encryption.decrypt = () => {
    throw new Error('The keyring did not answer');
  };
  expect(store.take(ORIGIN).token).toBeNull();
  encryption.decrypt = decrypt;
  expect(storeIn(file).store.take(ORIGIN).token).toBe('token');
});

test('without encryption a stored session is left alone until the next sign-in, which must not bring it back', () => {
  const { file, store, keyring, lines } = storeIn();
  store.save(ORIGIN, 'of the earlier person');
  keyring.available = false;
  // `take` gives up before it reads the file and logs nothing, which is why `lines` ends up with
  // the warning from `save` alone.
  expect(store.take(ORIGIN).token).toBeNull();
  expect(existsSync(file)).toBe(true);
  store.save(ORIGIN, 'of the next person');
  // `encrypt` threw, so `save` deleted the old file; left there, it would sign the earlier person
  // in again once the keyring opens.
  expect(existsSync(file)).toBe(false);
  expect(lines).toEqual([ENCRYPTION_UNAVAILABLE_MESSAGE]);
});
