/*
 * Builds two saved dashboard pages from one gallery of charts, one filled with rows up to the size
 * budget and one without any, and times both in a browser until their charts are drawn. The app
 * runs only to supply the gallery and quits before anything is timed.
 */
import { randomBytes } from 'node:crypto';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { pathToFileURL } from 'node:url';
import { type Browser, chromium } from 'playwright';
import { readGallery } from '../e2e/gallery.ts';
import { launchApp } from '../e2e/launch-app.ts';
import {
  composeDashboardHtml,
  datasetBudget,
  pageFrame,
  readViewerAssets,
} from '../src/main/dashboards/compose-dashboard-html.ts';
import { findChromium } from '../src/platform/find-chromium.mjs';
import { type Figure, medianAndSpread } from './figure.ts';

/**
 * Has to be built beforehand, as the viewer's assets are read from it.
 */
const VIEWER = resolve(import.meta.dirname, '../dist/export');
const ROUNDS = 7;

/** From opening a saved page of the largest size to its last chart, as a ratio to the same page without rows. */
export async function benchExportedPage(): Promise<Figure[]> {
  const folder = mkdtempSync(join(tmpdir(), 'orvanta-bench-'));
  const [full, light] = [join(folder, 'full.html'), join(folder, 'light.html')];
  const app = await launchApp();
  await app.signIn();
  const gallery = await readGallery(app.page);
  await app.quit();
  const assets = await readViewerAssets(VIEWER);
  // Both pages are composed from this one frame, so they differ only in their data.
  const frame = await pageFrame({ ...gallery, title: 'Все виды графиков', assets, snapshotAt: new Date() });
  // What the rows are doesn't matter: they are read after the charts.
  const bytes = randomBytes(datasetBudget(frame) - 1000);
  // The bytes stop 1,000 short of the budget that is left beside the frame.
  const rows = { id: 'rows', version: 1, title: 'Строки', columns: [], bytes };
  writeFileSync(full, [...composeDashboardHtml(frame, { datasets: [rows], withheld: null }).html].join(''));
  writeFileSync(light, [...composeDashboardHtml(frame, { datasets: [], withheld: 'requested' }).html].join(''));

  const browser = await chromium.launch({ executablePath: findChromium() ?? '' });
  const ratios: number[] = [];
  // The first round only warms the browser up.
  for (let round = -1; round < ROUNDS; round += 1) {
    // The two pages are opened one after the other in the same browser, each in a new tab.
    const ratio = (await drawnMs(browser, full)) / (await drawnMs(browser, light));
    if (round >= 0) ratios.push(ratio);
  }
  await browser.close();
  rmSync(folder, { recursive: true });
  return [{ name: 'a saved page of 50 MB / without rows', ...medianAndSpread(ratios) }];
}

async function drawnMs(browser: Browser, file: string): Promise<number> {
  const page = await browser.newPage({ reducedMotion: 'reduce' });
  // Returns as soon as the navigation is committed, so the wait for charts begins while the file
  // is still loading.
  await page.goto(pathToFileURL(file).href, { waitUntil: 'commit' });
  // Asks for at least one chart, since "every" also holds for an empty list. The time returned is
  // the page's own, counted from the start of its navigation, so the trip back to this process
  // doesn't add to it. Hidden charts count as done.
  const drawn = await page.waitForFunction(() => {
    const charts = [...document.querySelectorAll('[data-chart]')];
    return charts.length > 0 && charts.every((chart) => chart.matches('[data-drawn], [hidden]')) && performance.now();
  });
  const took = Number(await drawn.jsonValue());
  await page.close();
  return took;
}
