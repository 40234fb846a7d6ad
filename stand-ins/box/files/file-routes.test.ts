/*
 * Drives the file routes through a test box, signed in as a member and, where ownership or quotas
 * matter, as an administrator too. The tests follow a file through upload, links to chats, expiry,
 * trash, restoring and new versions, and check refusals and search. Each test opens a box of its
 * own, so none depends on rows that another has left.
 */
import { cpSync, mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, expect, test, vi } from 'vitest';
import { type Ask, openTestBox } from '../open-test-box.ts';
import { testCheckpoint } from '../threads/test-checkpoint.ts';
import { upload, uploaded } from './test-upload.ts';

// The test that fakes the clock may fail halfway, so the real one is put back here and not at its
// end.
afterEach(() => vi.useRealTimers());

const FILES = '/v1/files';
const DAY_MS = 24 * 60 * 60 * 1000;

/**
 * Keeps the order of the answer, so comparisons check the sorting along with the names.
 */
const names = async (ask: Ask, query = '') =>
  (await ask(`GET ${FILES}${query}`)).body.files.map(({ name }: { name: string }) => name);

test('a file that was accepted outlives a crash', async () => {
  const data = mkdtempSync(join(tmpdir(), 'orvanta-box-'));
  const { box, signIn } = await openTestBox({ data });
  const fileId = await uploaded(await signIn('member'), 'Отчёт.txt', 'Итоги');
  const asItStood = mkdtempSync(join(tmpdir(), 'orvanta-box-'));
  // Copied while the box is still open, so the copy holds just what was on disk once the upload
  // had been answered. Anything written only on closing would be absent from it.
  cpSync(data, asItStood, { recursive: true });
  await box.close();

  const later = await (await openTestBox({ data: asItStood })).signIn('member');
  expect(await names(later)).toEqual(['Отчёт.txt']);
  expect((await later(`GET ${FILES}/${fileId}/content`)).body.toString()).toBe('Итоги');
});

test('an attachment lasts as long as a chat holds it, a saved file until it is deleted', async () => {
  // Only Date is faked. Real timers keep running, so requests that wait on them can still finish.
  vi.useFakeTimers({ toFake: ['Date'] });
  const anna = await (await openTestBox()).signIn('member');
  const fileId = await uploaded(anna, 'Смета.txt', 'Итого');
  const file = `${FILES}/${fileId}`;
  const read = async () => (await anna(`GET ${file}`)).body;
  const today = Date.now();
  const inDays = (days: number) => today + days * DAY_MS;

  expect(await read()).toMatchObject({ origin: 'attachment', expiresAtMs: inDays(90) });
  // Neither t1 nor t2 is a stored thread yet: a link needs just an id.
  expect((await anna(`POST ${file}/threads/t1`)).status).toBe(204);
  expect((await anna(`POST ${file}/threads/t2`, { linkedBy: 'model' })).status).toBe(204);
  expect(await read()).toMatchObject({ expiresAtMs: null });
  expect([await names(anna, '?threadId=t1'), await names(anna, '?threadId=t3')]).toEqual([['Смета.txt'], []]);

  // Day 100 is past the first 90, but the links have held the file. Dropping t1 still leaves t2,
  // so it stays out of the trash.
  vi.setSystemTime(inDays(100));
  expect((await anna(`DELETE ${file}/threads/t1`)).status).toBe(204);
  expect((await anna(`DELETE ${file}/threads/t1`)).status).toBe(404);
  expect((await anna(`GET ${file}/threads/t2`)).body).toEqual({ linked: true });
  // The checkpoint stores t2 as a thread, which gives the usage a title to show.
  await anna('POST /v1/ingest/checkpoint', testCheckpoint('t2'));
  expect((await anna(`GET ${file}/usage`)).body.threads).toEqual([{ threadId: 't2', title: expect.any(String) }]);
  // Removing the chat releases its link, and the 90 days begin anew: 100 + 90 = 190.
  await anna('POST /v1/ingest/checkpoint', testCheckpoint('t2', { thread: { removed: true } }));
  expect(await read()).toMatchObject({ expiresAtMs: inDays(190) });

  // One day past 190 the next listing moves the file to the trash, where saving is refused.
  // Restoring starts another 90 days, 191 + 90 = 281, and saving then ends the countdown.
  vi.setSystemTime(inDays(191));
  expect([await names(anna), await names(anna, '?view=trash')]).toEqual([[], ['Смета.txt']]);
  expect((await anna(`POST ${file}/save`)).status).toBe(404);
  expect((await anna(`POST ${file}/restore`)).body).toMatchObject({ trashedAtMs: null, expiresAtMs: inDays(281) });
  expect((await anna(`POST ${file}/save`)).body).toMatchObject({ origin: 'library', expiresAtMs: null });

  // The trash keeps it for 30 days, 191 + 30 = 221, so on day 222 there is nothing left to
  // restore.
  const deleted = await anna(`DELETE ${file}?mode=file`);
  expect(deleted.body.file).toMatchObject({ trashedAtMs: inDays(191), expiresAtMs: inDays(221) });
  vi.setSystemTime(inDays(222));
  expect((await anna(`POST ${file}/restore`)).status).toBe(404);
});

