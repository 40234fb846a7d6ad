/*
 * Runs two apps against one server, one signed in as a member and one as an administrator, and
 * checks what the settings do in the window, in the chat, on the disk and on the server. Some
 * tests act in one window and watch the other. The windows, the accounts and the server's state
 * carry over from test to test, so the order matters; the last test blocks the member.
 */
import { readdirSync, readFileSync, statSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { PresetDocument } from '../src/contract/presets.ts';
import type { RunningApp } from './launch-app.ts';
import { type OwnServer, startOwnServer } from './own-server.ts';
import { dialogShown } from './program-dialogs.ts';

let server: OwnServer;
let member: RunningApp;
let administrator: RunningApp;

beforeAll(async () => {
  server = await startOwnServer({ examples: true });
  [member, administrator] = await Promise.all([server.launch(), server.launch()]);
  await Promise.all([signIn(member, 'member'), signIn(administrator, 'admin')]);
});

afterAll(async () => {
  await Promise.all([member.quit(), administrator.quit()]);
  await server.dispose();
});

async function signIn(app: RunningApp, role: string): Promise<void> {
  await app.signIn(server.accounts.find((account) => account.role === role));
  await app.field.waitFor();
}

const settingsOf = (page: Page) => page.getByRole('dialog', { name: 'Настройки' });
/**
 * Finds the list item by the button of exactly this name inside it, and looks in the member's
 * window only.
 */
const connector = (name: string) =>
  settingsOf(member.page)
    .getByRole('listitem')
    .filter({ has: member.page.getByRole('button', { name, exact: true }) });

/** A second look at a tab comes by way of another: a tab reads when it opens. */
async function openSettings({ page }: RunningApp, ...tabs: string[]) {
  const settings = settingsOf(page);
  // The shortcut is pressed only when the dialog is closed, so the same call can also change tabs
  // in an open one.
  if (!(await settings.isVisible())) await page.keyboard.press('Control+,');
  for (const tab of tabs) {
    await settings.getByRole('navigation').getByText(tab, { exact: true }).click();
    // The heading shows that the tab has really changed; callers go on to look for things inside
    // it.
    await settings.getByRole('heading', { name: tab, level: 2 }).waitFor();
  }
  return settings;
}

async function closeSettings({ page }: RunningApp): Promise<void> {
  await page.keyboard.press('Escape');
  // Without this wait a following opening could take the closing dialog for an open one and skip
  // the shortcut.
  await settingsOf(page).waitFor({ state: 'detached' });
}

/** Once the answer before has ended. */
async function ask({ stop, say }: RunningApp, text: string): Promise<void> {
  await stop.waitFor({ state: 'detached' });
  await say(text);
}

test('a service is connected by its own page, although the settings were closed meanwhile', async () => {
  await openSettings(member, 'Коннекторы');
  await connector('Календарь').getByRole('button', { name: 'Подключить' }).click();
  // Counts on nothing having been opened by this app before. A test placed earlier that opens an
  // address would break both this and the index below.
  await expect.poll(member.opened).toHaveLength(1);
  await closeSettings(member);
  const answer = new URLSearchParams({ answer: 'allow' });
  // Plays the part of the person on the service's page: the form's answer is posted directly, with
  // the settings already closed.
  expect((await fetch(member.opened()[0]!, { method: 'POST', body: answer })).status).toBe(200);
  await openSettings(member, 'Коннекторы');
  await connector('Календарь').getByText('Подключён', { exact: true }).waitFor();
});

/** By path; without those that Chromium has removed meanwhile. */
function contentsOf(folder: string): ReadonlyMap<string, Buffer> {
  const contents = new Map<string, Buffer>();
  for (const path of readdirSync(folder, { recursive: true, encoding: 'utf8' })) {
    const file = join(folder, path);
    // Skips folders, and files that were listed but are gone by now, for which the call gives
    // undefined.
    if (!statSync(file, { throwIfNoEntry: false })?.isFile()) continue;
    try {
      contents.set(path, readFileSync(file));
    } catch (error) {
      // A file can also vanish between the check and the reading. Other errors are passed on,
      // since a file silently left unread might hold a key.
      if ((error as NodeJS.ErrnoException).code !== 'ENOENT') throw error;
    }
  }
  return contents;
}

test('neither a refused nor an accepted key stays on the computer', async () => {
  const { page, dataFolder } = member;
  // The service refuses the first and accepts the second; the search below looks for both.
  const keys = ['refused-key-4711', 'demo-key-4711'];
  await openSettings(member, 'Коннекторы');
  await connector('Проекты партнёра').getByRole('button', { name: 'Подключить' }).click();
  await page.getByLabel('API-токен').fill(keys[0]!);
  await page.keyboard.press('Enter');
  await page.getByText('Не принято.').waitFor();
  await page.getByLabel('API-токен').fill(keys[1]!);
  await page.keyboard.press('Enter');
  await page.getByText('Проекты партнёра подключён').waitFor();

  // Spreading turns both storages into plain objects, so that their names and values can be
  // searched as one text.
  const stored = await page.evaluate(() => JSON.stringify([{ ...localStorage }, { ...sessionStorage }]));
  const contents = contentsOf(dataFolder);
  // Shows that the walk reached the app's real data. With an empty map the searches below would
  // pass without having looked at anything.
  expect([...contents.keys()]).toContain('logs/orvanta.log');
  for (const key of keys) {
    expect(stored).not.toContain(key);
    // Collects the paths of the files that hold the key, so a failure names them.
    expect([...contents].flatMap(([file, content]) => (content.includes(key) ? [file] : []))).toEqual([]);
  }
  await page.getByRole('button', { name: 'Готово' }).click();
  await closeSettings(member);
});

test('what was allowed for good in a chat is forbidden in the settings, from the next call on', async () => {
  const { page } = member;
  const call = 'вызови orvanta_call_tool {"name": "crm-add_note", "arguments": {"deal": "1", "text": "Перезвонить"}}';
  await ask(member, call);
  await page.getByRole('button', { name: 'Всегда' }).click();
  // An error from the tool itself, which shows that the call got through after it was allowed.
  await page.getByText('There is no deal 1').waitFor();
  const settings = await openSettings(member, 'Коннекторы');
  await settings.getByRole('button', { name: 'Сделки', exact: true }).click();
  // The choice made in the chat must already appear here as the pressed one before it is changed.
  await settings.getByRole('button', { name: 'add_note: Разрешать всегда', pressed: true }).waitFor();
  await settings.getByRole('button', { name: 'add_note: Запретить' }).click();
  await closeSettings(member);
  // The very same call as before, so the different outcome comes from the settings alone.
  await ask(member, call);
  await page.getByText('Вы запретили.').waitFor();
});

test('a preset outlives the end of its author’s sign-in, and tells the model where it is', async () => {
  const { page } = administrator;
  // Names two connectors, directory and crm. The last expectation of this test finds the first
  // described to the model and the second listed as not connected.
  const preset: PresetDocument = {
    title: 'Закупки',
    icon: 'shopping-cart',
    hero: { title: 'Что купим?', subtitle: '' },
    sites: ['zakupki.example'],
    skills: [],
    connectors: ['directory', 'crm'],
    groups: [
      { icon: 'folder', title: 'Заявка', jtbd: '', previewAssetId: null, prompts: [{ title: 'а', message: 'б' }] },
    ],
  };
  const settings = await openSettings(administrator, 'Пресеты');
  await settings.getByRole('button', { name: 'Новый пресет' }).click();
  const file = { name: 'preset.json', mimeType: 'application/json', buffer: Buffer.from(JSON.stringify(preset)) };
  await settings.locator('input[type=file]').setInputFiles(file);
  // An edit made after the import and not yet saved: this is what must outlive the sign-in.
  await settings.getByLabel('Подзаголовок').fill('Приложите заявку');
  // Answers one save with 401, which ends the sign-in and brings the password field up. The second
  // save below gets through.
  server.box.fail('POST /v1/admin/presets', { status: 401 }, 1);
  const save = settings.getByRole('button', { name: 'Сохранить' });
  await save.click();
  await page.getByLabel('Пароль').waitFor();

  await signIn(administrator, 'admin');
  await page.getByRole('button', { name: 'Открыть', exact: true }).click();
  await expect.poll(() => settings.getByLabel('Подзаголовок').inputValue()).toBe('Приложите заявку');
  await save.click();
  await settings.getByText('Сохранено').waitFor();
  await settings.getByRole('button', { name: 'Все пресеты' }).click();
  // The preset is switched on before it is looked for outside the settings.
  await settings.getByRole('switch', { name: 'Включён: Закупки' }).click();
  await closeSettings(administrator);
  await page.getByRole('button', { name: 'Закупки', exact: true }).click();
  await page.getByText('Приложите заявку').waitFor();
  await ask(administrator, 'привет');
  // Takes the latest request to the model and is read anew on each poll, as the request goes out
  // some time after the message is sent.
  const told = () => JSON.stringify(server.box.modelRequests().at(-1)?.body.messages);
  await expect.poll(told).toContain('Это чат рабочего места «Закупки»');
  // Wants the site, the connected directory and the missing CRM in this order. JSON writes line
  // breaks as \n, so the dots can match across the lines of the prompt.
  expect(told()).toMatch(/https:\/\/zakupki\.example\b.*Справочник сотрудников.*Не подключены у пользователя: Сделки/);
});

test('records leave a dashboard only while that is allowed, and the journal says with whom', async () => {
  const { page, home } = member;
  const policy = await openSettings(administrator, 'Данные');
  const forbid = policy.getByRole('switch', { name: 'Запретить выгрузку записей' });
  const exportRecords = async () => {
    await page.getByRole('button', { name: 'Скачать XLSX' }).click();
    // Enter must reach the save dialog; pressed too early, it would go to the page.
    await dialogShown(page);
    await page.keyboard.press('Enter');
  };
  // The administrator's window stays on this tab throughout, while the attempts are made in the
  // member's window.
  await forbid.click();
  await policy.getByText('Выгрузка записей запрещена').waitFor();
  await page.getByRole('button', { name: 'Дашборды', exact: true }).click();
  await page.getByRole('main', { name: 'Дашборды' }).getByRole('button', { name: 'Продажи 2025 года' }).click();
  await page.getByRole('button', { name: 'Данные графика: Выручка по месяцам' }).press('Enter');
  await page.getByRole('tab', { name: 'Записи' }).click();
  await exportRecords();
  await page.getByText('Выгрузка записей запрещена администратором.').waitFor();
  // The dialog was confirmed, yet no file may have been written.
  expect(readdirSync(join(home, 'Downloads'))).toEqual([]);

  await forbid.click();
  await policy.getByText('Выгрузка записей разрешена').waitFor();
  // The dashboard is still open from the refused attempt, so the new rule has to work without
  // opening it again.
  await exportRecords();
  await page.getByText('Файл сохранён.').waitFor();
  // The detour through another tab makes the journal load again.
  await openSettings(administrator, 'Модели', 'Данные');
  const journal = policy.getByRole('region', { name: 'Журнал выгрузок' }).getByRole('listitem');
  // Exactly one entry: the successful export of 108 rows is listed, and the refused one isn't.
  await expect
    .poll(() => journal.allTextContents())
    .toEqual([expect.stringMatching(/anna@orvanta\.test.*строк: 108 · 3 КБ/)]);
});

test('a person’s window follows when they are made a manager, removed and blocked', async () => {
  const { page } = member;
  const people = await openSettings(administrator, 'Отделы');
  const press = (name: string) => people.getByRole('button', { name, exact: true }).click();
  await press('Состав: Кадры');
  await people.getByLabel('Кого добавить в отдел').selectOption('Анна Соколова · anna@orvanta.test');
  await press('Сделать управляющим: Анна Соколова');
  await people.getByText('управляющий', { exact: true }).waitFor();
  const settings = await openSettings(member, 'Навыки');
  await settings.getByText('Вас добавили в группу «Кадры»').waitFor();
  // This button is the sign of the manager's role: it appears with the appointment and must be
  // gone after the removal.
  const ownTab = settings.getByRole('button', { name: 'Навыки отдела' });
  await ownTab.waitFor();

  await press('Убрать: Анна Соколова');
  await people.getByText('В отделе пока никого нет.').waitFor();
  // Leaves the tab and returns to it, as it reads its contents on opening.
  await openSettings(member, 'Оформление', 'Навыки');
  await settings.getByText('Вас убрали из группы «Кадры»').waitFor();
  await ownTab.waitFor({ state: 'detached' });

  await openSettings(administrator, 'Сотрудники');
  await press('Заблокировать: Анна Соколова');
  await people.getByRole('button', { name: 'Разблокировать: Анна Соколова' }).waitFor();
  // The member's window learns of the block through its next action, here a change of tab, and
  // falls back to the sign-in form. From now on this account can't serve further tests.
  await settings.getByRole('button', { name: 'Коннекторы' }).click();
  await page.getByLabel('Пароль').waitFor();
});
