import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { Bridge } from '../src/bridge/bridge.ts';
import type { PrintedAccount } from '../stand-ins/box/accounts/first-accounts.ts';
import type { RunningApp } from './launch-app.ts';
import { type OwnServer, startOwnServer } from './own-server.ts';

declare const orvanta: Bridge;

const dataFolder = mkdtempSync(join(tmpdir(), 'orvanta-data-'));
let server: OwnServer;
let app: RunningApp;

const startApp = async (folder = dataFolder) => {
  const started = await server.launch({ dataFolder: folder });
  await signIn(started, server.accounts[0]!);
  return started;
};

const signIn = (to: RunningApp, account: PrintedAccount) =>
  to.page.evaluate((credentials) => orvanta.auth.login(credentials), account);

/** Makes a chat with one answered message, and waits until the server holds it. */
async function writeChat(text: string): Promise<{ readonly sessionID: string; readonly directory: string }> {
  const session = await app.page.evaluate(async (question) => {
    await orvanta.chat.ensureEngine();
    const created = await orvanta.chat.createSession(null);
    if (!created.ok) throw new Error(created.reason);
    const { id: sessionID, directory } = created.value;
    const synced = new Promise<void>((resolve) => {
      const stop = orvanta.chat.onThreadSynced(({ threadId }) => {
        if (threadId !== sessionID) return;
        stop();
        resolve();
      });
    });
    const parts = [{ type: 'text' as const, text: question }];
    await orvanta.chat.prompt({
      sessionID,
      directory,
      modelID: 'practice',
      parts,
      workingDirectory: null,
      busyElsewhere: false,
    });
    await synced;
    return { sessionID, directory };
  }, text);
  return session;
}

const threads = (from = app) =>
  from.page.evaluate(async () => {
    const page = await orvanta.chat.listThreads({});
    if (!page.ok) throw new Error(page.reason);
    return page.value.items.map(({ id, pinned_at, unread }) => ({ id, pinned: pinned_at !== null, unread }));
  });

beforeAll(async () => {
  server = await startOwnServer();
  app = await startApp();
});

afterAll(async () => {
  await app.quit();
  await server.dispose();
  rmSync(dataFolder, { recursive: true, force: true });
});

test('what is done to chats without the server reaches it after a restart', async () => {
  const kept = await writeChat('Привет');
  const dropped = await writeChat('Спасибо');
  expect((await threads()).map(({ id }) => id).toSorted()).toEqual([kept.sessionID, dropped.sessionID].toSorted());

  await server.stop();
  const answers = await app.page.evaluate(
    async ([{ sessionID }, other]) => {
      const asked = performance.now();
      const pinned = await orvanta.chat.patchThread(sessionID, { pinned: true });
      const deleted = await orvanta.chat.deleteSession(other);
      const tookMs = performance.now() - asked;
      await orvanta.chat.patchThread(sessionID, { read: false });
      await orvanta.chat.patchThread(sessionID, { group_id: null });
      return { pinned, deleted, tookMs };
    },
    [kept, dropped] as const,
  );
  expect(answers.pinned).toEqual({ ok: true, value: { state: 'queued' } });
  expect(answers.deleted).toEqual({ ok: true, value: null });
  expect(answers.tookMs).toBeLessThan(1600);
  await app.quit();

  await server.start();
  app = await startApp();
  await app.page.evaluate(() => orvanta.chat.ensureEngine());
  await expect.poll(threads).toEqual([{ id: kept.sessionID, pinned: true, unread: true }]);
  const edits = server.box.requests().filter(({ method }) => method === 'PATCH');
  expect(edits.map(({ body }) => body)).toEqual([{ pinned: true, read: false, group_id: null }]);
});

