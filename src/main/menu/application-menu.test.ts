/*
 * Checks the application menu on a fake desktop, from the choice of an item to what the window,
 * the settings and the page get from it. install joins the menu to a settings store in a temporary
 * folder and to the theme setting, much as they depend on each other in the program. Tests act
 * through choose and read the outcome from told, which gathers log messages, theme changes and
 * commands in one order, or from opened, which lists where the menu was opened.
 */
import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { createFakeDesktop } from '../../platform/fake/fake-desktop.ts';
import { readAccelerator } from '../../platform/menus/accelerator.ts';
import type { MenuItem } from '../../platform/menus/menus.ts';
import { macos } from '../../platform/system/macos.ts';
import { createLogger } from '../log/create-logger.ts';
import { createSettingsStore } from '../settings/settings-store.ts';
import { type ApplicationMenu, installApplicationMenu } from './application-menu.ts';
import { menuItems } from './menu-items.ts';
import { createThemeSetting } from './theme-setting.ts';

function install() {
  const desktop = createFakeDesktop();
  const told: string[] = [];
  const logger = createLogger('main', (line) => told.push(JSON.parse(line).message));
  const settings = createSettingsStore({ file: join(mkdtempSync(join(tmpdir(), 'menu-')), 'settings.json'), logger });
  // The theme setting and the menu need each other, so the variable is filled after both closures
  // exist. The optional call covers a change that would come before that.
  let menu: ApplicationMenu | null = null;
  const theme = createThemeSetting({
    store: settings,
    target: desktop.theme,
    onChanged(choice) {
      told.push(`theme ${choice}`);
      menu?.rebuild(choice);
    },
  });
  menu = installApplicationMenu({
    desktop,
    settings,
    logger,
    theme: theme.apply(),
    platform: 'linux',
    // Looked up at each call, because the window is opened only after the menu is installed.
    mainWindow: () => desktop.windows[0] ?? null,
    setTheme: theme.set,
    deliver: (command) => told.push(command),
  });
  const guard = { allowsNavigation: () => false, permissions: [] };
  const page = { folder: '.', origin: 'https://page.test', contentSecurityPolicy: '', bridge: '', guard };
  // Opened after the installation, so that the menu's onPage listener is already there to hear of
  // this page.
  desktop.openWindow({ title: '', width: 800, height: 600, background: '#ffffff', page });
  const window = desktop.windows[0]!;
  const choose = (id: string) => desktop.chooseMenuItem({ id, window, byAccelerator: false });
  // Of each recorded call to the menus, the first entry is its name and the second is the point.
  const opened = () => desktop.asked.filter(([what]) => what.startsWith('menus.')).map(([, point]) => point);
  return { desktop, window, menu, settings, told, choose, opened };
}

/**
 * Lists a submenu before the items inside it, to any depth.
 */
const allItems = (items: readonly MenuItem[]): MenuItem[] =>
  items.flatMap((item) => [item, ...allItems(item.items ?? [])]);

test('a theme is shown, stored and marked; the one that is chosen already changes nothing', () => {
  const { desktop, settings, told, choose } = install();
  const marked = () => allItems(desktop.menu).find(({ checked }) => checked)?.label;
  expect(marked()).toBe('Системная');
  choose('theme-dark');
  // The second choice equals the stored one, so told below holds a single entry.
  choose('theme-dark');
  expect(desktop.theme.dark).toBe(true);
  expect(settings.read().theme).toBe('dark');
  expect(marked()).toBe('Тёмная');
  expect(told).toEqual(['theme dark']);
});

test('the zoom goes in half steps between its ends and is stored', () => {
  const { window, settings, choose } = install();
  choose('zoom-out');
  expect(window.page.zoomLevel).toBe(-0.5);
  // Nine half steps up from -0.5 would reach 4; the 3 shows that the upper end holds.
  for (let step = 0; step < 9; step++) choose('zoom-in');
  expect(window.page.zoomLevel).toBe(3);
  expect(settings.read().zoomLevel).toBe(3);
  choose('reset-zoom');
  expect(window.page.zoomLevel).toBe(0);
});

test('commands reach the page, and closing the window can be prevented', () => {
  const { window, told, choose } = install();
  window.onClose((request) => request.prevent());
  // The unknown id leaves neither a command nor a logged failure in told, and the close request is
  // stopped by the handler above.
  for (const id of ['new-chat', 'close-window', 'unknown']) choose(id);
  expect(told).toEqual(['new-chat']);
  expect(window.state.destroyed).toBe(false);
});

// The rows cover rounding, both limits and replacement. One bad side replaces the whole anchor:
// with left as the string '10', the valid bottom of 40 is dropped too.
test.each([
  [
    { left: 10.4, bottom: 40 },
    { x: 10, y: 40 },
  ],
  [
    { left: 50_000, bottom: -3 },
    { x: 20_000, y: 0 },
  ],
  [
    { left: '10', bottom: 40 },
    { x: 8, y: 48 },
  ],
  [null, { x: 8, y: 48 }],
])('asked to open at %o, the menu opens at %o', (anchor, point) => {
  const { menu, opened } = install();
  menu.popUp(anchor);
  expect(opened()).toEqual([point]);
});

test('a tap of Alt opens the menu at the page’s button, or where it usually is', async () => {
  const { window, opened } = install();
  const asking = vi.spyOn(window.page, 'evaluate').mockResolvedValueOnce({ left: 20, bottom: 60 });
  window.page.raise.altTap();
  // The page answers through a promise, so the menu opens some time after altTap has returned.
  await vi.waitFor(() => expect(opened()).toEqual([{ x: 20, y: 60 }]));
  // A rejected question must still open the menu, at the usual place.
  asking.mockRejectedValueOnce(new Error('The page is gone'));
  window.page.raise.altTap();
  await vi.waitFor(() => expect(opened()).toHaveLength(2));
  expect(opened()[1]).toEqual({ x: 8, y: 48 });
});

test('macOS can read every key of its menu', () => {
  // Unpackaged, so the keys of the development menu are read as well.
  const items = allItems(menuItems({ packaged: false, platform: 'darwin', theme: 'system' }));
  // Items without a key give an empty list and drop out.
  const keys = items.flatMap(({ accelerator }) => accelerator ?? []);
  expect(keys.map((key) => readAccelerator(key, macos.keyNames).written)).toContain('⌘Q');
});
