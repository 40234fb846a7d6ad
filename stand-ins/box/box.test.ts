/*
 * Tries the box from outside, over HTTP, with a new temporary folder for each test. The helper
 * starts a box on a folder and gives its address, its first account and ready-made calls. Opening
 * the same folder again plays a restart or a second box. Whatever was started is closed after each
 * test.
 */
import { mkdtempSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, expect, test, vi } from 'vitest';
import type { LocalServer } from '../local-server.ts';
import type { PrintedAccount } from './accounts/first-accounts.ts';
import { serveBox } from './serve-box.ts';

const servers: Pick<LocalServer, 'close'>[] = [];
afterEach(async () => {
  // Taking the servers out leaves the list empty for the next test. One that a test has closed
  // itself is closed here again, so close has to bear a second call.
  await Promise.all(servers.splice(0).map((server) => server.close()));
});

const newFolder = () => mkdtempSync(join(tmpdir(), 'orvanta-box-'));

async function open(data: string) {
  const onAddress = vi.fn<(address: string, accounts: readonly PrintedAccount[]) => void>();
  const serving = serveBox({ data, onAddress }).then((server) => {
    servers.push(server);
    return server;
  });
  // Waits for the announced address and not for the server, because a second box on a folder
  // announces one while the first is still serving.
  await vi.waitFor(() => expect(onAddress).toHaveBeenCalled(), { interval: 5, timeout: 5000 });
  const [address, [account]] = onAddress.mock.calls[0]! as [string, [PrintedAccount]];
  const signIn = (password: string, headers = {}) =>
    fetch(`${address}/api/auth/sign-in/email`, {
      method: 'POST',
      headers: { 'content-type': 'application/json', ...headers },
      body: JSON.stringify({ email: account.email, password }),
    });
  const me = (token: string) => fetch(`${address}/v1/me`, { headers: { authorization: `Bearer ${token}` } });
  // The promise is wrapped in an object, so awaiting open doesn't wait for the server as well.
  return { serving, address, account, signIn, me };
}

test('a session lasts over a restart and ends with the sign-out', async () => {
  const data = newFolder();
  const first = await open(data);
  expect((await first.signIn('wrong')).status).toBe(401);
  // The password is right here; the foreign origin alone brings the refusal.
  expect((await first.signIn(first.account.password, { origin: 'http://evil.example' })).status).toBe(403);
  const token = (await first.signIn(first.account.password)).headers.get('set-auth-token') ?? '';
  // The token mustn't stand in plain bytes in the database or in the files beside it whose names
  // begin alike.
  expect(
    readdirSync(data).some((name) => name.startsWith('box.db') && readFileSync(join(data, name)).includes(token)),
  ).toBe(false);
  await (await first.serving).close();

  const { address, account, me } = await open(data);
  // Equal accounts include equal passwords, so a restart makes neither a new port nor new
  // passwords.
  expect([address, account]).toEqual([first.address, first.account]);
  expect(await (await me(token)).json()).toMatchObject({ user: { email: account.email, role: 'member' } });
  await fetch(`${address}/api/auth/sign-out`, { method: 'POST', headers: { authorization: `Bearer ${token}` } });
  expect((await me(token)).status).toBe(401);
});

test('a second box of the same folder names the first and takes over after it', async () => {
  const data = newFolder();
  const first = await open(data);
  const second = await open(data);
  expect(second.address).toBe(first.address);
  await (await first.serving).close();
  expect((await second.serving).origin).toBe(first.address);
});

test('another program on its port makes the box move', async () => {
  const data = newFolder();
  const { address, serving } = await open(data);
  await (await serving).close();
  // Its empty JSON object names no box, so the answer can't pass for this box's own.
  const other = createServer((_, response) => response.end('{}'));
  await new Promise<void>((resolve) => other.listen(Number(new URL(address).port), '127.0.0.1', resolve));
  servers.push({ close: () => new Promise((resolve) => other.close(() => resolve())) });
  expect((await open(data)).address).not.toBe(address);
});

test('damaged data is kept aside, with its newest changes', async () => {
  const data = newFolder();
  // The file beside the database holds changes not yet moved into it, so both have to be kept.
  for (const part of ['box.db', 'box.db-wal']) writeFileSync(join(data, part), 'x'.repeat(5000));
  vi.spyOn(console, 'error').mockImplementationOnce(() => {});
  await open(data);
  const aside = readdirSync(data).filter((name) => name.startsWith('box.db.damaged'));
  // Only the first run of digits, the time, is cut out: "box.db.damaged-123-wal" becomes
  // "box.db.damaged--wal".
  expect(aside.map((name) => name.replace(/\d+/, ''))).toEqual(['box.db.damaged-', 'box.db.damaged--wal']);
});