test('a new version takes the place of the old one under the same name', async () => {
  const anna = await (await openTestBox()).signIn('member');
  const first = (await upload(anna, 'Цены.csv', 'a,b')).body;
  const replace = (text: string) => anna(`POST ${FILES}/${first.fileId}/versions`, Buffer.from(text));
  // Equal bytes make no new version: the answer repeats the version id of the first upload.
  expect(await replace('a,b')).toEqual({ status: 201, body: { file: first, unchanged: true, refreshId: null } });
  const { body } = await replace('a,b,c');
  expect(body).toMatchObject({ file: { fileId: first.fileId, name: 'Цены.csv', sizeBytes: 5 }, unchanged: false });
  expect(body.file.versionId).not.toBe(first.versionId);
  expect((await anna(`GET ${FILES}/${first.fileId}/content`)).body.toString()).toBe('a,b,c');
  // A file in the trash takes no new versions, though it could still be restored.
  await anna(`DELETE ${FILES}/${first.fileId}?mode=file`);
  expect((await replace('d')).status).toBe(404);
});

test('what can not be stored is refused by name', async () => {
  const { signIn } = await openTestBox();
  const [anna, admin] = [await signIn('member'), await signIn('admin')];
  expect(await upload(anna, '', 'x')).toMatchObject({ status: 400, body: { error: 'invalid_request' } });
  expect(await upload(anna, 'a.txt', '')).toMatchObject({ status: 400, body: { error: 'empty_file' } });
  // Five bytes fill the limit exactly and are accepted; one more would make 6. The administrator's
  // upload passes because the sum is taken for each person separately.
  await admin('PATCH /v1/admin/data-policy', { storageBytes: 5 });
  expect((await upload(anna, 'a.txt', '12345')).status).toBe(201);
  expect(await upload(anna, 'b.txt', '1')).toMatchObject({ status: 507, body: { error: 'quota_exceeded' } });
  expect((await upload(admin, 'b.txt', '1')).status).toBe(201);
});

test('nobody reaches the files of somebody else', async () => {
  const { signIn } = await openTestBox();
  const [anna, admin] = [await signIn('member'), await signIn('admin')];
  const file = `${FILES}/${await uploaded(anna, 'Личное.txt', 'Дневник')}`;
  await anna(`POST ${file}/threads/t`);
  expect(await names(admin)).toEqual([]);
  // Two methods on two paths make four requests. The mode is there for DELETE, whose query schema
  // requires it.
  const requests = ['GET', 'DELETE'].flatMap((method) => [
    `${method} ${file}?mode=derived`,
    `${method} ${file}/threads/t`,
  ]);
  for (const route of [
    ...requests,
    `GET ${file}/content`,
    `GET ${file}/usage`,
    `POST ${file}/restore`,
    `POST ${file}/save`,
  ]) {
    // The route is part of the compared value so that a failure names it. The answer is the one a
    // missing file gets, so it doesn't reveal that the file exists.
    expect([route, await admin(route)]).toEqual([route, { status: 404, body: { error: 'not_found' } }]);
  }
  expect((await admin(`POST ${file}/versions`, Buffer.from('x'))).status).toBe(404);
  expect((await anna(`GET ${file}/content`)).body.toString()).toBe('Дневник');
});

test('files are found by name and by the columns of their tables, and go with what was made of them', async () => {
  const { signIn } = await openTestBox({ examples: true });
  const [anna, admin] = [await signIn('member'), await signIn('admin')];
  // Part of a name in other letter case is enough, and the same goes for a column's name below.
  expect(await names(anna, `?q=${encodeURIComponent('ПЛАН ЭТ')}`)).toEqual(['План этажа.svg']);
  const [sales] = (await anna(`GET ${FILES}?q=${encodeURIComponent('выручка')}`)).body.files;
  expect(sales).toMatchObject({ name: 'Продажи 2025.csv', matchedColumns: ['Выручка'] });

  const [dashboard] = (await anna('GET /v1/artifacts')).body.items;
  const before = (await anna(`GET /v1/artifacts/${dashboard.id}`)).body.version;
  expect(before.records).toBe('available');
  // Naming somebody's dataset tells them nothing.
  await admin('POST /v1/artifacts', { spec: { ...before.spec, slices: {}, blocks: [] } });
  // Usage is taken before the deletion, so it still names the dataset. The administrator's
  // dashboard on the same dataset isn't listed, because only those of the file's owner are.
  const { usage } = (await anna(`DELETE ${FILES}/${sales.fileId}?mode=derived`)).body;
  expect(usage).toMatchObject({
    dashboards: [{ artifactId: dashboard.id, title: dashboard.title }],
    datasets: [{ name: 'Продажи', survives: false }],
  });
  // The dashboard's version stays as it was, apart from its records and origins.
  const after = (await anna(`GET /v1/artifacts/${dashboard.id}`)).body.version;
  expect(after).toEqual({ ...before, records: 'source_deleted', origins: {} });
  expect((await anna(`GET ${FILES}/${sales.fileId}/usage`)).body.datasets).toEqual([]);
});
