/*
 * Measures how long the page scripts take to look at a page, once against a bare walk over all its
 * elements and once on a small page against a large one. The scripts are built first and started
 * in both pages, which then stay open for all rounds. Times are taken inside the page, so the way
 * between Node and the browser isn't counted.
 */
import { fileURLToPath } from 'node:url';
import { chromium, type Page } from 'playwright';
import { runnerImport } from 'vite';
import { plugins } from '../build/plugins.ts';
import { findChromium } from '../src/platform/find-chromium.mjs';
import { type Figure, medianAndSpread } from './figure.ts';

const SCRIPTS = fileURLToPath(new URL('./page-scripts.ts', import.meta.url));
const ROUNDS = 9;
/** A row has ten elements. */
const SMALL_ROWS = 200;
const LARGE_ROWS = 2000;

declare const __orvanta: { bridge(name: 'look', args: object): Promise<string> };

/** What the agent needs to see the screen of a large page. */
export async function benchLook(): Promise<Figure[]> {
  // Goes through Vite because the module's import with ?script needs the build's plugins. What
  // comes back is source text, which each page evaluates.
  const { module } = await runnerImport<{ default: string }>(SCRIPTS, { plugins: plugins(), logLevel: 'warn' });
  const browser = await chromium.launch({ executablePath: findChromium() ?? '' });
  const open = async (rows: number) => openRows(await browser.newPage(), rows, module.default);
  const [small, large] = [await open(SMALL_ROWS), await open(LARGE_ROWS)];
  const toWalk: number[] = [];
  const toLarge: number[] = [];
  // The first rounds only warm the browser up.
  for (let round = -2; round < ROUNDS; round += 1) {
    // Awaited in turn, so no two measurements compete for the processor.
    const [few, many, walked] = [await lookMs(small), await lookMs(large), await walkMs(large)];
    if (round < 0) continue;
    toWalk.push(many / walked);
    // The small page is on top here: a look whose cost grows with the number of elements would
    // give about 0.1, one that depends on the screen alone about 1.
    toLarge.push(few / many);
  }
  await browser.close();
  return [
    { name: 'look at 20,000 elements / bare walk', ...medianAndSpread(toWalk) },
    { name: 'look at 2,000 elements / 20,000', ...medianAndSpread(toLarge) },
  ];
}

async function openRows(page: Page, rows: number, scripts: string): Promise<Page> {
  // The names of the figures count on ten elements in a row: 200 rows make 2,000 and 2,000 rows
  // make 20,000. Whoever adds a tag must change them too.
  const row = (index: number) =>
    `<div class="row"><h3>Заказ ${index}</h3><p>Доставка в город <b>Казань</b>, оплачен картой.</p>
      <a href="/orders/${index}">Открыть заказ ${index}</a><span><i>Сумма</i></span>
      <button>Повторить</button><input aria-label="Заметка ${index}"><em>${index} ₽</em></div>`;
  await page.setContent(Array.from({ length: rows }, (_, index) => row(index)).join(''));
  // The built scripts are an expression, so the call can be appended to their text. It must run
  // before the first look.
  await page.evaluate(`${scripts}.startPageScripts('')`);
  return page;
}

function lookMs(page: Page): Promise<number> {
  return page.evaluate(async () => {
    const started = performance.now();
    await __orvanta.bridge('look', {});
    return performance.now() - started;
  });
}

/** Takes the style and the box of each element, and the lines of each text. */
function walkMs(page: Page): Promise<number> {
  return page.evaluate(() => {
    const started = performance.now();
    const nodes = document.createTreeWalker(document.body, NodeFilter.SHOW_ELEMENT | NodeFilter.SHOW_TEXT);
    const range = document.createRange();
    let seen = 0;
    while (nodes.nextNode()) {
      const node = nodes.currentNode;
      if (node instanceof Element) {
        if (getComputedStyle(node).display !== 'none') seen += node.getBoundingClientRect().height;
      } else {
        // A text node has no box of its own; a range around it gives its rectangles.
        range.selectNodeContents(node);
        seen += range.getClientRects().length;
      }
    }
    // Using the sum gives the walk a result. If nothing had a size, NaN spoils the ratio instead
    // of passing for a fast walk.
    return seen > 0 ? performance.now() - started : Number.NaN;
  });
}
