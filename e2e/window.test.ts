import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { launchApp, type RunningApp } from './app.ts';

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

test('closing the window keeps the page and what is written in it', async () => {
  await app.page.getByLabel('Почта').fill('анна');
  // As the window's own button does.
  const session = await app.page.context().newCDPSession(app.page);
  await session.send('Page.close');
  const state = async () => (await session.send('Browser.getWindowForTarget')).bounds.windowState;
  await expect.poll(state).toBe('minimized');
  expect(await app.page.getByLabel('Почта').inputValue()).toBe('анна');
});

test('theme and zoom are chosen by keyboard, and are still so after a restart', async () => {
  const { keyboard } = app.page;
  const focused = () => app.page.evaluate(() => document.activeElement?.tagName);
  const before = await focused();
  await keyboard.press('Alt');
  await expect.poll(focused).not.toBe(before);
  // Файл, Правка, Вид › Боковая панель, Тема › Системная, Светлая, Тёмная
  for (const key of ['ArrowDown', 'ArrowDown', 'ArrowDown', 'ArrowRight', 'ArrowDown', 'ArrowRight']) {
    await keyboard.press(key);
  }
  for (const key of ['ArrowDown', 'ArrowDown', 'Enter']) await keyboard.press(key);
  await expect.poll(isDark).toBe(true);
  for (let step = 0; step < 3; step += 1) await keyboard.press('Control+=');
  await expect.poll(zoom, { timeout: 5000 }).toBeCloseTo(1.2 ** 1.5, 1);
  const chosen = await zoom();

  await app.quit();
  app = await launchApp({ dataFolder });
  await expect.poll(isDark).toBe(true);
  expect(await zoom()).toBe(chosen);
});
