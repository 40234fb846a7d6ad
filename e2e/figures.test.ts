/*
 * Checks that the expected figures of one sales dashboard appear in the program's window, in its
 * PDF and in its saved page opened by another browser. `unanswered` returns the expected figures
 * that a text lacks, so an empty list is success and a failure names what is missing. Text painted
 * on a canvas can't be read back, so `noteDrawnTexts` has to be in a page before its charts are
 * drawn; `shownText` then joins the noted texts to the ordinary ones.
 */
import { readFileSync } from 'node:fs';
import { pathToFileURL } from 'node:url';
import { type Browser, chromium, type Page } from 'playwright';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { Bridge } from '../src/bridge/bridge.ts';
import { findChromium } from '../src/platform/find-chromium.mjs';
import { salesAnswers, salesDashboard } from './counted-sales.ts';
import { launchApp, type RunningApp } from './launch-app.ts';
import { pdfText } from './pdf-text.ts';
import { savedPath } from './saved-path.ts';

declare const orvanta: Bridge;
declare const drawnTexts: string[];

let app: RunningApp;
let browser: Browser;

beforeAll(async () => {
  app = await launchApp();
  browser = await chromium.launch({ executablePath: findChromium() ?? '' });
  await app.signIn();
});
afterAll(() => Promise.all([app.quit(), browser.close()]));

/** Charts on the screen are pictures: their texts are noted as they are drawn. */
function noteDrawnTexts(): void {
  // Playwright sends the function to the page as source, so it can use nothing from the module
  // around it.
  const texts: string[] = [];
  const { fillText } = CanvasRenderingContext2D.prototype;
  // A `function` and not an arrow, since `this` has to be the canvas context: the original is
  // called on it, and the chart is still painted.
  CanvasRenderingContext2D.prototype.fillText = function (text, ...place) {
    texts.push(text);
    fillText.call(this, text, ...place);
  };
  Object.assign(globalThis, { drawnTexts: texts });
}

/**
 * Spaces between digits and line breaks then make no difference: '1 234' and '1\n234' both become
 * '1234'.
 */
const withoutBlanks = (text: string) => text.replace(/\s/g, '');
const unanswered = (text: string) =>
  salesAnswers.filter((answer) => !withoutBlanks(text).includes(withoutBlanks(answer)));

async function shownText(page: Page): Promise<string> {
  const dashboard = page.locator('.artifact', { hasText: salesDashboard.title });
  // `nth` counts from 0, so this waits until a second chart is marked as drawn.
  await dashboard.locator('[data-drawn]').nth(1).waitFor();
  return `${await dashboard.innerText()}\n${(await page.evaluate(() => drawnTexts)).join('\n')}`;
}

test('all figures of a dashboard are those that its rows give: on the screen, on paper and in the saved page', async () => {
  const { page } = app;
  await page.evaluate(noteDrawnTexts);
  const message = page.getByRole('textbox', { name: 'Сообщение', exact: true });
  await message.fill(`вызови show_artifact ${JSON.stringify({ spec: salesDashboard })}`);
  await page.keyboard.press('Enter');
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
  // An init script runs before the page's own scripts. After `goto` it could be too late, with the
  // charts already drawn.
  await exported.addInitScript(noteDrawnTexts);
  await exported.goto(pathToFileURL(html).href);
  expect(unanswered(await shownText(exported))).toEqual([]);
});
