/*
 * Takes chats through streaming, edits, new answers, a failed load, a branch and a summary, and
 * compares the questions on the page with those the engine holds. The tests share one program and
 * build on each other: the edit leaves 'Длинно 1' and 'Длинно 20', and the later tests go on with
 * that chat or its branch, so they can't be reordered or run singly. `closeFolder` bars the engine
 * from a chat's folder until the function it returns is called.
 */
import { rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Locator, Page } from 'playwright';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { chatInEngine } from './chat-in-engine.ts';
import { launchApp, type RunningApp } from './launch-app.ts';

let app: RunningApp;

beforeAll(async () => {
  app = await launchApp({ env: { STAND_CHATS: '500' } });
  await app.signIn();
});

afterAll(() => app.quit());

const messageField = () => app.page.getByRole('textbox', { name: 'Сообщение' });
const rest = () => app.stop.waitFor({ state: 'detached' });
/** Each question is answered with as many words as it names: at once. */
const ask = async (question: string) => {
  await messageField().fill(question);
  await app.page.keyboard.press('Enter');
  await rest();
};
const shown = () => app.page.locator('[data-user-message] p').allTextContents();
/**
 * `hasText` also finds parts of a text: once 'Длинно 150' is in the chat, asking for 'Длинно 1'
 * would give that later message.
 */
const asked = (question: string) => app.page.locator('[data-user-message]', { hasText: question }).last();
/**
 * The first article after the question in the order of the page, which is its answer.
 */
const answerTo = (question: string) => asked(question).locator('xpath=following::article[1]');
const press = (name: string, place: Page | Locator = app.page) =>
  place.getByRole('button', { name, exact: true }).click();

/** Neither a message nor the history reaches a chat in whose folder somebody has laid rules for the agent. */
const closeFolder = (folder: string) => {
  const rules = join(folder, 'AGENTS.md');
  writeFileSync(rules, '');
  return () => rmSync(rules);
};

test('a chat of 500 questions opens at its end, and the line one reads stays while an answer streams', async () => {
  const { page } = app;
  const feed = page.getByRole('log');
  // Pixels still hidden below the visible part. Less than 2 counts as the end, since `scrollTop`
  // can be a fraction.
  const toEnd = () => feed.evaluate((list) => list.scrollHeight - list.clientHeight - list.scrollTop);
  await page.getByText(/^500\. /).waitFor();
  expect(await toEnd()).toBeLessThan(2);
  // 500 questions with an answer each.
  await expect.poll(() => page.getByRole('article').count()).toBe(1000);

  await messageField().fill('Длинно 5000');
  await page.keyboard.press('Enter');
  const answer = page.getByRole('article', { name: 'Ассистент' }).last();
  await expect.poll(async () => (await answer.textContent())?.length).toBeGreaterThan(100);
  // A line may have come since the last frame.
  await expect.poll(toEnd).toBeLessThan(2);

  await feed.hover();
  await page.mouse.wheel(0, -300);
  await expect.poll(toEnd).toBeGreaterThan(200);
  // The wheel's own movement ends first.
  await expect.poll(() => answer.evaluate(staysWhileGrowing), { timeout: 30_000 }).toBe(true);

  await feed.press('End');
  await expect.poll(toEnd).toBeLessThan(2);
  await press('Остановить');
  await rest();
});

/** Runs in the page: whether an answer's first line is painted in one place until two more lines have come. */
async function staysWhileGrowing(answer: Element): Promise<boolean> {
  const topOf = () => answer.querySelector('p')!.getBoundingClientRect().top;
  const top = topOf();
  // Looks once per animation frame until the answer is 50 pixels taller. It wouldn't finish on an
  // answer that has stopped growing, so one must still be streaming.
  for (const height = answer.clientHeight; answer.clientHeight < height + 50; ) {
    await new Promise(requestAnimationFrame);
    if (topOf() !== top) return false;
  }
  return true;
}

