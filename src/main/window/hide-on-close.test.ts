import { expect, test } from 'vitest';
import { createFakeDesktop } from '../../platform/fake/fake-desktop.ts';
import { hideOnClose } from './hide-on-close.ts';
import { bringForward } from './program-window.ts';

function openWindow(platform: NodeJS.Platform = 'linux') {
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
  const told = { hidden: 0, quits: 0 };
  const end = { isQuitting: false };
  const onClose = hideOnClose({
    end,
    tray: { isShown: false },
    onHidden: () => void told.hidden++,
    quit: () => void told.quits++,
    platform,
  });
  window.onClose((close) => onClose(close, window));
  return { end, window, told, onClose };
}

test('closing hides the window, also out of full screen, and it can be shown again', () => {
  const { window, told } = openWindow();
  window.setFullScreen(true);
  window.raise.close();
  expect(window.state).toMatchObject({ visible: false, fullScreen: false, destroyed: false });
  expect(told).toEqual({ hidden: 1, quits: 0 });
  bringForward(window);
  expect(window.state).toMatchObject({ visible: true, focused: true });
});

test('where the program could not be found again, closing the window quits it', () => {
  const { window, told } = openWindow('win32');
  window.raise.close();
  expect(told).toEqual({ hidden: 0, quits: 1 });
  expect(window.state.destroyed).toBe(false);
});

test('a window that is gone before it could be hidden ends the program, which nobody would see any more', () => {
  const { window, told, onClose } = openWindow();
  window.destroy();
  onClose({ prevent() {} }, window);
  expect(told).toEqual({ hidden: 0, quits: 1 });
});

test('once the program quits, the window closes', () => {
  const { end, window } = openWindow();
  end.isQuitting = true;
  window.raise.close();
  expect(window.state.destroyed).toBe(true);
});
