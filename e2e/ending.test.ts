import { mkdtempSync, readdirSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { launchApp, type RunningApp } from './app.ts';
import { isAlive, type RunningProcess } from './process-tree.ts';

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

const isEngine = ({ command }: RunningProcess) => command.includes('engine.js');

async function signIn({ page, email, password, log }: RunningApp) {
  await page.getByLabel('Почта').fill(email);
  await page.getByLabel('Пароль').fill(password);
  const isReady = () => log().split('Engine is ready').length;
  const readyBefore = isReady();
  await page.keyboard.press('Enter');
  await expect.poll(isReady, { timeout: 10_000 }).toBe(readyBefore + 1);
}

test.concurrent.each(ENDINGS)('%s leaves nothing that outlives the next start', async (_, end) => {
  const dataFolder = mkdtempSync(join(tmpdir(), 'orvanta-ending-'));
  const app = await launchApp({ dataFolder });
  await signIn(app);
  const processes = app.processes();
  expect(processes.filter(isEngine)).toHaveLength(1);

  await end(app);
  await app.ended();

  // Nobody can end the engine of a program that was killed but its next run.
  await expect.poll(() => processes.filter((left) => isAlive(left) && !isEngine(left))).toEqual([]);
  expect(app.log()).not.toContain('Shutdown step');
  const leftEngine = processes.find((left) => isAlive(left));
  const next = await launchApp({ dataFolder });
  await signIn(next);
  await expect.poll(() => processes.filter(isAlive), { timeout: 5000 }).toEqual([]);
  expect(next.processes().filter(isEngine)).toHaveLength(1);
  if (leftEngine) expect(next.log()).toContain(`Killed an orphaned engine process ${leftEngine.pid}`);
  await next.quit();
  expect(readdirSync(dataFolder).filter((name) => name.startsWith('instance'))).toEqual([]);
  rmSync(dataFolder, { recursive: true });
});
