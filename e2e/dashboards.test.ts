import { afterAll, beforeAll, expect, test } from 'vitest';
import type { Bridge } from '../src/bridge/bridge.ts';
import { launchApp, type RunningApp } from './launch-app.ts';

declare const orvanta: Bridge;

let app: RunningApp;

beforeAll(async () => {
  app = await launchApp();
  await app.signIn();
});
afterAll(() => app.quit());

async function ask(text: string): Promise<void> {
  const answers = app.page.getByRole('article', { name: 'Ассистент' });
  const before = await answers.count();
  await app.page.getByRole('textbox', { name: 'Сообщение', exact: true }).fill(text);
  await app.page.keyboard.press('Enter');
  await answers.nth(before).getByText('Готово: дашборд «Продажи по месяцам».').waitFor();
}

/** How often «Дашборды» names it. */
async function countListed(title: string): Promise<number> {
  await app.page.getByRole('button', { name: 'Дашборды', exact: true }).click();
  const listed = app.page.getByRole('region', { name: 'Дашборды' }).getByRole('button', { name: title });
  await listed.first().waitFor();
  const count = await listed.count();
  await app.page.keyboard.press('Escape');
  return count;
}

const savedVersions = (title: string) =>
  app.page.evaluate(async (sought) => {
    const saved = await orvanta.chat.artifacts(200);
    return saved.ok && saved.value.filter((one) => one.title === sought).map(({ headVersion }) => headVersion);
  }, title);

test('a message ends in a dashboard that is saved, listed and shown, the next one in its next version', async () => {
  const title = 'Продажи по месяцам';
  await ask('Покажи дашборд по продажам');
  expect(await countListed(title)).toBe(1);
  expect(await savedVersions(title)).toEqual([1]);
  const panel = app.page.getByRole('complementary', { name: 'Дашборд', exact: true });
  await panel.getByText('версия 1 из 1').waitFor();
  await ask('столбцы по регионам');
  expect(await savedVersions(title)).toEqual([2]);
  expect(await countListed(title)).toBe(1);

  await panel.getByText('версия 2 из 2').waitFor();
  const regions = panel.getByRole('img', { name: 'Выручка по регионам' });
  await expect.poll(() => regions.getAttribute('data-drawn')).toBe('');
  await panel.getByRole('button', { name: 'Предыдущая версия' }).click();
  await panel.getByText('версия 1 из 2').waitFor();
  expect(await regions.count()).toBe(0);
});
