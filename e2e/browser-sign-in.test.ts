import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { chromium } from 'playwright';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { Bridge } from '../src/bridge/bridge.ts';
import { findChromium } from '../src/platform/find-chromium.mjs';
import type { BoxServer } from '../stand-ins/box/box-server.ts';
import { serveBox } from '../stand-ins/box/serve-box.ts';
import { launchApp, type RunningApp } from './app.ts';

declare const orvanta: Bridge;

const boxFolder = mkdtempSync(join(tmpdir(), 'orvanta-box-'));
let box: BoxServer;
let account: { email: string; password: string };
let app: RunningApp;

beforeAll(async () => {
  box = await serveBox({
    data: boxFolder,
    settings: { browserSignIn: true },
    onAddress(_, accounts) {
      account = accounts[0]!;
    },
  });
  app = await launchApp({ env: { ORVANTA_SERVER_URL: box.origin } });
});

afterAll(async () => {
  await app.quit();
  await box.close();
  rmSync(boxFolder, { recursive: true });
});

test('a person signs in on the page of the server, and its way back works once', async () => {
  const signedIn = app.page.evaluate(() => orvanta.auth.signInWithBrowser());
  await expect.poll(app.opened).toHaveLength(1);
  const executablePath = findChromium();
  const browser = await chromium.launch(executablePath ? { executablePath } : {});
  try {
    const page = await browser.newPage();
    let callback = '';
    page.on('request', (request) => {
      if (request.url().includes('/callback?')) callback = request.url();
    });
    await page.goto(app.opened()[0]!);
    await page.getByLabel('Почта').fill(account.email);
    await page.getByLabel('Пароль').fill('wrong');
    await page.keyboard.press('Enter');
    await page.getByText('Неверн').waitFor();
    await page.getByLabel('Пароль').fill(account.password);
    await page.keyboard.press('Enter');
    await page.getByText('Вы вошли').waitFor();
    expect(await signedIn).toEqual({ ok: true });
    expect(await app.page.evaluate(() => orvanta.api.request('me'))).toMatchObject({
      status: 200,
      body: { user: { email: account.email } },
    });
    await expect(fetch(callback)).rejects.toThrow();
  } finally {
    await browser.close();
  }
});
