/*
 * Runs the whole shutdown on stubs that write into one list, which shows the order of the steps.
 */
import { expect, test } from 'vitest';
import { shutDown } from './shut-down.ts';

test('every service ends in its order, also after one that failed, and the program quits at last', async () => {
  const done: string[] = [];
  const ends = (name: string) => async () => void done.push(name);
  // The listener comes as a promise, so this also checks that the step waits for it before
  // closing.
  await shutDown({
    driverListener: Promise.resolve({ close: ends('driver listener') }),
    browserTabs: { closeAll: () => Promise.reject(new Error('stuck')) },
    accounts: { dispose: ends('account') },
    engineLog: { idle: ends('engine log') },
    errorReporting: { flush: ends('error reporting') },
    quit: () => void done.push('quit'),
    // Warnings join the same list, which puts the failure between its neighbours.
    warn: (message) => done.push(message),
  });
  expect(done).toEqual([
    'driver listener',
    'Shutdown step browser failed: stuck',
    'account',
    'engine log',
    'error reporting',
    'quit',
  ]);
});
