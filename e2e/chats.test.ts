import { existsSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { Bridge } from '../src/bridge/bridge.ts';
import type { RunningApp } from './launch-app.ts';
import { type OwnServer, startOwnServer } from './own-server.ts';

declare const orvanta: Bridge;

const PATIENCE = { timeout: 15_000, interval: 50 };
const dataFolder = mkdtempSync(join(tmpdir(), 'orvanta-data-'));
let server: OwnServer;
let app: RunningApp;

const start = async () => {
  app = await server.launch({ dataFolder });
  await app.page.evaluate(async (credentials) => {
    await orvanta.auth.login(credentials);
    await orvanta.chat.ensureEngine();
  }, server.accounts[0]!);
};

beforeAll(async () => {
  server = await startOwnServer({ examples: true });
  await start();
});

afterAll(async () => {
  await app.quit();
  await server.dispose();
  rmSync(dataFolder, { recursive: true, force: true });
});

test('the window reaches every step of a chat, and hears refusals as values', async () => {
  const seen = await app.page.evaluate(async () => {
    const { chat } = orvanta;
    const made = await chat.createSession(null);
    if (!made.ok) throw new Error(made.reason);
    const session = { sessionID: made.value.id, directory: made.value.directory };
    const idle = new Promise<void>((resolve) => {
      chat.onEngineEvent(({ type, sessionID }) => {
        if (type === 'session.idle' && sessionID === session.sessionID) resolve();
      });
    });
    const parts = [{ type: 'text' as const, text: 'Привет' }];
    const message = { ...session, parts, modelID: 'practice', workingDirectory: null, busyElsewhere: false };
    const sent = await chat.prompt(message);
    await idle;
    await chat.setTitle({ ...session, title: 'Отчёт' });
    const fork = await chat.forkSession({ ...session, workingDirectory: null });
    const listed = await chat.listSessions();
    const history = await chat.loadMessages(session);
    const recording = { dataUrl: 'data:audio/webm;base64,AAAA', mime: 'audio/webm', durationMs: 900 };
    return {
      sent,
      roles: history.ok && history.value.map(({ info }) => info.role),
      titles: listed.ok && listed.value.map(({ title }) => title),
      forked: fork.ok && fork.value.directory !== session.directory,
      compacted: await chat.compact({ ...session, modelID: 'practice' }),
      heard: await chat.transcribe(recording),
      refused: await chat.prompt({ ...message, sessionID: '..' }),
      relative: await chat.createSession('Документы'),
    };
  });
  expect(seen).toEqual({
    sent: { ok: true, value: null },
    roles: ['user', 'assistant'],
    titles: ['Отчёт (ветка #1)', 'Отчёт'],
    forked: true,
    compacted: { ok: true, value: null },
    heard: { ok: true, value: { text: expect.stringMatching(/\S/) } },
    refused: { ok: false, reason: 'Invalid prompt' },
    relative: { ok: false, reason: expect.stringContaining('полным путём') },
  });
});

test('a temporary chat that a crash has left is gone after the next start', async () => {
  const folder = await app.page.evaluate(async () => {
    const made = await orvanta.chat.createSession(null, { temporary: true });
    return made.ok ? made.value.directory : '';
  });
  expect(existsSync(folder)).toBe(true);
  app.kill('main');
  await app.ended();
  expect(existsSync(folder)).toBe(true);
  await start();
  await vi.waitFor(() => expect(existsSync(folder)).toBe(false), PATIENCE);
});
