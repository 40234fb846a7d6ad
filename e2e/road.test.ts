/*
 * Drives one running app from a failed sign-in to a streamed answer, then through the death of its
 * engine and several ways of leaving the page. The tests share that app and must run in order: the
 * first signs in, and the later ones go on in the chat it opened.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { launchApp, type RunningApp } from './app.ts';

let app: RunningApp;

beforeAll(async () => {
  app = await launchApp();
});

afterAll(() => app.quit());

/** It shows a label a little later than it knows it. */
const statusLine = (label: string) => app.page.locator(`[data-status-target*="${label}"]`);

test('a wrong password keeps the address, the right one opens the chat, and the answer grows word by word', async () => {
  const { page } = app;
  await page.getByLabel('Почта').fill(app.email);
  await page.getByLabel('Пароль').fill('wrong password');
  await page.getByRole('button', { name: 'Войти' }).click();
  await page.getByText('Неверная почта или пароль').waitFor();
  expect(await page.getByLabel('Почта').inputValue()).toBe(app.email);

  await page.getByLabel('Пароль').fill(app.password);
  await page.keyboard.press('Enter');
  await page.getByRole('textbox', { name: 'Сообщение' }).fill('Привет');
  await page.keyboard.press('Enter');

  const answer = page.getByRole('article', { name: 'Ассистент' });
  const lengths = new Set<number>();
  await expect
    .poll(
      async () => {
        // Reading the text waits up to ten seconds for the article. Without that wait the first
        // look could come before the answer starts, find no stop button and end the poll.
        lengths.add((await answer.textContent({ timeout: 10_000 }))?.length ?? 0);
        return page.getByRole('button', { name: 'Остановить' }).isVisible();
      },
      { timeout: 20_000, interval: 20 },
    )
    .toBe(false);
  // An answer put in at one stroke would give few distinct lengths; at least four are wanted here.
  expect(lengths.size).toBeGreaterThan(3);
});

test('an engine that dies costs one sentence, and the next message starts it anew', async () => {
  const { page } = app;
  const message = page.getByRole('textbox', { name: 'Сообщение' });
  // Takes many seconds, however busy the machine is.
  const question = 'Длинно 500';
  await message.fill(question);
  await page.keyboard.press('Enter');
  await statusLine('Пишу ответ…').waitFor();
  app.kill('engine');
  await statusLine('ассистент остановился посреди ответа').waitFor();
  // Must come before the question is sent again: with two matches this strict locator would throw.
  expect(await page.getByText(question, { exact: true }).isVisible()).toBe(true);

  await message.fill(question);
  await page.keyboard.press('Enter');
  // One answer from the first test, the one cut short, and the new one.
  await expect.poll(() => page.getByRole('article', { name: 'Ассистент' }).count()).toBe(3);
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
    for (const address of ['http://127.0.0.2:80', 'http://[::ffff:7f00:1]/', 'https://a:b@example.com']) {
      window.open(address);
    }
    const frame = document.createElement('iframe');
    document.body.append(frame);
    const bridgeInFrame = 'orvanta' in (frame.contentWindow ?? {});
    frame.src = '/';
    location.href = 'https://example.org/page';
    await new Promise((resolve) => setTimeout(resolve, 300));
    return { fetched, opened, bridgeInFrame };
  });
  expect(tried).toEqual({ fetched: 'refused', opened: null, bridgeInFrame: false });
  expect(page.url()).toBe(address);
  // Opening is seen outside the page, hence the poll. Equality also excludes the three addresses
  // of the loop.
  await expect.poll(() => app.opened().toSorted()).toEqual(['https://example.org/page', 'https://example.org/window']);
  for (const refusal of [
    'Refused the interface page: connect-src',
    'Blocked a new window',
    'Blocked frame navigation',
  ]) {
    expect(app.log()).toContain(refusal);
  }
});
