/*
 * Leads one app from an unreachable server through the choice of another one, the sign-in and
 * several kinds of answers to the loss of its engine and the limits on its page. The tests form
 * one story and must run in order: the server chosen in the first is the one signed in to in the
 * second, and the later ones go on in the chat opened there.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { chatInEngine } from './chat-in-engine.ts';
import { launchApp, type RunningApp } from './launch-app.ts';
import { type OwnServer, startOwnServer } from './own-server.ts';

let server: OwnServer;
let app: RunningApp;

beforeAll(async () => {
  // Two separate starts: the app isn't launched from this server, and gets to it by its address in
  // the first test.
  [server, app] = await Promise.all([startOwnServer({ examples: true }), launchApp()]);
});

afterAll(async () => {
  await app.quit();
  await server.dispose();
});

/** It shows a label a little later than it knows it. */
const statusLine = (label: string) => app.page.locator(`[data-status-target*="${label}"]`);

test('a server that is away is named, and another can be chosen before the sign-in', async () => {
  const { page } = app;
  app.kill('server');
  await page.getByLabel('Почта').fill(server.accounts[0]!.email);
  // Both fields stay filled after this attempt. The next test presses the sign-in button without
  // typing and relies on this wrong password.
  await page.getByLabel('Пароль').fill('wrong password');
  await page.keyboard.press('Enter');
  await page.getByText('Выберите другой внизу').waitFor();
  await page.getByRole('button', { name: '127.0.0.1' }).click();
  await page.getByLabel('Другой сервер').fill(server.box.origin);
  await page.keyboard.press('Enter');
  await page.getByRole('img', { name: 'отвечает', exact: true }).waitFor();
});

test('a wrong password keeps the address, the right one opens the chat, and the answer grows word by word', async () => {
  const { page } = app;
  const { email, password } = server.accounts[0]!;
  // Sends the address and the wrong password left by the test before, now to the newly chosen
  // server.
  await page.getByRole('button', { name: 'Войти' }).click();
  await page.getByText('Неверная почта или пароль').waitFor();
  expect(await page.getByLabel('Почта').inputValue()).toBe(email);

  await page.getByLabel('Пароль').fill(password);
  await page.keyboard.press('Enter');
  await page.getByRole('textbox', { name: 'Сообщение' }).fill('Привет');
  await page.keyboard.press('Enter');

  const answer = page.getByRole('article', { name: 'Ассистент' });
  const lengths = new Set<number>();
  await expect
    .poll(
      async () => {
        // Measured on each poll, every 20 ms, until the stop button is gone. The wait for the
        // article keeps the poll from ending before the answer has begun.
        lengths.add((await answer.textContent({ timeout: 10_000 }))?.length ?? 0);
        return app.stop.isVisible();
      },
      { timeout: 20_000, interval: 20 },
    )
    .toBe(false);
  // Four or more different lengths mean that the text was seen growing.
  expect(lengths.size).toBeGreaterThan(3);
});

test('steps are gathered under what they did, and a failed one stands alone with its reason', async () => {
  const { page } = app;
  const { folder } = await chatInEngine(page);
  // Two of the three files read below are created in the chat's folder; «нет.md» is left out, so
  // that its reading fails.
  for (const name of ['план.md', 'итоги.md']) writeFileSync(join(folder, name), 'Продажи растут');
  // Four calls in one message, a line for each: two readings that succeed, one that fails and one
  // search. The status line below sums them up in just these numbers.
  const calls = [
    ...['план.md', 'итоги.md', 'нет.md'].map((filePath) => `вызови read ${JSON.stringify({ filePath })}`),
    'вызови grep {"pattern": "Продажи"}',
  ];
  await page.getByRole('textbox', { name: 'Сообщение' }).fill(calls.join('\n'));
  await page.keyboard.press('Enter');
  await statusLine('прочитал 2 файла, поискал в файлах, 1 действие не удалось').waitFor();
  // The chat already holds the greeting's answer, so the latest one is taken.
  const answer = page.getByRole('article', { name: 'Ассистент' }).last();
  await answer.getByRole('button', { name: 'Прочитал 2 файла' }).waitFor();
  // The failed reading has a button of its own and isn't counted among the two files.
  await answer.getByRole('button', { name: 'Читаю «нет.md» — не удалось' }).waitFor();
  await answer.getByText('Файл не найден.').waitFor();
});

