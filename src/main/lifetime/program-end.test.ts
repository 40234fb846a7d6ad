/*
 * Drives the shutdown through the fake application's quit. Services, saves and log messages all
 * write into one list, so a single comparison shows their order, the failed step's warning
 * included.
 */
import { expect, test } from 'vitest';
import { createFakeDesktop } from '../../platform/fake/fake-desktop.ts';
import { createLogger } from '../log/create-logger.ts';
import { createProgramEnd } from './program-end.ts';

function createEnd() {
  const { application } = createFakeDesktop();
  const done: string[] = [];
  const logger = createLogger('test', (line) => done.push(JSON.parse(line).message));
  const end = createProgramEnd({ application, logger });
  // Added first, these three end last and in reverse: account, engine log, error reporting.
  for (const name of ['error reporting', 'engine log', 'account']) end.add(name, async () => void done.push(name));
  return { application, done, end };
}

test('every service ends in its order, also after one that failed, and the program quits at last', async () => {
  const { application, done, end } = createEnd();
  end.add('browser', () => Promise.reject(new Error('stuck')));
  end.add('tray', () => done.push('tray'));
  end.saveFirst(() => done.push('saved'));
  application.quit();
  // Saving happens before quit returns, while the services are still awaited: the program is
  // quitting but hasn't ended.
  expect([end.isQuitting, application.ended, done[0]]).toEqual([true, false, 'saved']);
  await expect.poll(() => application.ended).toBe(true);
  expect(done).toEqual([
    'saved',
    'tray',
    'Shutdown step browser failed: stuck',
    'account',
    'engine log',
    'error reporting',
  ]);
});

test('asked once more while it ends, the program ends at once', () => {
  const { application, end } = createEnd();
  // This service never finishes ending, so only the second quit can bring the program to its end.
  end.add('engine', () => new Promise(() => {}));
  application.quit();
  application.quit();
  expect(application.ended).toBe(true);
});
