/*
 * Has the assistant make a dashboard, saves it as a PDF through the bridge, and looks into the
 * file for the shape of the sheet and for real text. The page starts the saving, the keyboard
 * confirms the dialog, and only then does the promise of the saving settle.
 */
import { readFileSync } from 'node:fs';
import { inflateSync } from 'node:zlib';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { Bridge } from '../src/bridge/bridge.ts';
import { launchApp, type RunningApp } from './launch-app.ts';

declare const orvanta: Bridge;

let app: RunningApp;

beforeAll(async () => {
  app = await launchApp();
  await app.signIn();
});
afterAll(() => app.quit());

/** What the file is made of, unpacked. */
function partsOf(pdf: Buffer): string[] {
  const text = pdf.toString('latin1');
  // Each part is handed over from its start to the end of the file. Inflating stops where the
  // compressed data ends, so the length needn't be known.
  return [...text.matchAll(/\/FlateDecode[^>]*>> stream\r?\n/g)].map(({ 0: head, index }) =>
    inflateSync(pdf.subarray(index + head.length)).toString('latin1'),
  );
}

test('a dashboard is printed on sheets that lie on their side, with its text as text', async () => {
  const { page } = app;
  await page.getByRole('textbox', { name: 'Сообщение', exact: true }).fill('Покажи дашборд по продажам');
  await page.keyboard.press('Enter');
  await page.getByText('Готово: дашборд «Продажи по месяцам».').waitFor();
  // Not awaited here: the call is answered only after the dialog is, and the key that answers it
  // is pressed below.
  const saving = page.evaluate(async () => {
    const saved = await orvanta.chat.artifacts();
    const sales = saved.ok ? saved.value.find(({ title }) => title === 'Продажи по месяцам') : undefined;
    const head = await orvanta.chat.artifactHead(sales?.id ?? '');
    return orvanta.chat.savePicturePdf({ spec: head.ok ? head.value.version.spec : null, version: 1 });
  });
  // The dialog is out of reach for the page and whoever drives it, but it has the focus.
  await page.waitForFunction(() => document.activeElement?.parentElement === document.documentElement);
  await page.keyboard.press('Enter');
  const saved = await saving;
  if (saved.state !== 'saved') throw new Error(`Not saved: ${JSON.stringify(saved)}`);

  const pdf = readFileSync(saved.path);
  // Width comes before height, so 841 by 595 points is a sheet wider than it is high.
  expect(pdf.toString('latin1')).toMatch(/\/MediaBox \[0 0 841\.\d+ 595\.\d+\]/);
  // The fonts tell which letters their shapes are.
  expect(partsOf(pdf).some((part) => part.includes('beginbfchar') && part.includes('<0412>'))).toBe(true);
});
