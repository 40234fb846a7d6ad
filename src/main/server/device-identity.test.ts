/*
 * Checks that a device identifier is created once, kept in a private file and reused, and that an
 * unusable one is replaced by a fresh UUID.
 */
import { mkdtempSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { loadDeviceIdentity } from './device-identity.ts';

const file = () => join(mkdtempSync(join(tmpdir(), 'device-')), 'device-id');

test('an installation keeps its identifier', () => {
  const path = file();
  const { id } = loadDeviceIdentity(path, 'linux', 'desk');
  expect(id).toMatch(/^[0-9a-f]{8}-[0-9a-f]{4}-4/);
  expect(readFileSync(path, 'utf8')).toBe(id);
  expect(statSync(path).mode & 0o777).toBe(0o600);
  // The unknown 'freebsd' falls back to 'linux', and a blank host name leaves `name` out
  // altogether.
  expect(loadDeviceIdentity(path, 'freebsd', ' ')).toEqual({ id, platform: 'linux' });
});

test('an identifier is taken as it stands, unless the server would refuse it', () => {
  const path = file();
  writeFileSync(path, ' abc \n');
  expect(loadDeviceIdentity(path, 'darwin', 'x'.repeat(300))).toEqual({
    id: 'abc',
    platform: 'darwin',
    name: 'x'.repeat(256),
  });
  // Blank text, NULs and 257 characters are each refused. The file is rewritten every round
  // because loading replaces it.
  for (const refused of [' \n', '\0'.repeat(36), 'x'.repeat(257)]) {
    writeFileSync(path, refused);
    expect(loadDeviceIdentity(path, 'win32', 'desk').id).toMatch(/^[0-9a-f-]{36}$/);
  }
});
