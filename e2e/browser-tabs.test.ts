import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { Site } from '../stand-ins/site/site.ts';
import { startSite } from '../stand-ins/site/start-site.ts';
import { browserPanel } from './browser-panel.ts';
import type { RunningApp } from './launch-app.ts';
import { type OwnServer, startOwnServer } from './own-server.ts';

const dataFolder = mkdtempSync(join(tmpdir(), 'orvanta-tabs-'));
const SECRETS = ['0123456789abcdef0123', 'token=x'];
let site: Site;
let server: OwnServer;
let app: RunningApp;
let browser: ReturnType<typeof browserPanel>;

const start = async () => {
  app = await server.launch({ dataFolder });
  browser = browserPanel(app, site);
};
const signIn = async () => {
  await app.signIn(server.accounts[0]);
  await app.field.waitFor();
};

beforeAll(async () => {
  [site, server] = await Promise.all([startSite(), startOwnServer()]);
  await start();
  await signIn();
  await browser.open();
});
afterAll(async () => {
  await app.quit();
  await Promise.all([server.dispose(), site.close()]);
  rmSync(dataFolder, { recursive: true, force: true });
});

const asked = (page: string) => site.asked.filter((one) => one === `GET ${page}`).length;
const nameField = () =>
  site.ask('/fields', () => document.querySelector<HTMLInputElement>('[name=Имя]')?.value ?? 'no field');

/** Every file of the program that isn't Chromium's. */
function writtenTexts(folder = dataFolder): string[] {
  return readdirSync(folder, { withFileTypes: true }).flatMap((entry) => {
    const path = join(folder, entry.name);
    if (entry.isDirectory()) return ['browser', 'window'].includes(entry.name) ? [] : writtenTexts(path);
    return entry.isFile() ? [readFileSync(path, 'latin1')] : [];
  });
}

test('a form that is half filled outlives thirteen more tabs and the death of the interface', async () => {
  await browser.visit('/fields');
  await browser.press('/fields', '[name=Имя]');
  await app.page.keyboard.type('Анна');
  for (let opened = 0; opened < 13; opened += 1) {
    await browser.newTab();
    await browser.visit(`/journal/${opened}`);
  }
  expect(await nameField()).toBe('Анна');
  await app.page.reload();
  await browser.open();
  await browser.area.waitFor();
  expect(await nameField()).toBe('Анна');
  expect(asked('/fields')).toBe(1);
});

test('tabs are back in their order after kill -9, and only the shown one loads; no secret is on the disk', async () => {
  await browser.newTab();
  await browser.visit(`/reset/${SECRETS[0]}?${SECRETS[1]}`);
  await expect.poll(browser.tabs).toHaveLength(15);
  const before = await browser.tabs();
  // The last one is written as the first page of its site.
  await expect.poll(() => writtenTexts().some((text) => text.includes(`"${site.origin}/"`))).toBe(true);
  app.kill('main');
  await app.ended();
  const askedBefore = site.asked.length;
  await start();
  await signIn();
  await browser.open();
  await site.ask('/', () => document.title);
  expect((await browser.tabs()).slice(0, -1)).toEqual(before.slice(0, -1));
  expect(site.asked.slice(askedBefore).filter((one) => /journal|fields/.test(one))).toEqual([]);
  for (const secret of SECRETS) expect(writtenTexts().filter((text) => text.includes(secret))).toEqual([]);
});

/** As a site does that greets people by their cookies. */
async function greeting(): Promise<string> {
  await browser.visit('/login');
  await expect.poll(() => browser.said('/login')).not.toBe('');
  return browser.said('/login');
}

test('who signs out of all sites is unknown to them, by cookies and by password, and the tabs are back', async () => {
  const { page } = app;
  await browser.visit('/login');
  await browser.press('/login', '[name=name]');
  await page.keyboard.type('Иван');
  await page.keyboard.press('Enter');
  await expect.poll(() => browser.said('/login')).toContain('С возвращением, Иван!');
  await browser.press('/login', '#staff');
  await site.ask('/office', () => document.title);
  expect(await greeting()).toContain('Иван');
  await browser.visit('/office');
  expect(await site.ask('/office', () => document.querySelector('h1')?.textContent)).toBe('Контора порта');

  const before = await browser.tabs();
  // A page has nearly all keys while it has the keyboard.
  await app.field.click();
  await page.keyboard.press('Control+,');
  const settings = page.getByRole('dialog', { name: 'Настройки' });
  await settings.getByRole('navigation').getByText('Браузер', { exact: true }).click();
  await settings.getByRole('button', { name: 'Выйти из всех сайтов' }).click();
  await page.getByRole('button', { name: 'Выйти', exact: true }).last().click();
  await settings.getByText('Вы вышли из всех сайтов.').waitFor();
  await page.keyboard.press('Escape');
  await browser.area.waitFor();
  expect(await browser.tabs()).toHaveLength(before.length);
  expect(await greeting()).toContain('не знакомы');
  await browser.type(`${site.origin}/office`);
  await browser.panel.getByRole('heading', { name: 'Нужны имя и пароль' }).waitFor();
});

test('when the process of the pages dies, the tab says so and comes back', async () => {
  await browser.visit('/login');
  const sites = app.processes().find(({ command }) => /--proxy-server=/.test(command) && !/--type=/.test(command));
  process.kill(sites!.pid, 'SIGKILL');
  await browser.panel.getByRole('heading', { name: 'Страница перестала работать' }).waitFor();
  const arrived = site.arrival('/login');
  await browser.panel.getByRole('button', { name: 'Обновить' }).click();
  await arrived;
  await browser.area.waitFor();
});
