/*
 * Checks that a chat reads the same after one has left it or restarted the program: replaced
 * questions and answers can be paged back to, and a stopped answer and a refused file keep their
 * words. The tests share one running program and one data folder. `start` puts each new run into
 * `app`, which the helpers read when they are called, so they go on working after a restart.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { dropFile } from './drop-file.ts';
import { launchApp, type RunningApp } from './launch-app.ts';

const dataFolder = mkdtempSync(join(tmpdir(), 'orvanta-data-'));
const EARLIER = 'Это прежний вариант. Новое сообщение продолжит последний';
/** What is only read out tells of an answer that was being watched. */
const VISIBLE = 'p, [data-turn-status] > :not([role=status]), [data-refused]';
let app: RunningApp;

const start = async () => {
  app = await launchApp({ dataFolder });
  await app.signIn();
  await app.field.waitFor();
};
beforeAll(start);
afterAll(async () => {
  await app.quit();
  rmSync(dataFolder, { recursive: true, force: true });
});

/**
 * Questions and answers are counted together from 0: with an answer to each question, 2 is the
 * second question and 3 its answer.
 */
const message = (place: number) => app.page.getByRole('article').nth(place);
const texts = () => app.page.locator('[data-user-message] p').allTextContents();
const answered = () => app.stop.waitFor({ state: 'detached' });
/**
 * The question must be on the page before `answered` looks: a stop button that hasn't come yet
 * would pass for one that has gone.
 */
const ask = async (question: string) => {
  await app.say(question);
  await app.page.locator('[data-user-message] p', { hasText: question }).waitFor();
  await answered();
};
const edit = async (place: number, text: string) => {
  await message(place).getByRole('button', { name: 'Изменить' }).click();
  await app.page.getByRole('textbox', { name: 'Изменить сообщение' }).fill(text);
  await app.page.keyboard.press('Enter');
  await expect.poll(texts).toContain(text);
  await answered();
};
const lookElsewhere = async () => {
  // Read before the new chat opens, because the mark then no longer stands on the chat to come
  // back to.
  const opened = await app.page.locator('[data-session-id][aria-current]').getAttribute('data-session-id');
  await app.page.keyboard.press('Control+N');
  await app.page.getByRole('heading', { name: 'Чем помочь?' }).waitFor();
  await app.page.locator(`[data-session-id="${opened}"]`).click();
  await message(0).waitFor();
};
const variantsOf = (place: number) => message(place).locator('[data-variants]').textContent();
const earlierOf = (place: number) => message(place).getByRole('button', { name: 'Предыдущий вариант' }).click();

test('what an edit and a second answer replaced can be read after another chat and a restart', async () => {
  for (const question of ['Длинно 1', 'Длинно 2', 'Длинно 3']) await ask(question);
  // This replaces 'Длинно 2' and drops 'Длинно 3' after it, so place 3 is now the answer to
  // 'Длинно 4'.
  await edit(2, 'Длинно 4');
  await message(3).getByRole('button', { name: 'Сгенерировать заново' }).click();
  await expect.poll(() => variantsOf(3)).toBe('2 / 2');
  await answered();

  for (const comeBack of [lookElsewhere, () => app.quit().then(start)]) {
    await comeBack();
    // The first round leaves the chat at its earlier variants. The second still expects '2 / 2',
    // so a restart has to lead back to the latest.
    await expect.poll(() => variantsOf(3)).toBe('2 / 2');
    await earlierOf(3);
    await app.page.getByText(EARLIER).waitFor();
    // The question comes after its answer: stepping it back swaps all that follows, and place 3
    // would then be another answer.
    await earlierOf(2);
    await expect.poll(texts).toEqual(['Длинно 1', 'Длинно 2', 'Длинно 3']);
  }
  // Asked while the earlier variant is on view, it continues the latest one: 1, 4, 5.
  await ask('Длинно 5');
  expect(await texts()).toEqual(['Длинно 1', 'Длинно 4', 'Длинно 5']);
  expect(await app.page.getByText(EARLIER).count()).toBe(0);
});

test('a chat opened again has the same files, the same seconds and the same words', async () => {
  await app.page.keyboard.press('Control+N');
  await app.page.getByRole('heading', { name: 'Чем помочь?' }).waitFor();
  await dropFile(app, 'пустой.txt', Buffer.from(''));
  await app.page.getByText('Файл пустой').waitFor();
  await app.say('Длинно 100000');
  await message(1).locator('p').nth(2).waitFor();
  await app.stop.click();
  await answered();
  // A status on its way out would be in `before` but not in the chat opened again.
  await app.page.locator('[data-status-leaving]').waitFor({ state: 'detached' });
  const shown = async () => (await app.page.getByRole('article').locator(VISIBLE).allInnerTexts()).join('\n');
  const before = await shown();
  expect(before).toContain('не отправлен: Файл пустой.');
  await lookElsewhere();
  expect(await shown()).toEqual(before);
});
