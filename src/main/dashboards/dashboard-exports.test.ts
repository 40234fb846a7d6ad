/*
 * Runs the real exports on a fake desktop and a temporary folder, then looks at the outcome, the
 * dialogs asked for, the log and the files on disk. `beforeEach` builds everything anew, with
 * callbacks that read the variables below only when they are called. A test therefore steers the
 * server's answer, the loading and the drawing by assigning `snapshots`, `loads` and `drawn`
 * before it saves. Paths put into `dialogAnswers` are the person's choices, used up one per
 * dialog.
 */
import { mkdir, mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { MAX_ARTIFACT_BODY_BYTES } from '../../dashboard-spec/vocabulary.ts';
import type { SaveDialog } from '../../platform/dialogs/dialogs.ts';
import { createFakeDesktop, type FakeDesktop } from '../../platform/fake/fake-desktop.ts';
import { createFakePage, type FakePage } from '../../platform/fake/fake-window.ts';
import type { PageOptions } from '../../platform/page.ts';
import { VIEWER_FILES } from '../../shared/html-export.ts';
import { refusal } from '../../shared/result.ts';
import { createSaveDialog } from '../files/save-dialog.ts';
import { createLogger } from '../log/create-logger.ts';
import type { BoxArtifacts } from '../server/library/box-artifacts.ts';
import { type DatasetSnapshots, SnapshotsUnavailable } from '../server/library/box-dataset-snapshots.ts';
import { createDashboardExports, type DashboardExports } from './dashboard-exports.ts';

/**
 * It shows no figures, so it is valid without `sliceResults`. The colon and the slash in its title
 * can't stay in the file name, which a test below checks.
 */
const NOTE = { title: 'План: июнь/июль', blocks: [{ id: 'n', kind: 'note', text: 'Без чисел' }] };
const total = {
  dataset: { id: 'ds', version: 1 },
  columns: [{ id: 'sum', title: 'sum', role: 'measure', semantic: { t: 'number' } }],
  rows: [[5]],
  truncated: false,
};
/**
 * The title consists of dots only and leaves nothing for a file name, so the general name
 * `Дашборд` is offered.
 */
const SPEC = {
  version: 2,
  title: '...',
  datasets: [{ id: 'ds', version: 1 }],
  slices: { total: { dataset: 'ds', measures: [{ id: 'sum', agg: 'sum', column: 'Сумма' }] } },
  blocks: [{ id: 'total', kind: 'number', title: 'Всего', value: 'total' }],
  sliceResults: { slices: { total } },
};
/**
 * The letter takes two bytes in UTF-8, so half as many letters fill the limit, and the rest of the
 * dashboard goes beyond it.
 */
const LONG = 'я'.repeat(MAX_ARTIFACT_BODY_BYTES / 2);
const SNAPSHOT = { id: 'ds', version: 1, title: 'Продажи', columns: [], bytes: Buffer.from('rows') };

let folder: string;
let desktop: FakeDesktop;
let log: string[];
/**
 * Null means that the server must not be asked: the callback below then throws.
 */
let snapshots: (() => Promise<DatasetSnapshots>) | null;
let loads: boolean;
/**
 * A promise that never settles keeps the printing under way.
 */
let drawn: boolean | Promise<boolean>;
let onPdfBegun: (savingId: string) => void;
let exports: DashboardExports;
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'exports-'));
  const viewerFolder = join(folder, 'viewer');
  await mkdir(viewerFolder);
  // Each file holds just its own name, which is enough because the page is put together but never
  // run.
  for (const file of Object.values(VIEWER_FILES)) await writeFile(join(viewerFolder, file), file);
  desktop = createFakeDesktop({ folder });
  log = [];
  snapshots = null;
  loads = true;
  drawn = true;
  onPdfBegun = () => {};
  const logger = createLogger('test', (line) => log.push(line));
  exports = createDashboardExports({
    save: createSaveDialog({ desktop, logger, window: () => null }),
    openPrintPage() {
      const page = createFakePage(desktop.asked, { origin: 'https://orvanta.app' } as PageOptions);
      const lost = { page, reason: 'killed', exitCode: 9 } as const;
      // Put off until the page has been returned, so that whoever opened it can listen before it
      // loads or is lost.
      queueMicrotask(loads ? page.raise.loaded : () => desktop.application.raise.pageGone(lost));
      pages.push(page);
      return Object.assign(page, { call: async () => drawn });
    },
    onPageGone: desktop.application.onPageGone,
    // Wrapped, since tests assign `onPdfBegun` after the exports are made; passed directly, the
    // first empty function would stay in use.
    onPdfBegun: (savingId) => onPdfBegun(savingId),
    viewerFolder,
    async snapshots() {
      if (!snapshots) throw new Error('The server was asked');
      return snapshots();
    },
    logger,
  });
});
// `pages` is one list for the whole run, so it is emptied here or the next test would count these
// pages too.
afterEach(async () => {
  pages.length = 0;
  await rm(folder, { recursive: true });
});
const pages: FakePage[] = [];

