import { mkdtempSync, readdirSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { isProcess, launchApp, type RunningApp } from './launch-app.ts';
import { isAlive } from './process-tree.ts';

const ENDINGS: [name: string, end: (app: RunningApp) => unknown][] = [
  ['quitting by its shortcut', (app) => app.page.keyboard.press('Control+q').catch(() => {})],
  ['killing the main process', (app) => app.kill('main')],
  ['killing Chromium twice', killBrowserTwice],
];

/** Lost once, the window comes back. */
async function killBrowserTwice(app: RunningApp) {
  const browsers = () => app.processes().filter(isProcess('browser'));
  const [first] = browsers();
  app.kill('browser');
  const second = await vi.waitFor(() => {
    const next = browsers().find(({ pid }) => pid !== first?.pid);
    if (!next) throw new Error('The window did not come back');
    return next;
  }, PATIENCE);
  // Killed as it was found: while a process takes its program's form, lists show it without its command line.
  process.kill(second.pid, 'SIGKILL');
}

/** These tests run side by side, so none of them is the current one that `expect.poll` looks for. */
const PATIENCE = { timeout: 10_000, interval: 50 };

const isEngine = isProcess('engine');

async function startEngine({ signIn, log }: RunningApp) {
  const isReady = () => log().split('Engine is ready').length;
  const readyBefore = isReady();
  await signIn();
  await vi.waitFor(() => expect(isReady()).toBe(readyBefore + 1), PATIENCE);
}

test.concurrent.each(ENDINGS)('%s leaves nothing that outlives the next start', async (_, end) => {
  const dataFolder = mkdtempSync(join(tmpdir(), 'orvanta-ending-'));
  const app = await launchApp({ dataFolder });
  await startEngine(app);
  const processes = app.processes();
  expect(processes.filter(isEngine)).toHaveLength(1);

  await end(app);
  await app.ended();

  // Nobody can end the engine of a program that was killed but its next run.
  await vi.waitFor(() => expect(processes.filter((left) => isAlive(left) && !isEngine(left))).toEqual([]), PATIENCE);
  expect(app.log()).not.toContain('Shutdown step');
  const leftEngine = processes.find(isAlive);
  const next = await launchApp({ dataFolder });
  if (leftEngine) {
    await startEngine(next);
    expect(next.log()).toContain(`Killed an orphaned engine process ${leftEngine.pid}`);
    expect(next.processes().filter(isEngine)).toHaveLength(1);
    await vi.waitFor(() => expect(isAlive(leftEngine)).toBe(false), PATIENCE);
  }
  await next.quit();
  expect(readdirSync(dataFolder).filter((name) => name.startsWith('instance'))).toEqual([]);
  rmSync(dataFolder, { recursive: true });
});
