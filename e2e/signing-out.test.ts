/*
 * Drives one running app against one server and checks what outlives the end of a session: a
 * draft, a message whose document is not ready, an answer half written, a recording not yet
 * transcribed. The tests share the app and run in order, and each after the first relies on the
 * one before it to have left the admin signed in. Every sign-out is awaited until the sign-in form
 * has the focus, and every sign-in until the message field is there, so the steps can follow each
 * other without pauses.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { findChromium } from '../src/platform/find-chromium.mjs';
import { docx } from '../stand-ins/box/documents/test-docx.ts';
import { dropFile } from './drop-file.ts';
import type { RunningApp } from './launch-app.ts';
import { type OwnServer, startOwnServer } from './own-server.ts';

const tools = mkdtempSync(join(tmpdir(), 'orvanta-tools-'));
/**
 * A test changes this very object while the server runs, and counts on the server to notice.
 */
const settings = { preparationMs: 0 };
let server: OwnServer;
let app: RunningApp;

beforeAll(async () => {
  // The machine may have no microphone: this one beeps.
  const chromium = join(tools, 'chromium');
  // `exec` puts the browser in the shell's place, so signals and the exit code are the browser's
  // own, and "$@" hands over each argument unsplit.
  writeFileSync(chromium, `#!/bin/sh\nexec '${findChromium()}' --use-fake-device-for-media-stream "$@"\n`, {
    mode: 0o755,
  });
  server = await startOwnServer({ settings, examples: true });
  app = await server.launch({ env: { CHROMIUM: chromium } });
  await signIn('admin');
});

afterAll(async () => {
  // The launcher's folder goes last, since the app runs from it.
  await app.quit();
  await server.dispose();
  rmSync(tools, { recursive: true, force: true });
});

/**
 * The body has no `type`, so this gives undefined while no field has the focus.
 */
const focused = () => app.page.evaluate(() => (document.activeElement as HTMLInputElement).type);

async function signIn(role: string): Promise<void> {
  await app.signIn(server.accounts.find((account) => account.role === role));
  await app.field.waitFor();
}

async function signOut(): Promise<void> {
  await app.page.keyboard.press('Control+,');
  await app.page.getByRole('button', { name: 'Выйти', exact: true }).dblclick();
  await expect.poll(focused).toBe('email');
}

test('a session that ends in the middle of a change says so where one signs in, and what was being written waits', async () => {
  const { page } = app;
  await app.field.fill('Черновик');
  // A mark on the page's global object is lost when the page loads anew. Its absence below proves
  // that the draft came back from storage and not from the old page's memory.
  await page.evaluate(() => Object.assign(globalThis, { isLeft: true }));
  await page.keyboard.press('Control+,');
  await page.getByRole('navigation').getByText('Отделы', { exact: true }).click();
  await page.getByLabel('Название нового отдела').fill('Закупки');
  const mend = server.box.fail('POST /v1/admin/groups', { status: 401, body: { error: 'unauthorized' } });
  await page.getByRole('button', { name: 'Завести' }).click();
  await expect.poll(focused).toBe('email');
  mend();
  await page.getByRole('alert').getByText('Сессия закончилась — войдите заново').waitFor();
  await page.getByRole('main').getByText('Сессия закончилась — войдите заново').waitFor();
  expect(await page.evaluate(() => 'isLeft' in globalThis)).toBe(false);
  await signIn('admin');
  await expect.poll(() => app.field.inputValue()).toBe('Черновик');
  await app.field.fill('');
});

test('a message that waits for its document goes out in nobody else’s name, and comes back to its person', async () => {
  const { page } = app;
  // One string of all requests lets a text be found wherever in them it lies.
  const asked = () => JSON.stringify(server.box.modelRequests());
  // An endless preparation makes sure that the message is still waiting when the admin signs out.
  settings.preparationMs = Number.POSITIVE_INFINITY;
  await app.field.fill('Какая цена?');
  await dropFile(app, 'Счёт.docx', docx(['Цена: 500 рублей']));
  await page.keyboard.press('Enter');
  await page.getByText(/^Читаю документ…/).waitFor();
  await signOut();
  settings.preparationMs = 0;
  await signIn('member');
  await app.say('Привет');
  await expect.poll(asked).toContain('Привет');
  await app.stop.waitFor({ state: 'detached' });
  // This comes after the member's own message has reached the model and its turn has ended; any
  // earlier it would pass merely because nothing had been sent yet.
  expect(asked()).not.toContain('Какая цена?');
  await signOut();
  await signIn('admin');
  await page.getByRole('navigation', { name: 'Чаты' }).getByRole('button', { name: 'Какая цена?' }).click();
  await expect.poll(() => app.field.inputValue()).toBe('Какая цена?');
});

test('an answer that a sign-out cuts off says so', async () => {
  const { page } = app;
  await page.keyboard.press('Control+N');
  await app.say('Длинно 5000');
  // The answer must have begun, or the sign-out would cut nothing off.
  await page.getByText('Пишу ответ…').waitFor();
  await signOut();
  await signIn('admin');
  await page.getByRole('navigation', { name: 'Чаты' }).getByRole('button', { name: 'Длинно 5000' }).click();
  await page
    .getByText(/Вы вышли из Orvanta посреди ответа/)
    .first()
    .waitFor();
});

test('what was said before a sign-out, and not written down by then, is kept for its person', async () => {
  const { page } = app;
  await page.keyboard.press('Control+N');
  const mend = server.box.fail('POST /v1/inference/audio/transcriptions', 'silence');
  await page.getByRole('button', { name: 'Записать голосом' }).click();
  await page.getByLabel('Время записи').getByText('0:02').waitFor();
  await page.keyboard.press('Enter');
  // The recording has to be on its way before the sign-out, with the server silent, so that no
  // transcript can arrive in time.
  await expect.poll(() => server.box.requests().some(({ path }) => path.includes('transcriptions'))).toBe(true);
  await signOut();
  mend();
  await signIn('admin');
  await page.getByText('Осталась нерасшифрованная запись').waitFor();
});
