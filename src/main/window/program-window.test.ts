import { expect, test } from 'vitest';
import { createFakeDesktop } from '../../platform/fake/fake-desktop.ts';
import { createLogger } from '../log/create-logger.ts';
import { createProgramWindow } from './program-window.ts';
import { rendererLocation } from './renderer-location.ts';

test('a window that a crash has taken comes back, but a program whose window never lasts ends', () => {
  const desktop = createFakeDesktop();
  let time = 0;
  const { reveal } = createProgramWindow({
    desktop,
    settings: { read: () => ({}) },
    logger: createLogger('test', () => {}),
    location: rendererLocation(),
    interfaceFolder: '.',
    workArea: { width: 1280, height: 800 },
    openOutside: () => false,
    isQuitting: () => false,
    onClose() {},
    checkForUpdates() {},
    closeBrowserTab() {},
    discardTemporaryChats: async () => {},
    now: () => time,
  });
  const crash = () => desktop.windows.at(-1)!.destroy();
  const now = () => [desktop.windows.length, desktop.application.ended];

  reveal();
  reveal();
  expect(now()).toEqual([1, false]);
  crash();
  expect(now()).toEqual([2, false]);
  time += 61_000;
  crash();
  expect(now()).toEqual([3, false]);
  time += 5000;
  crash();
  expect(now()).toEqual([3, true]);
});