test('work given to a helper opens with the steps that the helper takes', async () => {
  const { page } = app;
  await page.getByRole('textbox', { name: 'Сообщение' }).fill('Подзадача: работай 3');
  await page.keyboard.press('Enter');
  // Pressed while the helper is at work; the label changes once it has finished, which the next
  // line waits for.
  await page.getByRole('button', { name: 'Выполняю подзадачу «работай 3»' }).click();
  await page.getByRole('button', { name: 'Выполнил подзадачу «работай 3» · 3 шага' }).waitFor();
  const steps = page.locator('[data-turn-step=subtask] li');
  // The list is compared whole and in order: «*.md», «*.docx», «*.xlsx», matching the three steps
  // in the label.
  expect(await steps.allTextContents()).toEqual(['md', 'docx', 'xlsx'].map((kind) => `Поискал файлы «*.${kind}»`));
  // The next test sends a message of its own, so this answer must be over first.
  await app.stop.waitFor({ state: 'detached' });
});

test('an engine that dies costs one sentence, and the next message starts it anew', async () => {
  const { page } = app;
  const message = page.getByRole('textbox', { name: 'Сообщение' });
  // Takes many seconds, however busy the machine is.
  const question = 'Длинно 500';
  await message.fill(question);
  await page.keyboard.press('Enter');
  await statusLine('Пишу ответ…').waitFor();
  // Killed only after the status shows that writing has begun, so the engine dies in the middle of
  // an answer.
  app.kill('engine');
  await statusLine('Ассистент остановился посреди ответа').waitFor();
  // The question must survive the loss of the engine. It is looked for while it stands in the chat
  // once, before the same text is sent again.
  expect(await page.getByText(question, { exact: true }).isVisible()).toBe(true);

  await message.fill(question);
  await page.keyboard.press('Enter');
  await expect.poll(() => page.getByRole('article', { name: 'Ассистент' }).count()).toBe(4);
  await statusLine('Пишу ответ…').waitFor();
});

test('the page gets nowhere by itself: links go to the system, and those to this machine nowhere', async () => {
  const { page } = app;
  const address = page.url();
  const tried = await page.evaluate(async () => {
    const fetched = await fetch('https://example.org').then(
      () => 'reached',
      () => 'refused',
    );
    const opened = window.open('https://example.org/window');
    // Two spellings of a loopback address and one address with credentials. None of them may turn
    // up among the opened ones below.
    for (const address of ['http://127.0.0.2:80', 'http://[::ffff:7f00:1]/', 'https://a:b@example.com']) {
      window.open(address);
    }
    const frame = document.createElement('iframe');
    document.body.append(frame);
    // Looked up in the fresh, still empty frame, before it is sent anywhere. A missing window
    // counts as having no bridge.
    const bridgeInFrame = 'orvanta' in (frame.contentWindow ?? {});
    frame.src = '/';
    location.href = 'https://example.org/page';
    // A navigation doesn't start on the spot, so the page gets time to leave if it can.
    await new Promise((resolve) => setTimeout(resolve, 300));
    return { fetched, opened, bridgeInFrame };
  });
  expect(tried).toEqual({ fetched: 'refused', opened: null, bridgeInFrame: false });
  expect(page.url()).toBe(address);
  // Sorted, because the order in which the two links arrive doesn't matter.
  await expect.poll(() => app.opened().toSorted()).toEqual(['https://example.org/page', 'https://example.org/window']);
  // The log must name a reason for the refused fetch, for the windows and for the frame.
  for (const refusal of [
    'Refused the interface page: connect-src',
    'Blocked a new window',
    'Blocked frame navigation',
  ]) {
    expect(app.log()).toContain(refusal);
  }
});