const artifacts = (recordsXlsx: BoxArtifacts['recordsXlsx']) => ({ recordsXlsx }) as BoxArtifacts;
/** The file name that the last dialog has offered. */
const proposed = () =>
  desktop.asked
    .flatMap(([method, dialog]) => (method === 'dialogs.save' ? [basename((dialog as SaveDialog).proposed)] : []))
    .at(-1);

// The sixth case is too long in the dashboard itself, not in its results, whose own length is
// allowed for in the next test.
test.each<[what: string, change: object]>([
  ['version 0', { version: 0 }],
  ['a version beyond the last', { version: 1_000_001 }],
  ['half a version', { version: 2.5 }],
  ['no dashboard', { spec: null }],
  ['a dashboard that is too long', { spec: { ...NOTE, label: LONG } }],
  ['one that is too long beside its results', { spec: { ...SPEC, label: LONG } }],
  ['one without its results', { spec: { ...SPEC, sliceResults: undefined } }],
  ['results of another form', { spec: { ...SPEC, sliceResults: { slices: { total: { ...total, rows: [5] } } } } }],
])('what can’t be saved is refused before the person is asked for a file: %s', async (_, change) => {
  const request = { spec: NOTE, version: 1, artifactId: null, mode: 'aggregates', ...change };
  expect(await exports.picturePdfs.save(request)).toEqual({ state: 'failed' });
  expect(await exports.saveDashboardHtml(request)).toEqual({ state: 'failed' });
  // A valid dashboard with an unknown `mode`, which has to be refused as well.
  expect(await exports.saveDashboardHtml({ ...request, spec: NOTE, version: 1, mode: 'all' })).toEqual({
    state: 'failed',
  });
  expect(desktop.asked).toEqual([]);
  // One line for each of the three refusals.
  expect(log).toHaveLength(3);
});

test('a dashboard whose results are longer than itself may be is saved', async () => {
  // Up to 10,000 letters in each of 300 rows, at two bytes a letter, make as much as 6 MB of
  // results.
  const rows = Array.from({ length: 300 }, () => [LONG.slice(0, 10_000)]);
  const spec = { ...SPEC, sliceResults: { slices: { total: { ...total, rows } } } };
  // No answer was put in for the dialog, so it counts as cancelled. Being asked at all shows that
  // the request was accepted.
  expect(await exports.picturePdfs.save({ spec, version: 1 })).toEqual({ state: 'cancelled' });
  expect(proposed()).toBe('Дашборд.pdf');
});

test('a dashboard is printed from a page of its own, which goes away however that ends', async () => {
  const path = join(folder, 'План.pdf');
  // An older file stands at the path to show that a failed print leaves it as it was.
  await writeFile(path, 'older');
  // Each of the three attempts asks for a file and uses up one answer.
  desktop.dialogAnswers.push(path, path, path);
  loads = false;
  expect(await exports.picturePdfs.save({ spec: NOTE, version: 2 })).toEqual({ state: 'failed' });
  expect(log.join()).toContain('The print page is gone: killed');
  loads = true;
  drawn = false;
  expect(await exports.picturePdfs.save({ spec: NOTE, version: 2 })).toEqual({ state: 'failed' });
  expect(log.join()).toContain('The print page did not draw the picture');
  expect(await readFile(path, 'utf8')).toBe('older');
  drawn = true;
  expect(await exports.picturePdfs.save({ spec: NOTE, version: 2 })).toEqual({ state: 'saved', path });
  expect(await readFile(path, 'utf8')).toBe('%PDF-1.7');
  expect(proposed()).toBe('План июнь июль.pdf');
  expect(pages.map(({ destroyed }) => destroyed)).toEqual([true, true, true]);
});

