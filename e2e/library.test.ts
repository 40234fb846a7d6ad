import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { Bridge } from '../src/bridge/bridge.ts';
import type { RunningApp } from './launch-app.ts';
import { type OwnServer, startOwnServer } from './own-server.ts';
import { dialogShown } from './program-dialogs.ts';

declare const orvanta: Bridge;

const dataFolder = mkdtempSync(join(tmpdir(), 'orvanta-data-'));
let server: OwnServer;
let app: RunningApp;

const start = async () => {
  app = await server.launch({ dataFolder });
  await app.page.evaluate((credentials) => orvanta.auth.login(credentials), server.accounts[0]!);
  await app.page.locator('[data-composer-input]').waitFor();
};

beforeAll(async () => {
  server = await startOwnServer({ examples: true });
  await start();
});

afterAll(async () => {
  await app.quit();
  await server.dispose();
  rmSync(dataFolder, { recursive: true, force: true });
});

const button = (name: string | RegExp) => app.page.getByRole('button', { name });
const row = (name: string) => app.page.locator('[data-overlay]').getByRole('listitem').filter({ hasText: name });

test('a file is replaced, deleted with what uses it named, and taken out of the trash', async () => {
  const { page } = app;
  await button(/^Файлы/).click();
  const sales = row('Продажи 2025.csv');
  writeFileSync(join(app.home, 'А это новые.csv'), 'месяц;сумма\nмай;7\n');
  await sales.getByRole('button', { name: 'Заменить новой версией' }).click();
  await expect.poll(() => sales.textContent()).toContain('Загружаю новую версию…');
  // In the system's dialog, after the folder of downloads.
  await dialogShown(page);
  for (const key of ['ArrowDown', 'ArrowDown', 'Enter']) await page.keyboard.press(key);
  await expect.poll(() => sales.textContent()).toContain('Новая версия загружена');

  await sales.getByRole('button', { name: 'Удалить' }).click();
  await expect.poll(() => page.getByRole('dialog').textContent()).toContain('Дашборд «Продажи 2025 года»');
  await button('Только файл').click();
  await expect.poll(() => sales.count()).toBe(0);
  await page.getByRole('radio', { name: 'Корзина' }).check();
  await sales.getByRole('button', { name: 'Восстановить' }).click();
  await expect.poll(() => sales.count()).toBe(0);
  await page.getByRole('radio', { name: 'Файлы' }).check();
  await sales.waitFor();
  await page.keyboard.press('Escape');
  await expect.poll(() => page.getByRole('radio').count()).toBe(0);
});

test('a task that the agent was asked for is stopped, extended after it expired, and removed on its screen', async () => {
  await app.page
    .locator('[data-composer-input]')
    .fill(
      ['Сводка', 'Почта']
        .map((title) => `вызови deferred_task_create {"title": "${title}", "prompt": "сделай", "cron": "0 9 * * *"}`)
        .join('\n'),
    );
  await app.page.keyboard.press('Enter');
  await button('Задачи 2').click();
  await row('Почта').getByRole('button', { name: 'Остановить' }).click();
  await expect.poll(() => row('Почта').count()).toBe(0);

  // A week later.
  await app.quit();
  const file = readdirSync(dataFolder, { recursive: true, encoding: 'utf8' })
    .filter((path) => path.endsWith('scheduled-tasks.json'))
    .map((path) => join(dataFolder, path))
    .find((path) => readFileSync(path, 'utf8').includes('Сводка'))!;
  writeFileSync(file, readFileSync(file, 'utf8').replace(/"expiresAt": \d+/, '"expiresAt": 1'));
  await start();
  await button('Задачи 1 ждут · 1').click();
  await row('Сводка').getByRole('button', { name: 'Продлить' }).click();
  await expect.poll(() => row('Сводка').textContent()).toContain('активна');
  await row('Сводка').getByRole('button', { name: 'Остановить' }).click();
  await expect.poll(() => app.page.getByText('Задач по расписанию нет.').count()).toBe(1);
});
