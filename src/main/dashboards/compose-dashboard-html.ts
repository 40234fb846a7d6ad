/*
 * Builds one HTML page that holds everything a dashboard needs: its record as JSON, the viewer's
 * script and styles and, when rows go along, the engine and the datasets as base64. `pageFrame`
 * comes first and makes what no row can change; `datasetBudget` and `composeDashboardHtml` both
 * take that frame. `shell` puts a page together as a list of pieces, which `byteLength` measures
 * and `written` turns into text, so the size is known before any base64 is made. When rows are
 * withheld, absent or too large, the same frame yields a page that gives the reason instead.
 */
import { createHash } from 'node:crypto';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { escapeHtml } from '../../shared/escape-html.ts';
import {
  HTML_EXPORT_ENGINE_WASM_ID,
  HTML_EXPORT_ENGINE_WORKER_ID,
  HTML_EXPORT_MAX_BYTES,
  HTML_EXPORT_PAYLOAD_ID,
  type HtmlExportDataset,
  type HtmlExportPayload,
  VIEWER_FILES,
  type WithheldRows,
} from '../../shared/html-export.ts';
import type { DatasetSnapshot } from '../server/library/box-dataset-snapshots.ts';
import { jsonPieces } from '../server/sync/json-pieces.ts';

/** Of the tags around a block of base64. */
const BLOB_OVERHEAD = 96;
/** Base64 writes three bytes as four characters: cut here, the pieces join to one text. */
const PIECE_BYTES = 3 << 16;

/**
 * The keys follow `VIEWER_FILES`, so a key added there is a type error in `readViewerAssets` until
 * it is read too.
 */
export type ViewerAssets = {
  readonly [File in keyof typeof VIEWER_FILES]: File extends 'js' | 'css' ? string : Uint8Array;
};

/**
 * The four files are read side by side, and one failed read rejects the whole.
 */
export async function readViewerAssets(folder: string): Promise<ViewerAssets> {
  const at = (file: keyof typeof VIEWER_FILES) => join(folder, VIEWER_FILES[file]);
  const [js, css, engineWorkerGz, engineWasmGz] = await Promise.all([
    readFile(at('js'), 'utf8'),
    readFile(at('css'), 'utf8'),
    readFile(at('engineWorkerGz')),
    readFile(at('engineWasmGz')),
  ]);
  return { js, css, engineWorkerGz, engineWasmGz };
}

interface PageInput {
  readonly assets: ViewerAssets;
  readonly title: string;
  readonly spec: unknown;
  readonly version: number;
  readonly snapshotAt: Date;
}

/** The page without what depends on its rows. */
export interface PageFrame extends Pick<PageInput, 'assets' | 'version' | 'snapshotAt'> {
  /** Up to the end of the dashboard's record. */
  readonly opening: readonly string[];
  readonly closing: string;
}

/** Text as it stands; bytes that are written as base64. */
type Piece = string | Uint8Array;

/**
 * A reason in `withheld` wins over `datasets`: the rows are then left out even if some are given.
 */
interface Rows {
  readonly datasets: readonly DatasetSnapshot[];
  readonly withheld: WithheldRows | null;
}

/**
 * The opening stops inside an unfinished JSON object, right after the value of `spec`. `shell` has
 * to add the other fields and the closing brace.
 */
export async function pageFrame({ assets, title, spec, version, snapshotAt }: PageInput): Promise<PageFrame> {
  // Escaped once and used twice: the policy's hash must be of exactly the text between the script
  // tags, or the browser refuses to run it. Even a line break added around `script` below would
  // break the match.
  const script = scriptSafe(assets.js);
  const head = [
    '<!doctype html>',
    '<html lang="ru">',
    '<head>',
    '<meta charset="utf-8" />',
    `<meta http-equiv="Content-Security-Policy" content="${escapeHtml(htmlExportCsp(script))}" />`,
    '<meta name="viewport" content="width=device-width, initial-scale=1" />',
    `<title>${escapeHtml(title)}</title>`,
    `<style>${styleSafe(assets.css)}</style>`,
    '</head>',
    '<body>',
    '<div id="root"></div>',
    `<script type="application/json" id="${HTML_EXPORT_PAYLOAD_ID}">{"spec":`,
  ].join('\n');
  const opening = [head];
  // Escaping piece by piece is sound because `jsonSafe` looks for a single character, which no
  // border between pieces can split.
  for await (const piece of jsonPieces(spec)) opening.push(jsonSafe(piece));
  const closing = [`<script type="module">${script}</script>`, '</body>', '</html>'].join('\n');
  return { assets, version, snapshotAt, opening, closing };
}

/** How many bytes of the datasets' files still fit the page. */
export function datasetBudget(frame: PageFrame, maxBytes = HTML_EXPORT_MAX_BYTES): number {
  // Measured with a reason but without dataset entries, so titles and columns are not counted
  // here. `composeDashboardHtml` measures the finished page for that.
  const page = byteLength(withoutRows(frame, 'too_large'));
  const { engineWorkerGz, engineWasmGz } = frame.assets;
  const engine = base64Length(engineWorkerGz) + base64Length(engineWasmGz) + 2 * BLOB_OVERHEAD;
  // Three bytes take four characters: 4000 free characters leave room for 3000 bytes. The result
  // is 0 when the page and the engine fill the limit by themselves.
  return Math.max(0, Math.floor(((maxBytes - page - engine) * 3) / 4));
}

