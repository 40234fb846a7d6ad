import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { docx } from '../stand-ins/box/documents/test-docx.ts';
import { dropFile } from './drop-file.ts';
import type { RunningApp } from './launch-app.ts';
import { type OwnServer, startOwnServer } from './own-server.ts';

const UNSENT = 'unsent-texts.json';
const dataFolder = mkdtempSync(join(tmpdir(), 'orvanta-data-'));
const settings = { preparationMs: 0 };
let server: OwnServer;
let app: RunningApp;

const start = async () => {
  app = await server.launch({ dataFolder });
  await app.signIn(server.accounts[0]);
  await app.field.waitFor();
};

beforeAll(async () => {
  server = await startOwnServer({ settings, examples: true });
  await start();
});

afterAll(async () => {
  await app.quit();
  await server.dispose();
  rmSync(dataFolder, { recursive: true, force: true });
});

/** How many files the disk has as held by the server. */
function filesNoted(): number {
  const path = readdirSync(dataFolder, { recursive: true, encoding: 'utf8' }).find((name) => name.endsWith(UNSENT));
  return path ? readFileSync(join(dataFolder, path), 'utf8').split('"fileId"').length - 1 : 0;
}

const lastAsked = () => JSON.stringify(server.box.modelRequests().at(-1)?.body.messages ?? []);

test('a document and a picture that wait to be sent are there again after a crash', async () => {
  await app.page.getByRole('button', { name: /^Модель:/ }).click();
  await app.page.getByText('Пробная модель с картинками').click();
  await app.field.fill('Какой срок поставки?');
  await dropFile(app, 'Договор.docx', docx(['Срок поставки: 14 дней']));
  await dropFile(app, 'Снимок.png', readFileSync(join(import.meta.dirname, '../docs/chat.png')));
  await expect.poll(filesNoted).toBe(2);
  app.kill('main');
  await app.ended();

  await start();
  await expect.poll(() => app.field.inputValue()).toBe('Какой срок поставки?');
  await app.page.keyboard.press('Enter');
  await expect.poll(lastAsked).toContain('Срок поставки: 14 дней');
  expect(lastAsked()).toContain('data:image/png;base64,');
});

test('a message that waited for its document comes back with it when the window is loaded anew', async () => {
  settings.preparationMs = Number.POSITIVE_INFINITY;
  await app.page.keyboard.press('Control+N');
  await app.field.fill('Какая цена?');
  await dropFile(app, 'Счёт.docx', docx(['Цена: 500 рублей']));
  await app.page.keyboard.press('Enter');
  await app.page.getByText(/^Читаю документ…/).waitFor();
  await app.page.reload();
  // It waits in its own chat, which isn't the latest with an answer.
  await app.page.getByRole('navigation', { name: 'Чаты' }).getByRole('button', { name: 'Какая цена?' }).click();
  await expect.poll(() => app.field.inputValue()).toBe('Какая цена?');
  await app.page.keyboard.press('Enter');
  await app.page.getByText(/^Читаю документ…/).waitFor();
  expect(lastAsked()).not.toContain('Какая цена?');
  settings.preparationMs = 0;
  await expect.poll(lastAsked).toContain('Цена: 500 рублей');
});

test('a message whose file is still on its way leaves its new chat by itself, and only that', async () => {
  const { page } = app;
  const mend = server.box.fail('POST /v1/files', { delayMs: 2000 });
  await page.keyboard.press('Control+N');
  await dropFile(app, 'Акт.docx', docx(['Работы: 40 часов']));
  await app.say('Сколько часов?');
  await page.getByText('Отправлю, как только загрузятся файлы').waitFor({ state: 'attached' });
  await page.keyboard.press('Control+N');
  await app.field.fill('Здесь другое');
  await expect.poll(lastAsked).toContain('Работы: 40 часов');
  mend();
  expect(await app.field.inputValue()).toBe('Здесь другое');
  await page.getByRole('navigation', { name: 'Чаты' }).getByRole('button', { name: 'Сколько часов?' }).click();
  await page.getByRole('article', { name: 'Вы' }).getByText('Сколько часов?').waitFor();
  expect(await app.field.inputValue()).toBe('');
  await page.getByRole('button', { name: 'Новый чат черновик' }).waitFor();
});
