/*
 * Follows documents sent with messages: one that takes long to prepare, one that can't be read,
 * and the list of files beside a chat. The tests share one server, one signed-in program and the
 * `settings` object that the server was given, and they change its `preparationMs` while the
 * server runs. Their order matters: the second test needs the chat and the document left by the
 * first.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { docx } from '../stand-ins/box/documents/test-docx.ts';
import { dropFile } from './drop-file.ts';
import type { RunningApp } from './launch-app.ts';
import { type OwnServer, startOwnServer } from './own-server.ts';

let server: OwnServer;
let app: RunningApp;
/**
 * Without an end to the preparation, the first test can look at the waiting message before it sets
 * 0 and lets it go.
 */
const settings = { preparationMs: Number.POSITIVE_INFINITY };

beforeAll(async () => {
  server = await startOwnServer({ settings });
  app = await server.launch();
  await app.signIn(server.accounts[0]);
});

afterAll(async () => {
  await app.quit();
  await server.dispose();
});

const decision = () => app.page.getByRole('region', { name: 'Сообщение ждёт вашего решения' });

/**
 * Searches all requests since the server started, so a question mustn't occur in earlier ones.
 * 'Какой срок?' is not a part of 'Какой срок поставки?', thanks to its question mark.
 */
const modelAsked = (question: string) => JSON.stringify(server.box.modelRequests()).includes(question);
/**
 * The bytes are plain text despite the file's name, so the message stops to wait for a decision,
 * and `send` returns once it does.
 */
const send = async (question: string) => {
  await app.field.fill(question);
  await dropFile(app, 'Договор.docx', Buffer.from('No document at all'));
  await app.page.keyboard.press('Enter');
  await decision().getByText('Договор.docx: ').waitFor();
};

test('a message leaves while its document is being prepared, and the model reads the document once', async () => {
  const { page } = app;
  await app.field.fill('Какой срок поставки?');
  await dropFile(app, 'Договор.docx', docx(['Срок поставки: 14 дней'], 3_000_000));
  await page.keyboard.press('Enter');
  await page.getByText(/^Читаю документ… · [2-9] с$/).waitFor();
  expect(await app.field.inputValue()).toBe('');
  expect(server.box.modelRequests()).toEqual([]);

  settings.preparationMs = 0;
  await expect.poll(() => server.box.modelRequests()).not.toEqual([]);
  const asked = JSON.stringify(server.box.modelRequests()[0]!.body.messages);
  // Splitting at a text that occurs once gives two pieces, so a length of 2 means the document was
  // passed on a single time.
  expect(asked.split('Срок поставки: 14 дней')).toHaveLength(2);
  expect(asked).toContain('Какой срок поставки?');
});

test('a chat’s documents stand beside it and beside its branches', async () => {
  const { page } = app;
  const shown = page.getByRole('list', { name: 'Файлы', exact: true }).getByText('Договор.docx');
  await page.getByRole('button', { name: 'Открыть контекст' }).click();
  await shown.waitFor();
  await page.getByRole('button', { name: 'Создать ветку' }).last().click();
  await page.getByRole('heading', { name: 'Какой срок поставки? (ветка #1)' }).waitFor();
  await shown.waitFor();
});

test('a message whose document the server can’t read comes back, or goes without it', async () => {
  settings.preparationMs = 1000;
  await app.page.keyboard.press('Control+N');
  await send('Какой срок?');
  await decision().getByRole('button', { name: 'Отменить' }).click();
  await expect.poll(() => app.field.inputValue()).toBe('Какой срок?');
  expect(modelAsked('Какой срок?')).toBe(false);

  await app.page.keyboard.press('Control+N');
  await send('Какая цена?');
  await decision().getByRole('button', { name: 'Продолжить без файла' }).click();
  await expect.poll(() => modelAsked('Какая цена?')).toBe(true);
});
