/*
 * Has the program save a dashboard as an HTML page, copies that page to another folder and opens
 * it offline in a second browser. The bridge is called through the program's own window in `app`,
 * while `browser` has no link to the program. Whatever the page logs, throws, pops up or requests
 * beyond its own content is gathered in one list, which must still be empty once the heading, the
 * table and the charts have been looked at.
 */
import { copyFileSync, mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { type Browser, chromium } from 'playwright';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { Bridge } from '../src/bridge/bridge.ts';
import { findChromium } from '../src/platform/find-chromium.mjs';
import { launchApp, type RunningApp } from './launch-app.ts';

declare const orvanta: Bridge;

let app: RunningApp;
let browser: Browser;

beforeAll(async () => {
  app = await launchApp();
  browser = await chromium.launch({ executablePath: findChromium() ?? '' });
  await app.signIn();
});
afterAll(() => Promise.all([app.quit(), browser.close()]));

/**
 * Put into the page unescaped, this would end the title and run a script, whose dialog lands in
 * `complaints`. Escaped, it is plain text that the heading shows in full.
 */
const TITLE = '</title><script>alert(1)</script>';

test('a saved page shows its dashboard and its data anywhere, without a network', async () => {
  const { page } = app;
  await page.getByRole('textbox', { name: 'Сообщение', exact: true }).fill('Покажи дашборд по продажам');
  await page.keyboard.press('Enter');
  await page.getByText('Готово: дашборд «Продажи по месяцам».').waitFor();
  // Kept as a promise, because the call ends only after the dialog is answered, and the Enter
  // below does that. Awaiting it here would block the test.
  const saving = page.evaluate(async (title) => {
    const saved = await orvanta.chat.artifacts();
    const artifactId = (saved.ok && saved.value.find((one) => one.title === 'Продажи по месяцам')?.id) || '';
    const head = await orvanta.chat.artifactHead(artifactId);
    const spec = head.ok ? { ...(head.value.version.spec as object), title } : null;
    return orvanta.chat.saveDashboardHtml({ spec, version: 1, artifactId, mode: 'rows' });
  }, TITLE);
  // The dialog is out of reach for the page and whoever drives it, but it has the focus.
  await page.waitForFunction(() => document.activeElement?.parentElement === document.documentElement);
  await page.keyboard.press('Enter');
  const saved = await saving;
  if (saved.state !== 'saved') throw new Error(`Not saved: ${JSON.stringify(saved)}`);

  const file = join(mkdtempSync(join(tmpdir(), 'elsewhere-')), 'page.html');
  copyFileSync(saved.path, file);
  const context = await browser.newContext({ offline: true });
  const exported = await context.newPage();
  const complaints: string[] = [];
  // The listeners are set before `goto`, so that nothing from the first moments of loading is
  // missed.
  exported.on('console', (message) => complaints.push(message.text()));
  exported.on('pageerror', (error) => complaints.push(error.message));
  exported.on('dialog', (dialog) => complaints.push(dialog.message()));
  exported.on('request', (request) => {
    if (!/^(file|data|blob):/.test(request.url())) complaints.push(request.url());
  });
  await exported.goto(pathToFileURL(file).href);
  await exported.getByRole('heading', { name: TITLE }).waitFor();
  await exported.getByRole('note').getByText('Данные встроены').waitFor();

  const table = exported.getByRole('region', { name: 'Данные' }).getByRole('table');
  const regions = () => table.locator('tbody td:nth-child(2)').allTextContents();
  await table.getByRole('button', { name: 'Регион' }).click();
  // Once sorted by region, the first five rows hold a single region, so the set has one member.
  await expect.poll(async () => new Set((await regions()).slice(0, 5)).size).toBe(1);
  expect(await exported.locator('[data-chart]:not([data-drawn])').count()).toBe(0);
  expect(complaints).toEqual([]);
});
