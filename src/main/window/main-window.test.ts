import { expect, test } from 'vitest';
import { createFakeDesktop } from '../../platform/fake/fake-desktop.ts';
import type { KeyPress, NavigationKind } from '../../platform/page.ts';
import { createLogger } from '../log/create-logger.ts';
import { createOpenOutside } from './external-link.ts';
import { createMainWindow, type MainWindowDeps } from './main-window.ts';
import { rendererLocation } from './renderer-location.ts';

function open(changes: Partial<MainWindowDeps> = {}) {
  const desktop = createFakeDesktop();
  const told: string[] = [];
  const warnings: string[] = [];
  const logger = createLogger('main', (line) => {
    const { level, message } = JSON.parse(line);
    if (level === 'warn') warnings.push(message);
  });
  const tell = (what: string) => () => void told.push(what);
  createMainWindow({
    desktop,
    logger,
    location: rendererLocation(),
    interfaceFolder: '.',
    workArea: { width: 2000, height: 900 },
    openOutside: createOpenOutside({ opener: desktop.opener, logger }),
    onClose: (request) => request.prevent(),
    onClosed: tell('closed'),
    checkForUpdates: tell('check for updates'),
    closeBrowserTab: tell('close tab'),
    discardTemporaryChats: async () => tell('discard chats')(),
    hideBrowserTabs: tell('hide tabs'),
    painted: async () => null,
    ...changes,
  });
  return { desktop, window: desktop.windows[0]!, told, warnings };
}

test.each([
  [
    { width: 2000, height: 900 },
    { width: 1600, height: 800 },
  ],
  [
    { width: 1366, height: 728 },
    { width: 1280, height: 728 },
  ],
])('on a work area of %o the window takes %o', (workArea, size) => {
  expect(open({ workArea }).window.options).toMatchObject(size);
});

test.each<[NavigationKind, string, opened: boolean, warning: string | undefined]>([
  ['navigation', 'https://example.com/', true, undefined],
  ['new-window', 'mailto:anna@example.com', true, undefined],
  ['navigation', 'http://127.0.0.2:80/', false, 'Blocked renderer navigation'],
  ['new-window', 'https://a:b@example.com/', false, 'Blocked a new window'],
  ['frame', 'https://example.com/', false, 'Blocked frame navigation'],
  ['redirect', 'https://example.com/', false, 'Blocked renderer redirect'],
])('%s to %s: opened outside %s, never inside', (kind, address, opened, warning) => {
  const { desktop, window, warnings } = open();
  const { guard } = window.options.page;
  expect(guard.allowsNavigation({ kind, address, mainFrame: kind !== 'frame' })).toBe(false);
  expect(desktop.asked.filter(([what]) => what === 'opener.openAddress')).toHaveLength(opened ? 1 : 0);
  expect(warnings).toEqual(warning ? [warning] : []);
});

test('the keys that close a window close one tab, however long they are held', () => {
  const { window, told } = open();
  const press: KeyPress = {
    ...{ type: 'down', key: 'ц', code: 'KeyW', repeat: false },
    ...{ control: true, alt: false, meta: false, shift: false },
  };
  for (const change of [{}, { repeat: true }, { shift: true }, { type: 'up' as const }]) {
    window.page.raise.key({ ...press, ...change });
  }
  expect(told).toEqual(['close tab']);
});

test('temporary chats end with the page that showed them, and the browser’s tabs are hidden with the window', () => {
  const { desktop, window, told } = open();
  window.page.raise.loaded();
  expect(told.splice(0)).toEqual(['discard chats']);
  desktop.application.raise.pageGone({ page: window.page, reason: 'crashed', exitCode: 5 });
  expect(told).toEqual(['hide tabs', 'closed', 'discard chats']);
  expect(window.state.destroyed).toBe(true);

  desktop.setSystemDark(true);
  expect(desktop.asked.filter(([what]) => what === 'window.setBackground')).toEqual([]);
});

test('the window and its strip follow the theme and the zoom', () => {
  const { desktop, window } = open({ zoomLevel: 9 });
  expect(window.page.zoomLevel).toBe(3);
  window.page.setZoomLevel(1);
  desktop.setSystemDark(true);
  expect(desktop.asked).toContainEqual(['window.setBackground', '#141210']);
  expect(desktop.asked).toContainEqual([
    'window.setTitleStrip',
    { background: '#141210', symbols: '#f6f3ee', height: 58 },
  ]);
});
