/*
 * Checks which reason `openPageBrowser` gives when its browser is gone. Small Node scripts play
 * the browser, and the `CHROMIUM` variable leads to them.
 */
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { openPageBrowser } from './page-browser.ts';

let folder: string;
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'page-browser-'));
});
afterEach(async () => {
  vi.unstubAllEnvs();
  await rm(folder, { recursive: true });
});

/** Answers as Chromium did before it knew what the pages need. */
const OLD = `
const answer = (message) => require('fs').writeSync(4, JSON.stringify(message) + '\\0');
require('fs').createReadStream(null, { fd: 3 }).on('data', (data) => {
  for (const { id, method } of String(data).split('\\0').filter(Boolean).map(JSON.parse)) {
    if (method === 'Browser.getVersion') answer({ id, result: { product: 'Chrome/119.0.6045.105' } });
    else answer({ id, error: { message: 'Unknown' } });
    if (method === 'Browser.close') process.exit();
  }
});`;

// The scripts start through their `#!` line, which Windows doesn't follow. The last case exits
// with code 0, which would count as a normal end if a page had been there; without one it is still
// a failure, with the error output as its cause.
test.skipIf(process.platform === 'win32').each([
  ['is too old', OLD, 'Chrome/119.0.6045.105 is too old: version 120 or a newer one is needed.'],
  ['ends at once', "console.error('No usable sandbox!'); process.exitCode = 1", 'No usable sandbox!'],
  ['opens nothing and calls that a success', "console.error('Opened elsewhere.')", 'Opened elsewhere.'],
])('a browser that %s is gone, and with it comes the reason', async (_, script, reason) => {
  const program = join(folder, 'chromium.cjs');
  // The first line names the Node that runs this test, and the mode makes the script executable.
  await writeFile(program, `#!${process.execPath}\n${script}`, { mode: 0o755 });
  vi.stubEnv('CHROMIUM', program);
  const window = { name: 'Test', title: '', background: '#ffffff', width: 800, height: 600, zoomLevel: 0 };
  const flags = { ...window, profile: join(folder, 'profile'), headless: true, debuggingPort: false };
  const { failed, ended } = openPageBrowser(() => flags);
  expect((await failed).cause).toMatchObject({ message: reason });
  // Only after this has nothing of the browser been left that could still use the folder which
  // `afterEach` removes.
  await ended;
});
