/*
 * Drives `createProgramWindow` on a fake desktop with a hand-set clock, and counts windows, close
 * calls and whether the program has ended. One test follows crashes, the other windows closed
 * without one.
 */
import { expect, test } from 'vitest';
import { createFakeDesktop } from '../../platform/fake/fake-desktop.ts';
import { createLogger } from '../log/create-logger.ts';
import { createProgramWindow } from './program-window.ts';
import { rendererLocation } from './renderer-location.ts';

function prepareWindow() {
  const desktop = createFakeDesktop();
  const told = { closings: 0, time: 0 };
  const { reveal } = createProgramWindow({
    desktop,
    settings: { read: () => ({}) },
    logger: createLogger('test', () => {}),
    location: rendererLocation(),
    interfaceFolder: '.',
    workArea: { width: 1280, height: 800 },
    openOutside: () => false,
    isQuitting: () => false,
    giveUp: desktop.application.quit,
    onClose: () => void told.closings++,
    checkForUpdates() {},
    closeBrowserTab() {},
    hideBrowserTabs() {},
    painted: async () => null,
    discardTemporaryChats: async () => {},
    now: () => told.time,
  });
  return { desktop, told, reveal, latest: () => desktop.windows.at(-1)! };
}

test('a window that a crash has taken comes back, but a program whose window never lasts ends', () => {
  const { desktop, told, reveal, latest } = prepareWindow();
  const crash = () => desktop.application.raise.pageGone({ page: latest().page, reason: 'crashed', exitCode: 5 });
  const now = () => [desktop.windows.length, desktop.application.ended];

  reveal();
  reveal();
  expect(now()).toEqual([1, false]);
  crash();
  expect(now()).toEqual([2, false]);
  // The first recovery was at 0, so this crash comes 61,000 ms later, past the 60,000 ms limit,
  // and a third window opens.
  told.time += 61_000;
  crash();
  expect(now()).toEqual([3, false]);
  // Only 5,000 ms after the recovery at 61,000: `giveUp` ends the program and no fourth window
  // appears.
  told.time += 5000;
  crash();
  expect(now()).toEqual([3, true]);
});

test('a window closed before its page could object stays away until it is wanted, however often', () => {
  const { desktop, told, reveal, latest } = prepareWindow();
  // Each round opens a window and reports its closing once; nothing reopens until the next
  // `reveal`.
  for (const number of [1, 2, 3]) {
    reveal();
    latest().destroy();
    expect([desktop.windows.length, told.closings, desktop.application.ended]).toEqual([number, number, false]);
  }
  reveal();
  // Its page is gone, the window itself not yet.
  latest().page.destroy();
  // With the page destroyed but the window still held, this only notes the wish. The closing below
  // then opens window five, and `closings` stays at 3.
  reveal();
  expect(desktop.windows).toHaveLength(4);
  latest().destroy();
  expect([desktop.windows.length, told.closings]).toEqual([5, 3]);
});
