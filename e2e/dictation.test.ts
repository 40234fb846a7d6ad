/*
 * Kills the program's main process once a voice recording shows three seconds, starts it again on
 * the same data folder, and checks that the recording can still be turned into text in the message
 * field. The two runs share that folder, which also holds the script used as their browser.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { findChromium } from '../src/platform/find-chromium.mjs';
import { PRACTICE_TRANSCRIPT } from '../stand-ins/box/transcription/transcription-routes.ts';
import { launchApp } from './launch-app.ts';

test('what was said before a crash is still there, and is written down afterwards', async () => {
  const dataFolder = mkdtempSync(join(tmpdir(), 'orvanta-data-'));
  // The machine may have no microphone: this one beeps.
  const chromium = join(dataFolder, 'chromium');
  // Through `exec` the shell becomes the browser instead of staying on as its parent, and `"$@"`
  // hands on the program's own arguments unchanged. The file must be executable, hence the mode.
  writeFileSync(chromium, `#!/bin/sh\nexec '${findChromium()}' --use-fake-device-for-media-stream "$@"\n`, {
    mode: 0o755,
  });
  const start = async () => {
    const app = await launchApp({ dataFolder, env: { CHROMIUM: chromium } });
    await app.signIn();
    return app;
  };

  const crashed = await start();
  await crashed.page.getByRole('button', { name: 'Записать голосом' }).click();
  await crashed.page.getByLabel('Время записи').getByText('0:03').waitFor();
  crashed.kill('main');
  await crashed.ended();

  const { page, field, quit } = await start();
  await page.getByRole('button', { name: 'Повторить' }).click();
  await expect.poll(() => field.inputValue()).toBe(PRACTICE_TRANSCRIPT);
  await page.getByRole('button', { name: 'Повторить' }).waitFor({ state: 'detached' });
  await quit();
  rmSync(dataFolder, { recursive: true, force: true });
});
