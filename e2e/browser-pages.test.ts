import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { Site } from '../stand-ins/site/site.ts';
import { startSite } from '../stand-ins/site/start-site.ts';
import { browserPanel } from './browser-panel.ts';
import { launchApp, type RunningApp } from './launch-app.ts';
import { dialogShown, isDialogOpen } from './program-dialogs.ts';

let site: Site;
let app: RunningApp;
let browser: ReturnType<typeof browserPanel>;

beforeAll(async () => {
  site = await startSite();
  const names = ['intranet', 'yandex.ru', 'a.b'].map((name) => `${name}=${site.host}`).join(' ');
  app = await launchApp({ env: { ORVANTA_WEB_HOSTS: names } });
  await app.signIn();
  browser = browserPanel(app, site);
  await browser.open();
});
afterAll(async () => {
  await app.quit();
  await site.close();
});

/** What is pressed before somebody can have read the question doesn't answer it. */
const agree = async () => {
  await dialogShown(app.page);
  await app.page.waitForTimeout(600);
  await app.page.keyboard.press('Enter');
};
const filledIn = (path: string, selector: string) =>
  site.ask(path, (sought) => (document.querySelector(sought) as HTMLInputElement).value, selector);

test('what is typed into the address bar is an address, a name of the own network or a search; what is refused stays', async () => {
  const { panel, address, type } = browser;
  for (const [typed, opened] of [
    ['погода на завтра', /^https:\/\/yandex\.ru\/search\/\?text=/],
    ['intranet', /^http:\/\/intranet\//],
    ['a.b', /^https:\/\/a\.b\//],
  ] as const) {
    await type(typed);
    await expect.poll(() => address.inputValue()).toMatch(opened);
  }
  await type('file:///etc/passwd');
  await panel.getByText('Такой адрес не открыть').waitFor();
  expect(await address.inputValue()).toBe('file:///etc/passwd');
});

test('fields are filled by mouse and keyboard, letters of any kind', async () => {
  const { page } = app;
  const { visit, press } = browser;
  await visit('/fields');
  await press('/fields', '[name=Имя]');
  await page.keyboard.type('Анна Ёлкина');
  await page.keyboard.insertText(' 👋');
  await page.keyboard.press('Tab');
  await page.keyboard.type('anna@example.org');
  await expect.poll(() => filledIn('/fields', '[name=Почта]')).toBe('anna@example.org');
  expect(await filledIn('/fields', '[name=Имя]')).toBe('Анна Ёлкина 👋');
  await page.keyboard.press('Enter');
  await site.ask('/received', () => document.title);
});

test('a site learns that the system wants little to move', async () => {
  await browser.visit('/fields');
  const isCalm = () => site.ask('/fields', () => matchMedia('(prefers-reduced-motion: reduce)').matches);
  expect(await isCalm()).toBe(false);
  await app.page.emulateMedia({ reducedMotion: 'reduce' });
  await expect.poll(isCalm).toBe(true);
  await app.page.emulateMedia({ reducedMotion: null });
});

test('a list, a date and suggestions are used in a frame of another site, by mouse and by keys', async () => {
  const { keyboard } = app.page;
  const office = `${site.other}/ticket-office`;
  const pressed = (selector: string) => browser.press(office, selector, '/frames');
  const field = (selector: string) => () => filledIn(office, selector);
  await browser.visit('/frames');
  await pressed('#shore');
  await app.page.getByRole('combobox', { name: 'Поле страницы' }).waitFor();
  for (const key of ['ArrowDown', 'Enter']) await keyboard.press(key);
  await expect.poll(field('#shore')).toBe('Сосновка');
  await pressed('#date');
  for (const key of ['ArrowLeft', 'ArrowLeft']) await keyboard.press(key);
  await keyboard.type('03032026');
  await expect.poll(field('#date')).toBe('2026-03-03');
  await pressed('#pier');
  await keyboard.type('Гр');
  await app.page.getByRole('option', { name: 'Грузовой' }).click();
  await expect.poll(field('#pier')).toBe('Грузовой');
});

test('what is copied in a page is pasted into the chat, with its formats into a page, and back', async () => {
  const { keyboard } = app.page;
  const { field: message } = app;
  await browser.visit('/copy');
  await browser.press('/copy', '#old');
  await expect.poll(() => browser.said('/copy')).toContain('Заголовок скопирован');
  // It reaches this machine's clipboard a moment later, sooner than a person could paste it.
  const pastedIntoChat = async () => {
    await message.fill('');
    await message.press('Control+V');
    return message.inputValue();
  };
  await expect.poll(pastedIntoChat).toBe('Рейсы на сегодня');

  await site.ask('/copy', () => getSelection()?.selectAllChildren(document.querySelector('#timetable')!));
  await browser.area.locator('[data-page-keyboard]').focus();
  await keyboard.press('Control+C');
  await browser.press('/copy', '#paste');
  await keyboard.press('Control+V');
  const pasted = (selector: string) => () =>
    site.ask('/copy', (sought) => document.querySelectorAll(`#paste ${sought}`).length, selector);
  await expect.poll(pasted('td')).toBe(12);

  await message.fill('Из чата');
  for (const key of ['Control+A', 'Control+C']) await keyboard.press(key);
  await browser.press('/copy', '#paste');
  for (const key of ['Control+A', 'Control+V']) await keyboard.press(key);
  await expect.poll(() => site.ask('/copy', () => document.querySelector('#paste')?.textContent)).toBe('Из чата');
  await message.fill('');
});

test('a sign-in by a window of another site works, and the window closes into its opener', async () => {
  const { visit, press } = browser;
  await visit('/windows');
  await press('/windows', '#enter');
  await press('/passport', 'button');
  const greeting = () => site.ask('/windows', () => document.querySelector('#who')?.textContent);
  await expect.poll(greeting).toBe('Здравствуйте, Анна Ветрова!');
  await expect.poll(browser.tabs).toHaveLength(1);
});

test('a site is silenced with its second question; a question goes with the page that asked', async () => {
  const { visit, press, said } = browser;
  await visit('/dialogs');
  await press('/dialogs', '#confirm');
  await agree();
  await expect.poll(() => said('/dialogs')).toContain('Ответ: true');
  await press('/dialogs', '#leave');
  await dialogShown(app.page);
  await site.ask('/journal', () => document.title);
  await expect.poll(() => isDialogOpen(app.page)).toBe(false);
});

test('a download whose answer takes long arrives', async () => {
  await browser.visit('/papers');
  // Longer than a press is good for anything else.
  await site.ask('/papers', () => {
    const link = document.querySelector<HTMLAnchorElement>('[href*="seconds=20"]')!;
    link.href = link.href.replace('seconds=20', 'seconds=7');
  });
  await browser.press('/papers', '[href*="seconds=7"]');
  await agree();
  const saved = () => readFileSync(join(app.home, 'Downloads', 'Отчёт.txt'), 'utf8');
  await expect.poll(saved).toContain('Паром');
});