// `exports` is read inside functions because this table is built before `beforeEach` has assigned
// it.
test.each<[how: string, end: (savingId: string) => void, outcome: object]>([
  ['the person stops it', (savingId) => exports.picturePdfs.stop(savingId), { state: 'cancelled' }],
  [
    'the person signs out',
    () => exports.picturePdfs.stopAll(),
    { state: 'failed', reason: expect.stringContaining('Вы вышли') },
  ],
])('a long dashboard is printed until %s, and then neither file nor page is left', async (_, end, outcome) => {
  desktop.dialogAnswers.push(join(folder, 'Долгий.pdf'));
  drawn = new Promise(() => {});
  const begun: string[] = [];
  onPdfBegun = (savingId) => begun.push(savingId);
  const saving = exports.picturePdfs.save({ spec: NOTE, version: 1, savingId: 'long' });
  // Waits until the printing has begun, so that the stop meets a save under way and not one still
  // at its dialog.
  await expect.poll(() => begun).toEqual(['long']);
  // An id that belongs to no saving must leave this one running.
  exports.picturePdfs.stop('another');
  expect(pages.map(({ destroyed }) => destroyed)).toEqual([false]);
  end('long');
  expect(await saving).toEqual(outcome);
  expect(pages.map(({ destroyed }) => destroyed)).toEqual([true]);
  // Only the viewer's folder is left, so no half-written file stays behind under any name.
  expect(await readdir(folder)).toEqual(['viewer']);
});

const allowed = { rowsAllowed: true, datasets: [] };
// Columns: the reason expected in the page, changes to the request, and the server's answer. A
// null answer also proves that the server isn't asked, as happens when the rows aren't requested
// or the dashboard has no `artifactId`.
test.each<[withheld: string | null, request: object, answer: DatasetSnapshots | null]>([
  [null, {}, { ...allowed, datasets: [SNAPSHOT] }],
  ['requested', { mode: 'aggregates' }, null],
  ['no_datasets', { artifactId: null }, null],
  ['no_datasets', {}, allowed],
  ['too_large', {}, { ...allowed, tooLarge: true }],
  ['not_allowed', {}, { rowsAllowed: false, datasets: [] }],
  ['forbidden', {}, { rowsAllowed: false, deniedByAdmin: true, datasets: [] }],
])('a page is saved with its rows, or tells why it has none: %s, %j', async (withheld, request, answer) => {
  const path = join(folder, 'План.html');
  desktop.dialogAnswers.push(path);
  snapshots = answer && (async () => answer);
  const outcome = await exports.saveDashboardHtml({
    spec: NOTE,
    version: 1,
    artifactId: 'a',
    mode: 'rows',
    ...request,
  });
  expect(outcome).toEqual({ state: 'saved', path, withheld });
  const page = await readFile(path, 'utf8');
  // `withheld` is the last field of the record, so the brace and the closing tag follow it
  // directly. Null is written without quotation marks, a reason with them.
  expect(page).toContain(`"withheld":${JSON.stringify(withheld)}}</script>`);
  // The text `rows` becomes `cm93cw==`, which may be in the page only if nothing was withheld.
  expect(page.includes(Buffer.from('rows').toString('base64'))).toBe(withheld === null);
});

test('a page whose rows can’t be asked for isn’t written', async () => {
  desktop.dialogAnswers.push(join(folder, 'План.html'));
  // Unlike a refusal, which still gives a page without rows, a failed request ends the save and
  // advises the person to save without them.
  snapshots = () => Promise.reject(new SnapshotsUnavailable('away'));
  const request = { spec: NOTE, version: 1, artifactId: 'a', mode: 'rows' };
  const failed = { state: 'failed', reason: expect.stringContaining('сохраните файл без строк') };
  expect(await exports.saveDashboardHtml(request)).toEqual(failed);
  expect(await readdir(folder)).toEqual(['viewer']);
});

test('records are saved as the server’s workbook, or its refusal is told', async () => {
  const path = join(folder, 'Записи.xlsx');
  desktop.dialogAnswers.push(path, path);
  const request = { artifactId: 'a', version: 1, block: 'b', title: 'т'.repeat(300) };
  const forbidden = artifacts(async () => refusal('forbidden'));
  expect(await exports.saveRecordsXlsx(request, forbidden)).toEqual({ state: 'refused', reason: 'forbidden' });
  expect(await readdir(folder)).toEqual(['viewer']);

  const asked: unknown[] = [];
  const server = artifacts(async (question) => {
    asked.push(question);
    return { ok: true, bytes: Buffer.from('PK') };
  });
  // A title that isn't text doesn't fail the request; the name is then made from a general word.
  expect(await exports.saveRecordsXlsx({ ...request, title: 5 }, server)).toEqual({ state: 'saved', path });
  expect(await readFile(path, 'utf8')).toBe('PK');
  expect(proposed()).toBe('Записи — записи.xlsx');
  // The title isn't sent to the server, and the fields that the request left out arrive as empty
  // lists and null.
  expect(asked).toEqual([{ artifactId: 'a', version: 1, block: 'b', points: [], where: [], order: null }]);

  const before = desktop.asked.length;
  expect(await exports.saveRecordsXlsx({ ...request, version: 0 }, server)).toEqual({ state: 'failed' });
  // The number of dialogs hasn't grown, so the bad version was refused before the person was
  // asked.
  expect(desktop.asked).toHaveLength(before);
});
