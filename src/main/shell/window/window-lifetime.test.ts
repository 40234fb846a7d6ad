/*
 * Tries the closing rules of the window on a fake desktop: a close hides the window until the
 * program has been asked to quit, and from then on it goes through.
 */
import { expect, test } from 'vitest';
import { createFakeDesktop } from '../../../platform/fake/fake-desktop.ts';
import { keepWindowOnClose, revealWindow } from './window-lifetime.ts';

function openKeptWindow() {
  const desktop = createFakeDesktop();
  const page = {
    folder: '.',
    origin: 'https://page.test',
    contentSecurityPolicy: '',
    bridge: '',
    guard: { allowsNavigation: () => false, permissions: [] },
  };
  desktop.openWindow({ title: '', width: 800, height: 600, background: '#ffffff', page });
  const window = desktop.windows[0]!;
  // Has to come before a test quits, because the rule learns of the quit only from the event.
  keepWindowOnClose(desktop.application, window);
  return { desktop, window };
}

test('closing hides the window, also out of full screen, and it can be shown again', () => {
  const { window } = openKeptWindow();
  // Takes the longer path: the close is held back, full screen is left, and the window hides only
  // once that is reported.
  window.setFullScreen(true);
  window.raise.close();
  expect(window.state).toMatchObject({ visible: false, fullScreen: false, destroyed: false });
  revealWindow(window);
  expect(window.state).toMatchObject({ visible: true, focused: true });
});

test('once the program quits, the window closes', () => {
  const { desktop, window } = openKeptWindow();
  // Without this the close below would be prevented and the window merely hidden.
  desktop.application.quit();
  window.raise.close();
  expect(window.state.destroyed).toBe(true);
});
