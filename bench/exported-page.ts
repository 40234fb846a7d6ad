import { randomBytes } from 'node:crypto';
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { pathToFileURL } from 'node:url';
import { type Browser, chromium } from 'playwright';
import { launchApp } from '../e2e/launch-app.ts';
import type { Bridge } from '../src/bridge/bridge.ts';
import { composeDashboardHtml, datasetBudget, pageFrame } from '../src/main/dashboards/compose-dashboard-html.ts';
import { findChromium } from '../src/platform/find-chromium.mjs';
import { VIEWER_FILES } from '../src/shared/html-export.ts';
import { type Figure, medianAndSpread } from './figure.ts';

declare const orvanta: Bridge;

const VIEWER = resolve(import.meta.dirname, '../dist/export');
const ROUNDS = 7;

/** From opening a saved page of the largest size to its last chart, as a ratio to the same page without rows. */
export async function benchExportedPage(): Promise<Figure[]> {
  const folder = mkdtempSync(join(tmpdir(), 'orvanta-bench-'));
  const [full, light] = [join(folder, 'full.html'), join(folder, 'light.html')];
  const frame = await pageFrame({ ...(await gallery()), assets: viewerAssets(), version: 1, snapshotAt: new Date() });
  // What the rows are doesn't matter: they are read after the charts.
  const bytes = randomBytes(datasetBudget(frame) - 1000);
  const rows = { id: 'rows', version: 1, title: 'Строки', columns: [], bytes };
  writeFileSync(full, [...composeDashboardHtml(frame, { datasets: [rows], withheld: null }).html].join(''));
  writeFileSync(light, [...composeDashboardHtml(frame, { datasets: [], withheld: 'requested' }).html].join(''));

  const browser = await chromium.launch({ executablePath: findChromium() ?? '' });
  const ratios: number[] = [];
  // The first round only warms the browser up.
  for (let round = -1; round < ROUNDS; round += 1) {
    const ratio = (await drawnMs(browser, full)) / (await drawnMs(browser, light));
    if (round >= 0) ratios.push(ratio);
  }
  await browser.close();
  rmSync(folder, { recursive: true });
  return [{ name: 'a saved page of 50 MB / without rows', ...medianAndSpread(ratios) }];
}

function viewerAssets() {
  const read = (name: keyof typeof VIEWER_FILES) => readFileSync(join(VIEWER, VIEWER_FILES[name]));
  return {
    ...{ js: read('js').toString(), css: read('css').toString() },
    ...{ engineWorkerGz: read('engineWorkerGz'), engineWasmGz: read('engineWasmGz') },
  };
}

/** The practice server's dashboard with every type of chart. */
async function gallery(): Promise<{ readonly title: string; readonly spec: unknown }> {
  const app = await launchApp();
  await app.signIn();
  await app.page.getByRole('textbox', { name: 'Сообщение', exact: true }).waitFor();
  const title = 'Все виды графиков';
  const spec = await app.page.evaluate(async (sought) => {
    const saved = await orvanta.chat.artifacts(200);
    const found = saved.ok ? saved.value.find((one) => one.title === sought) : undefined;
    const head = await orvanta.chat.artifactHead(found?.id ?? '');
    return head.ok ? head.value.version.spec : null;
  }, title);
  await app.quit();
  if (!spec) throw new Error(`The practice server has no dashboard "${title}"`);
  return { title, spec };
}

async function drawnMs(browser: Browser, file: string): Promise<number> {
  const page = await browser.newPage({ reducedMotion: 'reduce' });
  await page.goto(pathToFileURL(file).href, { waitUntil: 'commit' });
  const drawn = await page.waitForFunction(() => {
    const charts = [...document.querySelectorAll('[data-chart]')];
    return charts.length > 0 && charts.every((chart) => chart.matches('[data-drawn], [hidden]')) && performance.now();
  });
  const took = Number(await drawn.jsonValue());
  await page.close();
  return took;
}