test('an edit takes back what followed, in the chat and in the engine', async () => {
  await app.page.keyboard.press('Control+N');
  await app.page.getByRole('heading', { name: 'Чем помочь?' }).waitFor();
  for (const question of ['Длинно 1', 'Длинно 2', 'Длинно 3']) await ask(question);
  await press('Изменить', asked('Длинно 2'));
  // The edit field has the focus with the caret at its end, so 'Длинно 2' becomes 'Длинно 20'.
  await app.page.keyboard.type('0');
  await app.page.keyboard.press('Enter');
  // Shows that the edit has been taken. Without it `rest` could pass before the new answer has
  // even begun.
  await app.page.getByText('2 / 2').waitFor();
  await rest();
  const left = ['Длинно 1', 'Длинно 20'];
  expect(await shown()).toEqual(left);
  expect(await chatInEngine(app.page)).toMatchObject({ title: 'Длинно 1', questions: left });
});

test('an answer is written anew in its own place, past a message that never reached the engine', async () => {
  const { folder } = await chatInEngine(app.page);
  const open = closeFolder(folder);
  await ask('Длинно 3');
  // The closed folder sends the message back to the field. Once it is open again, Enter sends that
  // same text.
  await expect.poll(() => messageField().inputValue()).toBe('Длинно 3');
  open();
  await app.page.keyboard.press('Enter');
  await rest();
  await ask('Длинно 4');
  // A new answer to 'Длинно 3' also takes away 'Длинно 4', which came after it.
  await press('Сгенерировать заново', answerTo('Длинно 3'));
  await answerTo('Длинно 3').getByText('2 / 2').waitFor();
  await rest();
  expect(await shown()).toEqual(['Длинно 1', 'Длинно 20', 'Длинно 3']);
  expect(await chatInEngine(app.page)).toMatchObject({ questions: ['Длинно 1', 'Длинно 20', 'Длинно 3'] });
});

test('a chat whose history couldn’t be read goes on with all of it', async () => {
  const { folder } = await chatInEngine(app.page);
  const open = closeFolder(folder);
  await app.page.keyboard.press('Control+N');
  // Opened while its folder is closed, the chat fails to load. The retry after `open` has to bring
  // back the earlier questions before another is added.
  await press('Длинно 1');
  await app.page.getByText('Не удалось загрузить переписку').waitFor();
  open();
  await press('Повторить');
  await ask('Длинно 4');
  expect(await chatInEngine(app.page)).toMatchObject({ questions: ['Длинно 1', 'Длинно 20', 'Длинно 3', 'Длинно 4'] });
});

test('a branch is a chat of its own, with what came before it', async () => {
  await press('Создать ветку', answerTo('Длинно 1'));
  await app.page.getByRole('heading', { name: 'Длинно 1 (ветка #1)' }).waitFor();
  expect(await shown()).toEqual(['Длинно 1']);
  expect(await chatInEngine(app.page)).toMatchObject({ title: 'Длинно 1 (ветка #1)', questions: ['Длинно 1'] });
});

test('a conversation that the person has summed up takes less of the model’s window, and stays where they read', async () => {
  const { page } = app;
  await ask('Длинно 150');
  await press('Открыть контекст');
  const card = page.getByRole('region', { name: 'Контекст разговора' });
  const messages = card.getByRole('listitem').filter({ hasText: 'Сообщения' });
  // The label and its figure run together in `textContent`, so this waits for a figure that
  // doesn't start with 0.
  await expect.poll(() => messages.textContent()).toMatch(/Сообщения[1-9]/);
  const before = await messages.textContent();
  const place = () => asked('Длинно 150').evaluate((row) => row.getBoundingClientRect().top);
  const atEnd = await place();
  await page.getByRole('log').hover();
  await page.mouse.wheel(0, -100);
  // Scrolling up by 100 pixels moves the row down by as much: from 300 to 400, for example. The
  // summary must then leave it at exactly that height.
  const top = atEnd + 100;
  await expect.poll(place).toBe(top);
  await press('Сжать контекст');
  await card.getByText('Примерно').waitFor();
  await answerTo('Длинно 150').getByRole('button', { name: 'Контекст сжат' }).waitFor();
  expect(await messages.textContent()).not.toBe(before);
  expect(await place()).toBe(top);
});
