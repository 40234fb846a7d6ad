/*
 * Sends real requests to a running box and compares the answers with what the box itself then
 * tells through `bugReports()` and `requests()`. Every test gets its own box from `open`, along
 * with `ask` to send a request and `signIn` for the headers that go with it. Where one data folder
 * is opened twice, the second box has to find what the first one left there. A fault set with
 * `box.fail` lasts until its count is used up or the returned function is called, so the order of
 * steps within a test matters.
 */
import { createHash } from 'node:crypto';
import { mkdtempSync, readFileSync } from 'node:fs';
import { get } from 'node:https';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { gzipSync } from 'node:zlib';
import { expect, test } from 'vitest';
import type { Role } from './accounts/sessions.ts';
import { openTestBox } from './open-test-box.ts';
import type { ServeBoxOptions } from './serve-box.ts';

const newFolder = () => mkdtempSync(join(tmpdir(), 'orvanta-box-'));

async function open(options?: Partial<ServeBoxOptions>) {
  const { box, accounts, tokenOf } = await openTestBox(options);
  // Splits the route at its space: `GET /healthz` becomes the method `GET` and the path
  // `/healthz`. Only an undefined body is left out; an empty string would still be sent.
  const ask = (route: string, body?: string | Uint8Array<ArrayBuffer>, headers: Record<string, string> = {}) => {
    const [method = '', path] = route.split(' ');
    return fetch(`${box.origin}${path}`, { method, headers, ...(body !== undefined && { body }) });
  };
  // Gives headers, not a bare token, so that a test can spread them together with others.
  const signIn = async (role: Role) => ({ authorization: `Bearer ${await tokenOf(role)}` });
  return { box, ask, signIn, accounts };
}

const REPORTS = 'POST /v1/bug-reports';

test('a report and its logs are kept over a restart, for the person who sent them', async () => {
  const data = newFolder();
  const { box, ask, signIn } = await open({ data });
  const [anna, admin] = await Promise.all([signIn('member'), signIn('admin')]);
  // The box doesn't know this kind. It must still accept the report, and files it as `problem`.
  const report = JSON.stringify({ message: 'Не печатает', kind: 'from a newer version', facts: { os: 'linux' } });
  expect((await ask(REPORTS, report)).status).toBe(401);
  // One character over the longest message: 4001 is refused.
  expect((await ask(REPORTS, JSON.stringify({ message: 'x'.repeat(4001) }), anna)).status).toBe(400);
  const { id, code } = (await (await ask(REPORTS, report, anna)).json()) as { id: string; code: string };

  const logs = gzipSync('log');
  const bundle = `PUT /v1/bug-reports/${id}/bundle`;
  const gzip = { 'content-type': 'application/gzip', 'x-sentry-event-id': 'event' };
  // Somebody else's report is answered as if it didn't exist, even to an admin.
  expect((await ask(bundle, logs, { ...admin, ...gzip })).status).toBe(404);
  // The header promises gzip but the bytes are plain text. The refusal must leave the report
  // waiting for its logs, so the right upload below still succeeds.
  expect((await ask(bundle, 'log', { ...anna, ...gzip })).status).toBe(400);
  expect(box.bugReports()).toMatchObject([{ code, kind: 'problem', bundleStatus: 'pending' }]);
  expect((await ask(bundle, logs, { ...anna, ...gzip })).status).toBe(200);
  await box.close();

  // A new box on the same folder, so all it tells here was read from disk.
  expect((await open({ data })).box.bugReports()).toMatchObject([
    { id, code, message: 'Не печатает', bundleStatus: 'stored', bundleBytes: logs.length, sentryEventId: 'event' },
  ]);
  // The stored file is named by the SHA-256 of its bytes, in hex, and holds them unchanged.
  const sha256 = createHash('sha256').update(logs).digest('hex');
  expect(readFileSync(join(data, 'files', sha256))).toEqual(logs);
});

test('the application learns what the organisation has set, also when that changes', async () => {
  // Kept in a variable because the test changes this same object while the box runs. Each change
  // must show in the next answer, without a restart.
  const settings: ServeBoxOptions['settings'] = {};
  const { ask, signIn } = await open({ settings });
  const person = await signIn('member');
  const config = async () => (await ask('GET /v1/client-config', undefined, person)).json();
  expect(await config()).toMatchObject({ dsn: '', telemetryEnabled: false, failureReporterEnabled: false });
  settings.clientConfig = { dsn: 'https://errors.example/1', failureReporterEnabled: true };
  expect(await config()).toMatchObject({ dsn: 'https://errors.example/1', failureReporterEnabled: true });

  const feed = (version?: string) =>
    ask('GET /v1/desktop/update/latest.yml', undefined, version ? { 'x-orvanta-client-version': version } : {});
  // With no feed set there is nothing to offer, hence 204. A request that doesn't tell its version
  // is wrong in any case, hence 400.
  expect((await feed('0.28.0')).status).toBe(204);
  expect((await feed()).status).toBe(400);
  settings.updateFeed = 'version: 0.29.0\nfiles: []\n';
  expect(await (await feed('0.28.0')).text()).toBe(settings.updateFeed);
});

