/*
 * Starts the whole main process on a fake desktop and talks to it as the page would, by channel
 * requests. Each test builds a program, asks it things or breaks a part of it, and quits it,
 * waiting until the desktop reports the end. Covered are a start without a server, a save that
 * fails at the end, and a second start from the folder that the first one left.
 */
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { IPC_CHANNELS } from '../bridge/channels.ts';
import { createFakeDesktop } from '../platform/fake/fake-desktop.ts';
import type { LocalSession } from '../shared/engine-session.ts';
import { temporaryFolder, testEngineStart } from './engine/test-engine.ts';
import { createLogger } from './log/create-logger.ts';
import { prepare } from './prepare.ts';
import { startTestBox } from './server/test-box.ts';
import type { DesktopEnv } from './settings/desktop-env.ts';
import { createSettingsStore, SETTINGS_FILE_NAME } from './settings/settings-store.ts';
import { start } from './start.ts';
import { RENDERER_ORIGIN } from './window/renderer-location.ts';

/**
 * Without a folder the program gets a temporary one; given the folder of an earlier program, it
 * goes on with that one's data.
 */
function startProgram({ packaged = false, folder = temporaryFolder(), env = {} as Partial<DesktopEnv> } = {}) {
  const desktop = createFakeDesktop({ folder, packaged });
  const log: string[] = [];
  const logger = createLogger('main', (line) => log.push(line));
  const settings = createSettingsStore({ file: join(folder, SETTINGS_FILE_NAME), logger });
  const base = prepare(desktop, settings, logger);
  const app = start(base, {
    env: { serverUrl: 'https://127.0.0.1:9', ...env },
    interfaceFolder: '.',
    workArea: { width: 1920, height: 1080 },
    tellWithoutWindow: async () => {},
  });
  const ask = (channel: string, given?: unknown) => {
    // The channels are registered with a check of the sender, so a request has to look as if it
    // came from the top frame of the interface page.
    const sender = { page: desktop.windows[0]!.page, topFrame: true, frameAddress: `${RENDERER_ORIGIN}/` };
    return desktop.channels.request(channel, given, sender);
  };
  // The quit only begins the ending, whose steps run asynchronously, so the end is polled for up
  // to ten seconds.
  const quit = async () => {
    desktop.application.quit();
    await expect.poll(() => desktop.application.ended, { timeout: 10_000 }).toBe(true);
  };
  return { folder, desktop, log, app, ask, quit };
}

test.each([
  ['development', false],
  ['packaged', true],
])('a %s build starts without a server, answers its page and ends in order', async (_, packaged) => {
  const { desktop, log, ask, quit } = startProgram({ packaged });
  expect(desktop.windows).toHaveLength(1);
  expect(desktop.menu.some(({ label }) => label === 'Разработка')).toBe(!packaged);
  expect(await ask(IPC_CHANNELS.updateState)).toEqual({ phase: 'none' });
  // Both builds refuse, but a packaged one says that the update isn't ready yet, a development one
  // that there is none to be had.
  const noUpdate = packaged ? 'Обновление ещё не готово.' : 'Обновление недоступно.';
  expect(await ask(IPC_CHANNELS.updateApply)).toEqual({ ok: false, message: noUpdate });
  expect(await ask(IPC_CHANNELS.chatCreateSession)).toMatchObject({ ok: false });

  await quit();
  // A step that fails is logged and passed over, so reaching the end proves nothing by itself.
  expect(log.filter((line) => line.includes('Shutdown step'))).toEqual([]);
});

test('an account whose data can not be saved does not keep the program from ending', async () => {
  const { log, app, quit } = startProgram();
  const full = () => {
    throw new Error('disk full');
  };
  // The save at the end looks up the current account at that moment, so replacing the lookup after
  // the start is enough.
  vi.spyOn(app.accounts, 'current').mockReturnValue({ saveNow: full } as never);
  await quit();
  expect(log.join()).toContain('could not be saved before the end: disk full');
});

test('started while the server is away, it shows the chats of this device and their tabs to whoever is still signed in', async () => {
  const { box, accounts } = await startTestBox();
  const { binary, pluginBundlePath } = await testEngineStart();
  const env = { serverUrl: box.origin, opencodeBin: binary.path, pluginBundle: pluginBundlePath };
  const first = startProgram({ env });
  const { email, password } = accounts[0]!;
  expect(await first.ask(IPC_CHANNELS.authLogin, { email, password })).toEqual({ ok: true });
  expect(await first.ask(IPC_CHANNELS.chatEnsureEngine)).toMatchObject({ status: 'ready' });
  const made = await first.ask(IPC_CHANNELS.chatCreateSession);
  expect(made).toMatchObject({ ok: true });
  const { id, directory } = (made as { value: LocalSession }).value;
  await first.ask(IPC_CHANNELS.browserOpen, { sessionID: id, url: 'example.com' });
  // The first program has to be gone before another opens its folder, and the server closes only
  // after that, so the whole first run had it.
  await first.quit();
  await box.close();

  const { folder } = first;
  // The same env still names the server that was just closed, so what follows can't come from
  // there.
  const later = startProgram({ folder, env });
  expect(await later.ask(IPC_CHANNELS.chatEnsureEngine)).toMatchObject({ status: 'ready' });
  expect(await later.ask(IPC_CHANNELS.chatListSessions)).toMatchObject({ ok: true, value: [{ id }] });
  expect(await later.ask(IPC_CHANNELS.chatLoadMessages, { sessionID: id, directory })).toMatchObject({ ok: true });
  // The tab was opened as example.com and comes back with its full address, asleep.
  const tabs = [{ url: 'https://example.com/', asleep: true }];
  expect(await later.ask(IPC_CHANNELS.browserThread, id)).toMatchObject({ tabs });
  await later.quit();
});
