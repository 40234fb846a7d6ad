/*
 * Saves a dashboard from the running app as a PDF and as an HTML page, and examines the files
 * themselves. The PDF is unpacked and searched for text operators and font maps. The page is
 * opened in a separate offline browser, where any message, error, dialog or outside request counts
 * as a complaint. Both tests share the signed-in app and the gallery read from it at the start.
 */
import { copyFileSync, mkdtempSync, readFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { inflateSync } from 'node:zlib';
import { type Browser, chromium } from 'playwright';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { Bridge } from '../src/bridge/bridge.ts';
import { findChromium } from '../src/platform/find-chromium.mjs';
import { readGallery } from './gallery.ts';
import { launchApp, type RunningApp } from './launch-app.ts';
import { savedPath } from './saved-path.ts';

declare const orvanta: Bridge;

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

/** What the file is made of, unpacked. */
function partsOf(pdf: Buffer): string[] {
  // Latin-1 turns each byte into one character, so a match's index in the text is also its offset
  // in the buffer.
  const text = pdf.toString('latin1');
  // Compressed data starts right after the matched head. The slice runs to the end of the file,
  // and inflating stops where the stream ends.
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
  // The size of an A4 sheet in points, wider than it is high.
  expect(pdf.toString('latin1')).toMatch(/\/MediaBox \[0 0 841\.\d+ 595\.\d+\]/);
  const parts = partsOf(pdf);
  // The fonts tell which letters their shapes are.
  expect(parts.some((part) => part.includes('beginbfchar') && part.includes('<0412>'))).toBe(true);
  // Tj is the PDF operator that shows text, so words are present as letters and not just as drawn
  // shapes.
  expect(parts.some((part) => / Tj/.test(part))).toBe(true);
  expect(parts.filter((part) => WRITTEN_TWICE.test(part))).toEqual([]);
});

test('a saved page shows its dashboard and its data anywhere, without a network', async () => {
  // Put into the page unescaped, this would close the title element and run the script; the dialog
  // listener below would then record it.
  const title = '</title><script>alert(1)</script>';
  const request = { ...gallery, spec: { ...gallery.spec, title }, mode: 'rows' as const };
  const path = await savedPath(
    app.page,
    app.page.evaluate((asked) => orvanta.chat.saveDashboardHtml(asked), request),
  );
  // Copied alone into a new folder, so a page that relied on files beside the saved one would fail
  // here.
  const file = join(mkdtempSync(join(tmpdir(), 'elsewhere-')), 'page.html');
  copyFileSync(path, file);

  const context = await browser.newContext({ offline: true });
  const exported = await context.newPage();
  // The listeners are attached before the page is opened, so that nothing said while loading is
  // missed.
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
  // Once sorted by district, the first five rows share one value. An empty table gives a size of 0
  // and doesn't pass.
  await expect.poll(async () => new Set((await districts()).slice(0, 5)).size).toBe(1);
  expect(await exported.locator('[data-chart]:not([data-drawn])').count()).toBe(0);
  expect(complaints).toEqual([]);
});
