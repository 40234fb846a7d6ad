/*
 * Checks that a failed shutdown step is logged, that the steps after it still run, and that the
 * program then ends.
 */
import { expect, test, vi } from 'vitest';
import { createFakeDesktop } from '../../../platform/fake/fake-desktop.ts';
import { createLogger } from '../log/create-logger.ts';
import { shutDownOnQuit } from './shut-down-on-quit.ts';

test('quitting takes every step, also after one that failed, and then ends', async () => {
  const { application } = createFakeDesktop();
  const taken: string[] = [];
  const log: string[] = [];
  const requests: boolean[] = [];
  shutDownOnQuit(
    application,
    [
      { name: 'engine', run: () => Promise.reject(new Error('stuck')) },
      { name: 'log', run: async () => void taken.push('log') },
    ],
    createLogger('test', (line) => log.push(line)),
  );
  // Notes at each quit request whether the log step has run.
  application.onQuit(() => requests.push(taken.length > 0));

  application.quit();

  // The first request comes before the log step, hence false; the quit that follows the steps
  // finds 'log' in the list, hence true.
  await vi.waitFor(() => expect(requests).toEqual([false, true]));
  expect(log.join()).toContain('Shutdown step engine failed: stuck');
});
