/*
 * Follows one window through three crashes, with a clock moved by hand, and counts the windows
 * ever opened to tell a reopening from an end.
 */
import { expect, test } from 'vitest';
import { createFakeDesktop } from '../../platform/fake/fake-desktop.ts';
import { createLogger } from '../log/create-logger.ts';
import { rendererLocation } from '../window/renderer-location.ts';
import { createProgramWindow } from './program-window.ts';

test('a window that a crash has taken comes back, but a program whose window never lasts ends', () => {
  const desktop = createFakeDesktop();
  const lifetime = { isQuitting: false, onWindowClose() {} };
  const app = {
    desktop,
    window: null,
    accounts: { current: () => null },
    settings: { read: () => ({}) },
    logger: createLogger('test', () => {}),
    openOutside: () => false,
  } as never;
  let time = 0;
  const place = { location: rendererLocation(), interfaceFolder: '.', workArea: { width: 1280, height: 800 } };
  const { reveal } = createProgramWindow(app, { ...place, lifetime }, () => time);
  const crash = () => desktop.windows.at(-1)!.destroy();
  const now = () => [desktop.windows.length, desktop.application.ended];

  reveal();
  // The second reveal finds the window open and brings it forward, so the count stays at one.
  reveal();
  expect(now()).toEqual([1, false]);
  crash();
  expect(now()).toEqual([2, false]);
  // The limit is 60,000 ms since the last recovery: 61,000 passes it and a third window opens,
  // while the 5,000 below falls short and the program quits.
  time += 61_000;
  crash();
  expect(now()).toEqual([3, false]);
  time += 5000;
  crash();
  expect(now()).toEqual([3, true]);
});