/** The page as pieces of text, made while they are written: as one text it would hold the process up. */
export function composeDashboardHtml(
  frame: PageFrame,
  { datasets, withheld }: Rows,
  maxBytes = HTML_EXPORT_MAX_BYTES,
): { readonly html: Iterable<string>; readonly withheld: WithheldRows | null } {
  // `html` comes from a generator, so it can be gone through only once.
  const without = (why: WithheldRows) => ({ html: written(withoutRows(frame, why)), withheld: why });
  if (withheld) return without(withheld);
  if (datasets.length === 0) return without('no_datasets');
  // The budget is in bytes before base64, so the 96 characters of tags around each dataset count
  // as 72.
  const share = datasets.reduce((sum, { bytes }) => sum + bytes.length + (BLOB_OVERHEAD * 3) / 4, 0);
  // A cheap check that spares building a page whose rows can't fit.
  if (share > datasetBudget(frame, maxBytes)) return without('too_large');

  // `element` must equal the id of the dataset's block below; both are made from the same index,
  // so the order of `datasets` must not change in between.
  const entries = datasets.map(
    ({ id, version, title, columns }, index): HtmlExportDataset => ({
      id,
      version,
      title,
      columns,
      table: `dataset_${index}`,
      element: `orvanta-dataset-${index}`,
    }),
  );
  const page = shell(frame, { datasets: entries, withheld: null }, [
    [HTML_EXPORT_ENGINE_WORKER_ID, frame.assets.engineWorkerGz],
    [HTML_EXPORT_ENGINE_WASM_ID, frame.assets.engineWasmGz],
    ...datasets.map(({ bytes }, index) => [`orvanta-dataset-${index}`, bytes] as const),
  ]);
  // The exact size decides, as the budget left out the datasets' titles and columns and the
  // rounding of base64.
  return byteLength(page) > maxBytes ? without('too_large') : { html: written(page), withheld: null };
}

/**
 * With no blobs given, the engine is left out as well.
 */
const withoutRows = (frame: PageFrame, withheld: WithheldRows) => shell(frame, { datasets: [], withheld }, []);

function shell(
  { opening, version, snapshotAt, closing }: PageFrame,
  rows: Pick<HtmlExportPayload, 'datasets' | 'withheld'>,
  blobs: readonly (readonly [id: string, bytes: Uint8Array])[],
): Piece[] {
  const { datasets, withheld } = rows;
  // `spec` is missing because the frame's opening has already written it.
  const rest: Omit<HtmlExportPayload, 'spec'> = { version, snapshotAt: snapshotAt.toISOString(), datasets, withheld };
  // `slice(1)` takes the opening brace off the second object: `{"spec":…` followed by `,` and
  // `"version":1,…}` reads as one record.
  return [
    ...opening,
    `,${jsonSafe(JSON.stringify(rest).slice(1))}</script>\n`,
    ...blobs.flatMap(([id, bytes]) => [`<script type="application/octet-stream" id="${id}">`, bytes, '</script>\n']),
    closing,
  ];
}

function* written(page: readonly Piece[]): Generator<string> {
  for (const piece of page) {
    if (typeof piece === 'string') yield piece;
    else {
      // A view of the same memory, not a copy. The offset and length matter because the array may
      // cover only a part of its buffer.
      const bytes = Buffer.from(piece.buffer, piece.byteOffset, piece.byteLength);
      // Each full step turns 196608 bytes into 262144 characters without padding; only the last
      // piece may end in `=`.
      for (let at = 0; at < bytes.length; at += PIECE_BYTES) yield bytes.toString('base64', at, at + PIECE_BYTES);
    }
  }
}

/**
 * Counts UTF-8 bytes, not characters: a Cyrillic letter counts as two.
 */
function byteLength(page: readonly Piece[]): number {
  return page.reduce(
    (sum, piece) => sum + (typeof piece === 'string' ? Buffer.byteLength(piece) : base64Length(piece)),
    0,
  );
}

/**
 * Padding included: 3 bytes give 4 characters, 4 bytes give 8, none give 0.
 */
const base64Length = ({ length }: Uint8Array) => Math.ceil(length / 3) * 4;

/** Admits no script but the viewer's own, and no address but those of what the page holds. */
function htmlExportCsp(script: string): string {
  const hash = createHash('sha256').update(script).digest('base64');
  return [
    "default-src 'none'",
    `script-src 'sha256-${hash}' 'wasm-unsafe-eval'`,
    'worker-src blob:',
    'connect-src data: blob:',
    "style-src 'unsafe-inline'",
    'img-src data: blob:',
    'font-src data:',
    "base-uri 'none'",
    "form-action 'none'",
  ].join('; ');
}

// Nothing within an element may end it early.
const scriptSafe = (script: string) => script.replace(/<\/script/gi, '<\\/script').replaceAll('<!--', '<\\!--');
const styleSafe = (style: string) => style.replace(/<\/style/gi, '<\\/style');
const jsonSafe = (json: string) => json.replaceAll('<', '\\u003c');
