/*
 * Signs in through the server's own page in a second browser while the app waits for the result.
 * The app hands out the address, the browser fills in the form after one wrong password, and the
 * callback it requests completes the pending sign-in. That callback address is then tried a second
 * time.
 */
import { chromium } from 'playwright';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { Bridge } from '../src/bridge/bridge.ts';
import { findChromium } from '../src/platform/find-chromium.mjs';
import type { RunningApp } from './launch-app.ts';
import { type OwnServer, startOwnServer } from './own-server.ts';

declare const orvanta: Bridge;

let server: OwnServer;
let app: RunningApp;

beforeAll(async () => {
  server = await startOwnServer({ settings: { browserSignIn: true } });
  app = await server.launch();
});

afterAll(async () => {
  await app.quit();
  await server.dispose();
});

test('a person signs in on the page of the server, and its way back works once', async () => {
  const { email, password } = server.accounts[0]!;
  // Not awaited here: the promise settles only after the form in the other browser has been
  // completed.
  const signedIn = app.page.evaluate(() => orvanta.auth.signInWithBrowser());
  await expect.poll(app.opened).toHaveLength(1);
  const executablePath = findChromium();
  // Without a browser found on the machine, Playwright falls back to its own.
  const browser = await chromium.launch(executablePath ? { executablePath } : {});
  try {
    const page = await browser.newPage();
    let callback = '';
    page.on('request', (request) => {
      // Keeps the address of the callback, so that it can be requested again at the end.
      if (request.url().includes('/callback?')) callback = request.url();
    });
    await page.goto(app.opened()[0]!);
    await page.getByLabel('Почта').fill(email);
    await page.getByLabel('Пароль').fill('wrong');
    await page.keyboard.press('Enter');
    await page.getByText('Неверн').waitFor();
    await page.getByLabel('Пароль').fill(password);
    await page.keyboard.press('Enter');
    await page.getByText('Вы вошли').waitFor();
    expect(await signedIn).toEqual({ ok: true });
    expect(await app.page.evaluate(() => orvanta.api.request('me'))).toMatchObject({
      status: 200,
      body: { user: { email: email } },
    });
    // A fetch rejects when no response comes, and not on an error status. So nothing may answer at
    // that address any more.
    await expect(fetch(callback)).rejects.toThrow();
  } finally {
    await browser.close();
  }
});