test('what is done to chats during a short outage reaches the server without another message', async () => {
  const kept = await writeChat('Привет');
  const dropped = await writeChat('Спасибо');
  await server.stop();
  await app.page.evaluate(
    async ([chat, other]) => {
      await orvanta.chat.setTitle({ ...chat, title: 'Отчёт' });
      await orvanta.chat.deleteSession(other);
    },
    [kept, dropped] as const,
  );
  await server.start();
  const titles = () =>
    app.page.evaluate(async () => {
      const page = await orvanta.chat.listThreads({});
      return page.ok ? Object.fromEntries(page.value.items.map(({ id, info }) => [id, info.title])) : {};
    });
  await expect.poll(titles).toMatchObject({ [kept.sessionID]: 'Отчёт' });
  await expect.poll(titles).not.toHaveProperty(dropped.sessionID);
});

test('a person who writes learns that the server is away, and that it is back', async () => {
  const session = await writeChat('Привет');
  const noticeAfterMessage = () =>
    app.page.evaluate(async (chat) => {
      const told = new Promise<string>((resolve) => {
        const stop = orvanta.chat.onStateNotice(({ title }) => {
          stop();
          resolve(title);
        });
      });
      const parts = [{ type: 'text' as const, text: 'Ещё' }];
      await orvanta.chat.prompt({ ...chat, modelID: 'practice', parts, workingDirectory: null, busyElsewhere: false });
      return told;
    }, session);
  await server.stop();
  expect(await noticeAfterMessage()).toBe('Сервер не отвечает');
  await server.start();
  expect(await noticeAfterMessage()).toBe('Связь с сервером вернулась');
});

test('a chat deleted on one device stops syncing on the other, whose session stays', async () => {
  const { sessionID, directory } = await writeChat('Привет');
  const other = await startApp(mkdtempSync(join(tmpdir(), 'orvanta-data-')));
  await expect.poll(() => threads(other).then((list) => list.some(({ id }) => id === sessionID))).toBe(true);
  await server.askAs(server.accounts[0], 'POST /v1/ingest/checkpoint', {
    device: { id: 'other', platform: 'linux' },
    files: [],
    thread: { raw: { id: sessionID }, origin_device_id: 'other', execution_target: 'local', removed: true },
    messages: [],
    parts: [],
  });
  await other.quit();

  await app.page.evaluate(
    (session) =>
      orvanta.chat.prompt({
        ...session,
        modelID: 'practice',
        parts: [{ type: 'text', text: 'Ещё' }],
        workingDirectory: null,
        busyElsewhere: false,
      }),
    { sessionID, directory },
  );
  await expect.poll(() => app.log()).toContain(`Thread ${sessionID} was deleted on the server`);
  const messages = await app.page.evaluate((session) => orvanta.chat.loadMessages(session), { sessionID, directory });
  expect(messages.ok && messages.value).toHaveLength(4);
});

test('an expired session parks the account for the same person, and another person gets an account of their own', async () => {
  const built = () => app.log().split('Building the account block').length - 1;
  const before = built();
  const expire = async () => {
    const mend = server.box.fail('GET /v1/me', { status: 401, body: { error: 'unauthorized' } });
    await app.page.evaluate(() => void orvanta.api.request('me'));
    await app.page.getByLabel('Почта').waitFor();
    mend();
  };
  await expire();
  await signIn(app, server.accounts[0]!);
  expect(await threads()).not.toEqual([]);
  expect(built()).toBe(before);
  await expire();
  await signIn(app, server.accounts[1]!);
  await expect.poll(threads).toEqual([]);
  expect(built()).toBe(before + 1);
  expect(app.log().lastIndexOf('Account block: disposed')).toBeLessThan(
    app.log().lastIndexOf('Building the account block'),
  );
});

test('no log holds a password or a token', async () => {
  const logs = readdirSync(join(app.dataFolder, 'logs')).map((name) =>
    readFileSync(join(app.dataFolder, 'logs', name), 'utf8'),
  );
  const secrets = server.accounts.map(({ password }) => password);
  expect(logs.join('')).toContain('Mirrored thread');
  for (const secret of [...secrets, 'Bearer ']) expect(logs.join('')).not.toContain(secret);
});
