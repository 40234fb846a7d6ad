import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import type { Tray, TrayIcon } from '../../platform/services/tray.ts';
import { createLogger } from '../log/create-logger.ts';
import { createSettingsStore } from '../settings/settings-store.ts';
import { createAppTray } from './app-tray.ts';
import { createBackgroundHint } from './background-hint.ts';

function openTray(platform: NodeJS.Platform = 'win32') {
  const icons: TrayIcon[] = [];
  const told: string[] = [];
  const system: Tray = {
    available: true,
    show: (icon) => icons.push(icon) > 0,
    notify: (_, body) => told.push(body) > 0,
    remove: () => void icons.pop(),
  };
  const tray = createAppTray({
    logger: createLogger('test', () => {}),
    tray: system,
    icon: 'icon.png',
    platform,
    revealWindow: () => told.push('reveal'),
    quit: () => told.push('quit'),
  });
  return { tray, icons, told };
}

test('one icon stands in the tray until the program ends, and leads to the window and to the end', () => {
  const { tray, icons, told } = openTray();
  tray.start();
  tray.start();
  expect(icons).toHaveLength(1);
  icons[0]?.onClick();
  for (const { onClick } of icons[0]?.items ?? []) onClick();
  expect(told).toEqual(['reveal', 'reveal', 'quit']);
  tray.stop();
  tray.start();
  expect(icons).toEqual([]);
  expect(tray.isShown).toBe(false);
});

test('the hint comes once in the program’s life, and waits for a tray that can show it', () => {
  const logger = createLogger('main', () => {});
  const settings = createSettingsStore({ file: join(mkdtempSync(join(tmpdir(), 'hint-')), 'settings.json'), logger });
  const hideTwice = (platform: NodeJS.Platform) => {
    const { tray, told } = openTray(platform);
    tray.start();
    const hint = createBackgroundHint({ settings, tray, logger });
    hint.onWindowHidden();
    hint.onWindowHidden();
    return told.length;
  };
  expect(['linux', 'win32', 'win32'].map((platform) => hideTwice(platform as NodeJS.Platform))).toEqual([0, 1, 0]);
});
