import { mkdtempSync, readdirSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { launchApp, type RunningApp } from './app.ts';
import { isAlive } from './process-tree.ts';

const ENDINGS: [name: string, end: (app: RunningApp) => unknown][] = [
  ['quitting by its shortcut', (app) => app.page.keyboard.press('Control+q').catch(() => {})],
  ['killing the main process', (app) => app.kill('main')],
  ['killing Chromium twice', killBrowserTwice],
];

/** Lost once, the window comes back. */
async function killBrowserTwice(app: RunningApp) {
  const browsers = () => app.processes().filter(({ command }) => command.includes('--remote-debugging-pipe'));
  const [first] = browsers();
  app.kill('browser');
  await expect.poll(() => browsers()[0]?.pid ?? first?.pid).not.toBe(first?.pid);
  app.kill('browser');
}

test.concurrent.each(ENDINGS)('%s leaves no process, and the next start is not held up', async (_, end) => {
  const dataFolder = mkdtempSync(join(tmpdir(), 'orvanta-ending-'));
  const app = await launchApp({ dataFolder });
  await app.page.getByLabel('Почта').fill(app.email);
  await app.page.getByLabel('Пароль').fill(app.password);
  await app.page.keyboard.press('Enter');
  await expect.poll(() => app.log()).toContain('Engine is ready');
  const processes = app.processes();
  expect(processes.some(({ command }) => command.includes('engine.js'))).toBe(true);

  await end(app);
  await app.ended();

  await expect.poll(() => processes.filter(isAlive)).toEqual([]);
  expect(app.log()).not.toContain('Shutdown step');
  const next = await launchApp({ dataFolder });
  await next.quit();
  expect(readdirSync(dataFolder).filter((name) => name.startsWith('instance'))).toEqual([]);
  rmSync(dataFolder, { recursive: true });
});
