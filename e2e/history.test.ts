import { rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Locator, Page } from 'playwright';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { Bridge } from '../src/bridge/bridge.ts';
import { launchApp, type RunningApp } from './app.ts';

declare const orvanta: Bridge;

let app: RunningApp;

beforeAll(async () => {
  app = await launchApp();
  await app.page.getByLabel('Почта').fill(app.email);
  await app.page.getByLabel('Пароль').fill(app.password);
  await app.page.keyboard.press('Enter');
});

afterAll(() => app.quit());

const messageField = () => app.page.getByRole('textbox', { name: 'Сообщение' });
const rest = () => app.page.getByRole('button', { name: 'Остановить' }).waitFor({ state: 'detached' });
/** Each question is answered with as many words as it names: at once. */
const ask = async (question: string) => {
  await messageField().fill(question);
  await app.page.keyboard.press('Enter');
  await rest();
};
const shown = () => app.page.locator('[data-user-message] p').allTextContents();
const asked = (question: string) => app.page.locator('[data-user-message]', { hasText: question }).last();
const answerTo = (question: string) => asked(question).locator('xpath=following::article[1]');
const press = (name: string, place: Page | Locator = app.page) =>
  place.getByRole('button', { name, exact: true }).click();

/** The latest chat, as the engine has it. */
const chatInEngine = () =>
  app.page.evaluate(async () => {
    const sessions = await orvanta.chat.listSessions();
    const { id: sessionID = '', title = '', directory } = (sessions.ok && sessions.value[0]) || {};
    const history = await orvanta.chat.loadMessages({ sessionID, directory: directory ?? '' });
    const questions = history.ok ? history.value.filter(({ info }) => info.role === 'user') : [];
    return { title, folder: directory ?? '', questions: questions.map(({ parts }) => parts[0]?.text) };
  });

/** Neither a message nor the history reaches a chat in whose folder somebody has laid rules for the agent. */
const closeFolder = (folder: string) => {
  const rules = join(folder, 'AGENTS.md');
  writeFileSync(rules, '');
  return () => rmSync(rules);
};

test('an edit takes back what followed, in the chat and in the engine', async () => {
  for (const question of ['Длинно 1', 'Длинно 2', 'Длинно 3']) await ask(question);
  await press('Изменить', asked('Длинно 2'));
  await app.page.keyboard.type('0');
  await app.page.keyboard.press('Enter');
  await app.page.getByText('2 / 2').waitFor();
  await rest();
  const left = ['Длинно 1', 'Длинно 20'];
  expect(await shown()).toEqual(left);
  expect(await chatInEngine()).toMatchObject({ title: 'Длинно 1', questions: left });
});

test('an answer is written anew in its own place, past a message that never reached the engine', async () => {
  const { folder } = await chatInEngine();
  const open = closeFolder(folder);
  await ask('Длинно 3');
  await expect.poll(() => messageField().inputValue()).toBe('Длинно 3');
  open();
  await app.page.keyboard.press('Enter');
  await rest();
  await ask('Длинно 4');
  await press('Сгенерировать заново', answerTo('Длинно 3'));
  await app.page.getByText('2 / 2').waitFor();
  await rest();
  expect(await shown()).toEqual(['Длинно 1', 'Длинно 20', 'Длинно 3', 'Длинно 3']);
  expect(await chatInEngine()).toMatchObject({ questions: ['Длинно 1', 'Длинно 20', 'Длинно 3'] });
});

test('a chat whose history couldn’t be read goes on with all of it', async () => {
  const { folder } = await chatInEngine();
  const open = closeFolder(folder);
  await app.page.keyboard.press('Control+N');
  await press('Длинно 1');
  await app.page.getByText('Не удалось загрузить переписку').waitFor();
  open();
  await press('Повторить');
  await ask('Длинно 4');
  expect(await chatInEngine()).toMatchObject({ questions: ['Длинно 1', 'Длинно 20', 'Длинно 3', 'Длинно 4'] });
});

test('a branch is a chat of its own, with what came before it', async () => {
  await press('Создать ветку', answerTo('Длинно 1'));
  await app.page.getByRole('heading', { name: 'Длинно 1 (ветка #1)' }).waitFor();
  expect(await shown()).toEqual(['Длинно 1']);
  expect(await chatInEngine()).toMatchObject({ title: 'Длинно 1 (ветка #1)', questions: ['Длинно 1'] });
});
