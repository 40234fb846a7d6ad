/*
 * Starts the app on a temporary data folder and checks what its window keeps when it is closed,
 * when the program is started a second time and when it is restarted. The last test replaces `app`
 * with a new launch on the same folder, and that one is quit at the end.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { launchApp, type RunningApp, START_SCRIPT } from './launch-app.ts';

const dataFolder = mkdtempSync(join(tmpdir(), 'orvanta-window-'));
let app: RunningApp;

beforeAll(async () => {
  app = await launchApp({ dataFolder });
});

afterAll(async () => {
  await app.quit();
  rmSync(dataFolder, { recursive: true });
});

const isDark = () => app.page.evaluate(() => matchMedia('(prefers-color-scheme: dark)').matches);
const zoom = () => app.page.evaluate(() => devicePixelRatio);

test('a closed window keeps what is written in it, and a second start shows it and ends by itself', async () => {
  await app.page.getByLabel('Почта').fill('анна');
  // As the window's own button does.
  const session = await app.page.context().newCDPSession(app.page);
  // The page has to outlive this: the same session is asked for the window's state afterwards, and
  // the field is read again.
  await session.send('Page.close');
  const state = async () => (await session.send('Browser.getWindowForTarget')).bounds.windowState;
  await expect.poll(state).toBe('minimized');

  const second = spawn(process.execPath, [START_SCRIPT, '--headless'], {
    env: { ...process.env, ORVANTA_DATA_DIR: dataFolder },
    stdio: 'ignore',
  });
  // `exit` gives a code and a signal; 0 and null mean that the process ended by itself and was not
  // killed.
  expect(await once(second, 'exit')).toEqual([0, null]);
  await expect.poll(state).toBe('normal');
  expect(await app.page.getByLabel('Почта').inputValue()).toBe('анна');
});

test('theme and zoom are chosen by keyboard, and are still so after a restart', async () => {
  const { keyboard } = app.page;
  // Файл, Правка, Вид › Боковая панель, Тема › Системная, Светлая, Тёмная
  const way = 'Alt ArrowDown ArrowDown ArrowDown ArrowRight ArrowDown ArrowRight ArrowDown ArrowDown Enter';
  for (const key of way.split(' ')) await keyboard.press(key);
  await expect.poll(isDark).toBe(true);
  for (let step = 0; step < 3; step += 1) await keyboard.press('Control+=');
  // Three presses should give 1.2 to the power of 1.5, about 1.31, so each is half a step of 1.2.
  // One digit of precision allows a difference below 0.05.
  await expect.poll(zoom).toBeCloseTo(1.2 ** 1.5, 1);
  // The measured ratio is kept because the check after the restart is exact.
  const chosen = await zoom();

  await app.quit();
  app = await launchApp({ dataFolder });
  await expect.poll(isDark).toBe(true);
  expect(await zoom()).toBe(chosen);
});