test('a route fails as told, as often as told, until it is mended', async () => {
  const { box, ask } = await open();
  const health = 'GET /healthz';
  const healthy = async () => (await ask(health)).ok;

  // The count is 2, so two requests fail and the third is answered as usual.
  box.fail(health, { status: 429, body: { error: 'too_many' } }, 2);
  expect([await healthy(), await healthy(), await healthy()]).toEqual([false, false, true]);

  // Has no count, so it would go on failing every matching request. Each `mend()` clears the way
  // for the next kind of fault.
  let mend = box.fail('GET /{path}', 'break');
  await expect(ask(health)).rejects.toThrow();
  mend();
  mend = box.fail(health, 'malformed');
  // The answer itself arrives; it is reading it as JSON that fails.
  await expect(ask(health).then((answer) => answer.json())).rejects.toThrow(SyntaxError);
  mend();
  mend = box.fail('* /*', 'empty');
  expect(await (await ask(health)).text()).toBe('');
  mend();
  mend = box.fail(health, { delayMs: 60 });
  const asked = performance.now();
  expect(await healthy()).toBe(true);
  // A little under the 60 ms asked for, as timers and clock needn't agree to the millisecond.
  expect(performance.now() - asked).toBeGreaterThan(50);
  mend();
  box.fail(health, 'silence');
  const silent = ask(health);
  // Waiting for `silent` alone would hang. The timer wins the race only if no answer has come
  // within 60 ms.
  expect(await Promise.race([silent, new Promise((late) => setTimeout(late, 60, 'silence'))])).toBe('silence');
  // Closing the box ends the request that still hangs. The expectation is set up first, so the
  // rejection finds somebody waiting for it.
  await Promise.all([expect(silent).rejects.toThrow(), box.close()]);
});

test('an answer that breaks off or never comes leaves the work done', async () => {
  const { box, ask, signIn } = await open();
  const person = await signIn('member');
  box.fail(REPORTS, 'cut', 1);
  const answer = await ask(REPORTS, JSON.stringify({ message: 'Не печатает' }), person);
  // With `cut` the status still arrives and only the body breaks off; with `lost`, further down,
  // not even the status comes. Both reports are kept all the same.
  expect(answer.status).toBe(201);
  await expect(answer.text()).rejects.toThrow();
  expect(box.bugReports()).toMatchObject([{ message: 'Не печатает' }]);
  box.fail(REPORTS, 'lost', 1);
  await expect(ask(REPORTS, JSON.stringify({ message: 'Всё ещё' }), person)).rejects.toThrow();
  expect(box.bugReports()).toHaveLength(2);
});

test('what the box was asked can be read, without any secret', async () => {
  const { box, ask, signIn, accounts } = await open();
  const person = await signIn('member');
  // The code is a secret on this path, while `try=1` in the query is not and has to stay readable.
  await ask('POST /api/desktop-sign-in/exchange?try=1', JSON.stringify({ code: 'one-time', state: 'x'.repeat(20) }));
  await ask('POST /v1/connectors/7/personal', JSON.stringify({ values: { api_key: 'service-key' } }), person);
  await ask('PUT /v1/nowhere', '{', person);
  const requests = box.requests();
  // The first request is the sign-in behind `signIn`. Refused requests are listed too, even one
  // whose body is broken JSON.
  expect(requests.map(({ method, path, status }) => `${method} ${path} ${status}`)).toEqual([
    'POST /api/auth/sign-in/email 200',
    'POST /api/desktop-sign-in/exchange?try=1 400',
    'POST /v1/connectors/7/personal 404',
    'PUT /v1/nowhere 400',
  ]);
  expect(requests[0]?.body).toMatchObject({ email: accounts[0]?.email });
  // The whole list as one text, so a secret is found wherever it slipped through: path, header or
  // body.
  const told = JSON.stringify(requests);
  const secrets = [accounts[0]!.password, person.authorization.slice('Bearer '.length), 'one-time', 'service-key'];
  expect(secrets.filter((secret) => told.includes(secret))).toEqual([]);
});

test('another program makes the box fail, and reads and mends it, only where that was allowed', async () => {
  const fault = JSON.stringify({ route: '* /*', fault: { status: 302, headers: { location: '/' } } });
  expect((await (await open()).ask('POST /control', fault)).status).toBe(404);

  const { ask } = await open({ control: true });
  // Without `manual`, fetch would follow the redirect to `/`, which the fault answers with a
  // redirect again.
  const health = async () => (await fetch(`${origin}/healthz`, { redirect: 'manual' })).status;
  const { origin } = new URL((await ask('GET /healthz')).url);
  expect((await ask('POST /control', fault)).status).toBe(204);
  expect(await health()).toBe(302);
  // The fault covers every route, yet the control route still answers; otherwise nobody could mend
  // the box from outside.
  expect((await ask('DELETE /control')).status).toBe(204);
  expect(await health()).toBe(200);
  const { requests } = (await (await ask('GET /control')).json()) as { requests: { status: number }[] };
  // Only the three health requests are listed, not those to the control route.
  expect(requests.map(({ status }) => status)).toEqual([200, 302, 200]);
});

test('over https whoever trusts the certificate of the box reaches it, also after a restart', async () => {
  const data = newFolder();
  const first = await open({ data, secure: true });
  const ca = readFileSync(join(data, 'certificate.pem'));
  const status = (trusted?: Buffer) =>
    new Promise((resolve, reject) => {
      // With `agent: false` each request makes a new connection, so the certificate is checked
      // anew and none is left over from the first box.
      get(`${first.box.origin}/healthz`, { agent: false, ...(trusted && { ca: trusted }) }, (answer) => {
        resolve(answer.resume().statusCode);
      }).on('error', reject);
    });
  expect(first.box.origin).toMatch(/^https:/);
  expect(await status(ca)).toBe(200);
  await expect(status()).rejects.toThrow('certificate');

  // Stands by until the first has ended.
  const second = open({ data, secure: true });
  // The second box is awaited only after this, as it isn't ready while the first still answers. It
  // then has the same address and a certificate that the old `ca` still fits.
  await first.box.close();
  expect((await second).box.origin).toBe(first.box.origin);
  expect(await status(ca)).toBe(200);
});
