import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { createInterface } from 'node:readline';
import { findChromium } from '../src/platform/find-chromium.mjs';
import { type Figure, medianAndSpread } from './figure.ts';

const MAIN = resolve(import.meta.dirname, '../dist/main/main.js');
const ROUNDS = 5;
/** With a display the windows are real ones. */
const headless = !process.env.DISPLAY;
const TITLE_WHEN_TYPING = 'takes typing';
const BARE_PAGE = `data:text/html,<input autofocus onfocus="document.title='${TITLE_WHEN_TYPING}'">`;

/**
 * From the start of the main process to a window that takes typing, as a ratio to Chromium with one bare field. An eighth
 * of it passes before Chromium is started, while Node starts and reads the program.
 */
export async function benchStartUp(): Promise<Figure[]> {
  const dataFolder = mkdtempSync(join(tmpdir(), 'orvanta-bench-'));
  const profile = mkdtempSync(join(tmpdir(), 'chromium-bench-'));
  const ratios: number[] = [];
  // The first round fills both profiles.
  for (let round = -1; round < ROUNDS; round += 1) {
    const ratio = (await orvantaMs(dataFolder)) / (await bareChromiumMs(profile));
    if (round >= 0) ratios.push(ratio);
  }
  for (const folder of [dataFolder, profile]) rmSync(folder, { recursive: true, force: true });
  return [{ name: 'start to typing / bare Chromium', ...medianAndSpread(ratios) }];
}

async function orvantaMs(dataFolder: string): Promise<number> {
  const started = performance.now();
  const program = spawn(process.execPath, [MAIN, headless ? '--headless' : '--announce'], {
    // The sign-in takes typing whether its server answers or not.
    env: { ...process.env, ORVANTA_DATA_DIR: dataFolder, ORVANTA_SERVER_URL: 'http://127.0.0.1:9' },
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  await once(createInterface({ input: program.stdout }), 'line');
  const took = performance.now() - started;
  program.kill();
  await once(program, 'exit');
  return took;
}

async function bareChromiumMs(profile: string): Promise<number> {
  const started = performance.now();
  const chromium = spawn(
    findChromium() ?? 'chromium',
    [
      ...(headless ? ['--headless=new'] : []),
      '--remote-debugging-port=0',
      `--user-data-dir=${profile}`,
      '--no-first-run',
      ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
      BARE_PAGE,
    ],
    { stdio: ['ignore', 'ignore', 'pipe'] },
  );
  const port = await new Promise<string>((resolve) => {
    createInterface({ input: chromium.stderr }).on('line', (line) => {
      const [, found] = /DevTools listening on ws:\/\/[^:]+:(\d+)/.exec(line) ?? [];
      if (found) resolve(found);
    });
  });
  while (!(await pageTitles(port)).includes(TITLE_WHEN_TYPING)) {
    // Asked again at once: each answer takes about a millisecond.
  }
  const took = performance.now() - started;
  chromium.kill();
  await once(chromium, 'exit');
  return took;
}

async function pageTitles(port: string): Promise<string[]> {
  const pages = (await (await fetch(`http://127.0.0.1:${port}/json/list`)).json()) as { title: string }[];
  return pages.map(({ title }) => title);
}
