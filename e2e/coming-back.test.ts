import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { chatInEngine } from './chat-in-engine.ts';
import { launchApp, type RunningApp } from './launch-app.ts';

const dataFolder = mkdtempSync(join(tmpdir(), 'orvanta-data-'));
let app: RunningApp;

const start = async () => {
  app = await launchApp({ dataFolder });
  await app.signIn();
  await app.field.waitFor();
};
const answer = (page: Page) => page.getByRole('article', { name: 'Ассистент' }).last();
const ask = async (text: string) => {
  await app.say(text);
  // Not the words themselves, which the answer before it may still be fading out.
  await app.page.locator('[data-status-target="Пишу ответ…"]').waitFor();
};

beforeAll(start);

afterAll(async () => {
  await app.quit();
  rmSync(dataFolder, { recursive: true, force: true });
});

test('a chat that is left and opened again in the middle of an answer loses and doubles no word', async () => {
  const { page } = app;
  await ask('Длинно 250');
  for (const awayMs of [0, 50, 250]) {
    await page.keyboard.press('Control+N');
    await page.getByRole('heading', { name: 'Чем помочь?' }).waitFor();
    await page.waitForTimeout(awayMs);
    await page.locator('[data-session-id]:not([data-read-only])').click();
    await app.stop.waitFor();
  }
  await app.stop.waitFor({ state: 'detached' });
  const paragraphs = await answer(page).locator('p:not([role] *)').allTextContents();
  expect(paragraphs.join('\n\n')).toBe((await chatInEngine(page)).lastText.trimEnd());
});

test('after a crash in the middle of an answer the same chat opens, with what was written of it', async () => {
  await ask('Длинно 500');
  const words = async () => (await answer(app.page).locator('p').first().textContent()) ?? '';
  await expect.poll(async () => (await words()).length).toBeGreaterThan(20);
  const written = (await words()).slice(0, 20);
  app.kill('main');
  await app.ended();
  await start();
  const { page } = app;
  await page.getByRole('article', { name: 'Вы' }).getByText('Длинно 500').waitFor();
  expect(await answer(page).textContent()).toContain(written);
  expect(await app.field.isEnabled()).toBe(true);
});

test('what is being written is there after a crash and after quitting, also in an earlier message', async () => {
  const edited = () => app.page.getByRole('textbox', { name: 'Изменить сообщение' });
  await app.field.fill('Черновик');
  await app.page.getByRole('article', { name: 'Вы' }).last().hover();
  await app.page.getByRole('button', { name: 'Изменить' }).last().click();
  await app.page.keyboard.type(' точнее');
  await app.page.waitForTimeout(1000);
  app.kill('main');
  await app.ended();
  await start();
  await expect.poll(() => edited().inputValue()).toBe('Длинно 500 точнее');
  expect(await app.field.inputValue()).toBe('Черновик');

  await app.field.fill('Черновик дальше');
  await app.page.keyboard.press('Control+Q');
  await app.ended();
  await start();
  await expect.poll(() => app.field.inputValue()).toBe('Черновик дальше');
});
