/*
 * Checks the exported dashboard page piece by piece: its head, its data blocks and its closing
 * script, and then its size limit. Both tests build a frame with pageFrame first and pass it to
 * composeDashboardHtml with the datasets. The fixtures are full of text that could end an HTML
 * element early, so a missed escape shows up as a broken line or block.
 */
import { createHash } from 'node:crypto';
import { expect, test } from 'vitest';
import type { DatasetSnapshot } from '../server/library/box-dataset-snapshots.ts';
import { composeDashboardHtml, pageFrame } from './compose-dashboard-html.ts';

/**
 * Closes a title and a script in both letter cases, opens a comment, and adds both kinds of
 * quotes, a line separator and characters of several bytes.
 */
const ENDINGS = '</title></script></SCRIPT ><script>alert(1)</script><!-- \u2028 & "кавычки" \'и\' 🧾';
const assets = {
  js: `const text = "</SCRIPT><!--";`,
  css: 'a::after { content: "</Style>"; }',
  engineWorkerGz: Buffer.from('worker'),
  engineWasmGz: Buffer.from('wasm'),
};
/**
 * The title is hostile text too, as it ends up inside the page's JSON block.
 */
const dataset = (id: string, size: number): DatasetSnapshot => ({
  id,
  version: 3,
  title: ENDINGS,
  columns: [{ name: 'Сумма', type: 'number' }],
  bytes: new Uint8Array(size).fill(7),
});
const frame = (title = ENDINGS) =>
  pageFrame({ assets, title, spec: { text: ENDINGS }, version: 2, snapshotAt: new Date(0) });
const text = (html: Iterable<string>) => [...html].join('');

test('a page holds its dashboard, its datasets and the engine, and no text of theirs ends an element', async () => {
  // Longer than what is written at once.
  const datasets = [dataset('sales', 200_000), dataset('staff', 1)];
  const { html, withheld } = composeDashboardHtml(await frame(), { datasets, withheld: null });
  const page = text(html);
  expect(withheld).toBe(null);

  const lines = page.split('\n');
  // Inside a JavaScript string the added backslashes change nothing, but the HTML parser no longer
  // sees a closing tag or a comment. The hash is taken from this escaped form, because a browser
  // compares it with the script as it stands in the page.
  const script = 'const text = "<\\/script><\\!--";';
  const hash = createHash('sha256').update(script).digest('base64');
  expect(lines.slice(0, 11)).toEqual([
    '<!doctype html>',
    '<html lang="ru">',
    '<head>',
    '<meta charset="utf-8" />',
    '<meta http-equiv="Content-Security-Policy" content="default-src &#39;none&#39;; ' +
      `script-src &#39;sha256-${hash}&#39; &#39;wasm-unsafe-eval&#39;; worker-src blob:; connect-src data: blob:; ` +
      'style-src &#39;unsafe-inline&#39;; img-src data: blob:; font-src data:; base-uri &#39;none&#39;; form-action &#39;none&#39;" />',
    '<meta name="viewport" content="width=device-width, initial-scale=1" />',
    '<title>&lt;/title&gt;&lt;/script&gt;&lt;/SCRIPT &gt;&lt;script&gt;alert(1)&lt;/script&gt;&lt;!-- \u2028 &amp; ' +
      '&quot;кавычки&quot; &#39;и&#39; 🧾</title>',
    '<style>a::after { content: "<\\/style>"; }</style>',
    '</head>',
    '<body>',
    '<div id="root"></div>',
  ]);
  // Each block must fill exactly one line and hold no "<" in its content, so the JSON has to
  // escape that character. A line that doesn't match becomes an empty list and fails the
  // comparisons below.
  const blocks = lines.slice(11, -3).map((line) => /^<script type="(\S+)" id="(\S+)">([^<]*)<\/script>$/.exec(line));
  const [payload, ...blobs] = blocks.map((block) => block?.slice(1) ?? []);
  expect(payload?.slice(0, 2)).toEqual(['application/json', 'orvanta-export']);
  const entry = { version: 3, title: ENDINGS, columns: datasets[0]?.columns };
  // Parsing must give back the original texts, which shows that the escaping loses nothing.
  expect(JSON.parse(payload?.[2] ?? '')).toEqual({
    spec: { text: ENDINGS },
    version: 2,
    snapshotAt: '1970-01-01T00:00:00.000Z',
    datasets: [
      { id: 'sales', ...entry, table: 'dataset_0', element: 'orvanta-dataset-0' },
      { id: 'staff', ...entry, table: 'dataset_1', element: 'orvanta-dataset-1' },
    ],
    withheld: null,
  });
  // Encodes the bytes in one go. A page that encodes in pieces matches only if no piece but the
  // last needs padding.
  const base64 = (bytes: Uint8Array) => Buffer.from(bytes).toString('base64');
  expect(blobs).toEqual(
    [
      ['orvanta-engine-worker', base64(assets.engineWorkerGz)],
      ['orvanta-engine-wasm', base64(assets.engineWasmGz)],
      ...datasets.map(({ bytes }, index) => [`orvanta-dataset-${index}`, base64(bytes)]),
    ].map((blob) => ['application/octet-stream', ...blob]),
  );
  expect(lines.slice(-3)).toEqual([`<script type="module">${script}</script>`, '</body>', '</html>']);
});

test('a page never grows beyond its limit: rows that would carry it there stay out, and the engine with them', async () => {
  const page = await frame();
  const datasets = [dataset('sales', 10_000)];
  // Measured in bytes, as the limit is: Cyrillic letters take two each, so the string's length
  // would be too small.
  const length = Buffer.byteLength(text(composeDashboardHtml(page, { datasets, withheld: null }).html));
  const outcomes = Array.from({ length: 400 }, (_, more) => {
    // Limits run from 200 bytes below the full page to 199 above it; at index 200 the page fits
    // exactly.
    const limit = length - 200 + more;
    const { html, withheld } = composeDashboardHtml(page, { datasets, withheld: null }, limit);
    const made = text(html);
    expect(Buffer.byteLength(made)).toBeLessThanOrEqual(limit);
    expect(made.includes('orvanta-engine-wasm')).toBe(withheld === null);
    return withheld;
  });
  // Only the two ends are fixed: too tight at first, everything in at last. In between, the size
  // and engine checks hold for every limit.
  expect([outcomes[0], outcomes.at(-1)]).toEqual(['too_large', null]);
});
