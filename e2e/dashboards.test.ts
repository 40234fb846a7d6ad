import { copyFileSync, mkdtempSync, readFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { inflateSync } from 'node:zlib';
import { type Browser, chromium, type Page } from 'playwright';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { Bridge } from '../src/bridge/bridge.ts';
import { findChromium } from '../src/platform/find-chromium.mjs';
import { salesAnswers, salesDashboard } from './counted-sales.ts';
import { readGallery } from './gallery.ts';
import { launchApp, type RunningApp } from './launch-app.ts';
import { pdfText } from './pdf-text.ts';
import { savedPath } from './program-dialogs.ts';

declare const orvanta: Bridge;
declare const drawnTexts: string[];

let app: RunningApp;
let browser: Browser;
let gallery: Awaited<ReturnType<typeof readGallery>>;

beforeAll(async () => {
  app = await launchApp();
  browser = await chromium.launch({ executablePath: findChromium() ?? '' });
  await app.signIn();
  gallery = await readGallery(app.page);
});
afterAll(() => Promise.all([app.quit(), browser.close()]));

async function ask(text: string): Promise<void> {
  const answers = app.page.getByRole('article', { name: 'Ассистент' });
  const before = await answers.count();
  await app.say(text);
  await answers.nth(before).getByText('Готово: дашборд «Продажи по месяцам».').waitFor();
}

/** How often «Дашборды» names it. */
async function countListed(title: string): Promise<number> {
  await app.page.getByRole('button', { name: 'Дашборды', exact: true }).click();
  const listed = app.page.getByRole('main', { name: 'Дашборды' }).getByRole('button', { name: title });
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

/** What the file is made of, unpacked. */
function partsOf(pdf: Buffer): string[] {
  const text = pdf.toString('latin1');
  return [...text.matchAll(/\/FlateDecode[^>]*>> stream\r?\n/g)].map(({ 0: head, index }) =>
    inflateSync(pdf.subarray(index + head.length)).toString('latin1'),
  );
}

/** The same letters at the same place in another font: so an outline is written, and then each word is copied twice. */
const WRITTEN_TWICE = /BT\n\S+ \S+ Tf\n([^T][\s\S]*?)ET\n(?:.* rg\n)?BT\n\S+ \S+ Tf\n\1ET/;

test('a dashboard is printed on sheets that lie on their side, with its text as text', async () => {
  const pdf = readFileSync(
    await savedPath(
      app.page,
      app.page.evaluate((picture) => orvanta.chat.savePicturePdf(picture), gallery),
    ),
  );
  expect(pdf.toString('latin1')).toMatch(/\/MediaBox \[0 0 841\.\d+ 595\.\d+\]/);
  const parts = partsOf(pdf);
  // The fonts tell which letters their shapes are.
  expect(parts.some((part) => part.includes('beginbfchar') && part.includes('<0412>'))).toBe(true);
  expect(parts.some((part) => / Tj/.test(part))).toBe(true);
  expect(parts.filter((part) => WRITTEN_TWICE.test(part))).toEqual([]);
});

test('a saved page shows its dashboard and its data anywhere, without a network', async () => {
  const title = '</title><script>alert(1)</script>';
  const request = { ...gallery, spec: { ...gallery.spec, title }, mode: 'rows' as const };
  const path = await savedPath(
    app.page,
    app.page.evaluate((asked) => orvanta.chat.saveDashboardHtml(asked), request),
  );
  const file = join(mkdtempSync(join(tmpdir(), 'elsewhere-')), 'page.html');
  copyFileSync(path, file);

  const context = await browser.newContext({ offline: true });
  const exported = await context.newPage();
  const complaints: string[] = [];
  exported.on('console', (message) => complaints.push(message.text()));
  exported.on('pageerror', (error) => complaints.push(error.message));
  exported.on('dialog', (dialog) => complaints.push(dialog.message()));
  exported.on('request', (asked) => {
    if (!/^(file|data|blob):/.test(asked.url())) complaints.push(asked.url());
  });
  await exported.goto(pathToFileURL(file).href);
  await exported.getByRole('heading', { name: title }).waitFor();
  await exported.getByRole('note').getByText('Данные встроены').waitFor();

  const table = exported.getByRole('region', { name: 'Данные' }).getByRole('table', { name: 'Заказы', exact: true });
  const districts = () => table.locator('tbody td:nth-child(9)').allTextContents();
  await table.getByRole('button', { name: 'Округ' }).click();
  await expect.poll(async () => new Set((await districts()).slice(0, 5)).size).toBe(1);
  expect(await exported.locator('[data-chart]:not([data-drawn])').count()).toBe(0);
  expect(complaints).toEqual([]);
});

/** Charts on the screen are pictures: their texts are noted as they are drawn. */
function noteDrawnTexts(): void {
  const texts: string[] = [];
  const { fillText } = CanvasRenderingContext2D.prototype;
  CanvasRenderingContext2D.prototype.fillText = function (text, ...place) {
    texts.push(text);
    fillText.call(this, text, ...place);
  };
  Object.assign(globalThis, { drawnTexts: texts });
}

const withoutBlanks = (text: string) => text.replace(/\s/g, '');
const unanswered = (text: string) =>
  salesAnswers.filter((answer) => !withoutBlanks(text).includes(withoutBlanks(answer)));

async function shownText(page: Page): Promise<string> {
  const dashboard = page.locator('.artifact', { hasText: salesDashboard.title });
  await dashboard.locator('[data-drawn]').nth(1).waitFor();
  return `${await dashboard.innerText()}\n${(await page.evaluate(() => drawnTexts)).join('\n')}`;
}

test('all figures of a dashboard are those that its rows give: on the screen, on paper and in the saved page', async () => {
  const { page } = app;
  await page.evaluate(noteDrawnTexts);
  await app.say(`вызови show_artifact ${JSON.stringify({ spec: salesDashboard })}`);
  expect(unanswered(await shownText(page))).toEqual([]);

  const picture = await page.evaluate(async (title) => {
    const saved = await orvanta.chat.artifacts(200);
    const found = saved.ok ? saved.value.find((one) => one.title === title) : undefined;
    const head = await orvanta.chat.artifactHead(found?.id ?? '');
    if (!head.ok) throw new Error(head.reason);
    return { artifactId: found!.id, version: found!.headVersion, spec: head.value.version.spec };
  }, salesDashboard.title);

  const pdf = await savedPath(
    page,
    page.evaluate((asked) => orvanta.chat.savePicturePdf(asked), picture),
  );
  expect(unanswered(pdfText(readFileSync(pdf)))).toEqual([]);

  const request = { ...picture, mode: 'aggregates' as const };
  const html = await savedPath(
    page,
    page.evaluate((asked) => orvanta.chat.saveDashboardHtml(asked), request),
  );
  const exported = await browser.newPage();
  await exported.addInitScript(noteDrawnTexts);
  await exported.goto(pathToFileURL(html).href);
  expect(unanswered(await shownText(exported))).toEqual([]);
});
