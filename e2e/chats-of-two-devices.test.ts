import type { Page } from 'playwright';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { RunningApp } from './launch-app.ts';
import { type OwnServer, startOwnServer } from './own-server.ts';

let server: OwnServer;
let app: RunningApp;

beforeAll(async () => {
  server = await startOwnServer({ examples: true });
  app = await server.launch();
  await app.signIn(server.accounts[0]);
  await column().getByText('Все чаты').waitFor();
});

afterAll(async () => {
  await app.quit();
  await server.dispose();
});

const column = () => app.page.getByRole('navigation', { name: 'Чаты' });
const row = (title: string) => column().getByRole('button', { name: title, exact: true });
const DELETED_ELSEWHERE = 'Чат удалён на другом устройстве';
const notice = () => app.page.getByText(DELETED_ELSEWHERE);

async function choose(title: string, action: string): Promise<void> {
  await row(title).click({ button: 'right' });
  await app.page.getByRole('menuitem', { name: action }).click();
}

async function writeChat(text: string): Promise<void> {
  await app.page.keyboard.press('Control+N');
  await app.say(text);
  await row(text).waitFor();
  await expect.poll(() => chatsAtServer()).toHaveProperty([text]);
}

const lookAgain = () => app.page.evaluate(() => dispatchEvent(new Event('blur')) && dispatchEvent(new Event('focus')));

const ask = (route: string, body?: object) => server.askAs(server.accounts[0], route, body);

/** The id of each chat by its title. */
async function chatsAtServer(): Promise<Record<string, string>> {
  const page = (await ask('GET /v1/threads?archived=all&limit=200')) as {
    readonly items: readonly { readonly id: string; readonly info: { readonly title: string } }[];
  };
  return Object.fromEntries(page.items.map(({ id, info }) => [info.title, id]));
}

async function deleteElsewhere(title: string): Promise<void> {
  const id = (await chatsAtServer())[title];
  const thread = { raw: { id }, origin_device_id: 'other', execution_target: 'local', removed: true };
  const device = { id: 'other', platform: 'linux' };
  await ask('POST /v1/ingest/checkpoint', { device, thread, files: [], messages: [], parts: [] });
}

/** Notes every order in which the column has shown these chats since. */
async function followColumn(page: Page, titles: readonly string[]): Promise<() => Promise<readonly string[]>> {
  await page.evaluate((followed) => {
    const list = document.querySelector('nav[aria-label="Чаты"]')!;
    const seen: string[] = [];
    const note = () => {
      const lines = [...list.querySelectorAll('section')].map((section) => {
        const shown = [...section.querySelectorAll('[data-session-id]')].map(({ textContent }) => textContent ?? '');
        return `${section.ariaLabel}: ${shown.filter((title) => followed.includes(title)).join(', ')}`;
      });
      const now = lines.filter((line) => !line.endsWith(': ')).join('; ');
      if (seen.at(-1) !== now) seen.push(now);
    };
    note();
    new MutationObserver(note).observe(list, { subtree: true, childList: true, characterData: true });
    Object.assign(globalThis, { seen });
  }, titles);
  return () => page.evaluate(() => (globalThis as unknown as { readonly seen: readonly string[] }).seen);
}

test('an open chat that another device deletes closes with a notice, whoever began it and wherever it stands', async () => {
  const [remote = ''] = Object.keys(await chatsAtServer());
  await writeChat('Смета');
  await writeChat('Договор');
  await choose('Договор', 'Архивировать');
  for (const title of ['Договор', 'Смета', remote]) {
    if (title !== 'Договор') await row(title).click();
    await app.page.locator('[data-user-message]').first().waitFor();
    await deleteElsewhere(title);
    await lookAgain();
    await notice().waitFor();
    await app.page.getByText('Чем помочь?').waitFor();
    await expect.poll(() => row(title).count()).toBe(0);
    await app.page.getByRole('button', { name: 'Закрыть' }).first().click();
    await notice().waitFor({ state: 'detached' });
  }
});

test('who deletes the open chat here isn’t told that another device did', async () => {
  await writeChat('Письмо');
  await app.page.evaluate((text) => {
    const note = () => document.body.textContent?.includes(text) && Object.assign(globalThis, { wasTold: true });
    new MutationObserver(note).observe(document.body, { subtree: true, childList: true, characterData: true });
  }, DELETED_ELSEWHERE);
  await choose('Письмо', 'Удалить…');
  await app.page.getByRole('button', { name: 'Удалить', exact: true }).click();
  await expect.poll(chatsAtServer).not.toHaveProperty(['Письмо']);
  const asked = server.box.requests().length;
  await lookAgain();
  await expect.poll(() => server.box.requests().length).toBeGreaterThan(asked);
  await row('Письмо').waitFor({ state: 'detached' });
  expect(await app.page.evaluate(() => 'wasTold' in globalThis)).toBe(false);
});

test('what is changed while the server is away moves at once, and stays there when it is back', async () => {
  for (const title of ['Один', 'Два', 'Три']) await writeChat(title);
  const seen = await followColumn(app.page, ['Один', 'Два', 'Три']);
  await server.stop();
  await choose('Один', 'Закрепить');
  await choose('Два', 'Архивировать');
  await lookAgain();
  await column().getByText('Нет связи с сервером').waitFor();
  await server.start();
  const states = async () => {
    await lookAgain();
    const { items } = (await ask('GET /v1/threads?archived=all&limit=200')) as {
      readonly items: readonly { info: { title: string }; pinned_at: number | null; archived_at: number | null }[];
    };
    const stateOf = (title: string) => items.find(({ info }) => info.title === title);
    return [stateOf('Один')?.pinned_at, stateOf('Два')?.archived_at];
  };
  await expect.poll(states).toEqual([expect.any(Number), expect.any(Number)]);
  // Once this is seen, so is what the server says of the others.
  await deleteElsewhere('Три');
  await lookAgain();
  await row('Три').waitFor({ state: 'detached' });
  expect(await seen()).toEqual([
    'Чаты: Три, Два, Один',
    'Закреплённые: Один; Чаты: Три, Два',
    'Закреплённые: Один; Чаты: Три',
    'Закреплённые: Один',
  ]);
});
