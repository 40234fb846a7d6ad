import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { IPC_CHANNELS } from '../bridge/channels.ts';
import { createFakeDesktop } from '../platform/fake/fake-desktop.ts';
import { createLogger } from './log/create-logger.ts';
import { prepare } from './prepare.ts';
import { createSettingsStore, SETTINGS_FILE_NAME } from './settings/settings-store.ts';
import { start } from './start.ts';
import { RENDERER_ORIGIN } from './window/renderer-location.ts';

function startProgram(packaged = false) {
  const folder = mkdtempSync(join(tmpdir(), 'orvanta-start-'));
  const desktop = createFakeDesktop({ folder, packaged });
  const log: string[] = [];
  const logger = createLogger('main', (line) => log.push(line));
  const settings = createSettingsStore({ file: join(folder, SETTINGS_FILE_NAME), logger });
  const base = prepare(desktop, settings, logger);
  const app = start(base, {
    env: { serverUrl: 'https://127.0.0.1:9' },
    interfaceFolder: '.',
    workArea: { width: 1920, height: 1080 },
  });
  return { desktop, log, app };
}

test.each([
  ['development', false],
  ['packaged', true],
])('a %s build starts without a server, answers its page and ends in order', async (_, packaged) => {
  const { desktop, log } = startProgram(packaged);
  expect(desktop.windows).toHaveLength(1);
  expect(desktop.menu.some(({ label }) => label === 'Разработка')).toBe(!packaged);
  const sender = { page: desktop.windows[0]!.page, topFrame: true, frameAddress: `${RENDERER_ORIGIN}/` };
  const ask = (channel: string) => desktop.channels.request(channel, undefined, sender);
  expect(await ask(IPC_CHANNELS.updateState)).toEqual({ phase: 'none' });
  const noUpdate = packaged ? 'Обновление ещё не готово.' : 'Обновление недоступно.';
  expect(await ask(IPC_CHANNELS.updateApply)).toEqual({ ok: false, message: noUpdate });
  expect(await ask(IPC_CHANNELS.chatCreateSession)).toMatchObject({ ok: false });

  desktop.application.quit();
  await expect.poll(() => desktop.application.ended).toBe(true);
  expect(log.filter((line) => line.includes('Shutdown step'))).toEqual([]);
});

test('an account whose data can not be saved does not keep the program from ending', async () => {
  const { desktop, log, app } = startProgram();
  const full = () => {
    throw new Error('disk full');
  };
  vi.spyOn(app.accounts, 'current').mockReturnValue({ saveNow: full } as never);
  desktop.application.quit();
  await expect.poll(() => desktop.application.ended).toBe(true);
  expect(log.join()).toContain('could not be saved before the end: disk full');
});
