import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { createInterface } from 'node:readline';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { Bridge } from '../src/bridge/bridge.ts';
import { chatInEngine } from './chat-in-engine.ts';
import type { RunningApp } from './launch-app.ts';
import { type OwnServer, startOwnServer } from './own-server.ts';

declare const orvanta: Bridge;

const PATIENCE = { timeout: 15_000, interval: 100 };
const dataFolder = mkdtempSync(join(tmpdir(), 'orvanta-documents-'));
const said: string[] = [];
let server: OwnServer;
let app: RunningApp;
let office: ChildProcess;

const start = async () => {
  app = await server.launch({ dataFolder });
  await app.signIn(server.accounts[0]);
};

beforeAll(async () => {
  // What `npm run office` runs, on copies of the samples.
  office = spawn(process.execPath, [resolve(import.meta.dirname, '../scripts/office.mjs')], {
    env: { ...process.env, ORVANTA_DATA_DIR: dataFolder },
    stdio: ['pipe', 'pipe', 'inherit'],
  });
  createInterface({ input: office.stdout! }).on('line', (line) => said.push(line));
  // The agent repeats what the programs answer.
  server = await startOwnServer({ examples: true, settings: { wordMs: 5 } });
  await start();
});
afterAll(async () => {
  office.stdin?.end('quit\n');
  await once(office, 'exit');
  await app.quit();
  await server.dispose();
  rmSync(dataFolder, { recursive: true, force: true });
});

const type = (line: string) => office.stdin?.write(`${line}\n`);
const connected = (times: number) =>
  expect.poll(() => said.filter((line) => line === 'PowerPoint is connected to Orvanta.').length, PATIENCE).toBe(times);

/** Has the agent call a tool, and gives what it answered. */
async function call(tool: string, args: object = {}): Promise<string> {
  await app.say(`вызови ${tool} ${JSON.stringify(args)}`);
  await app.stop.waitFor();
  await app.stop.waitFor({ state: 'detached' });
  return (await chatInEngine(app.page)).lastText;
}

test('the agent sees what is open, until the person closes it, and again after a restart', async () => {
  await connected(1);
  expect(await call('hub_document_status')).toContain('Договор.docx');
  expect(await call('hub_presentation_status')).toContain('Экскурсии.pptx');
  type('close Экскурсии.pptx');
  expect(await call('hub_presentation_status')).not.toContain('Экскурсии.pptx');
  await app.quit();
  await start();
  await connected(2);
  expect(await call('hub_document_status')).toContain('Договор.docx');
});

test('a slide that the agent makes comes back as a picture', async () => {
  type(`open ${join(dataFolder, 'sample-documents/Экскурсии.pptx')}`);
  await expect.poll(() => said.filter((line) => line.includes('Экскурсии.pptx')).length, PATIENCE).toBeGreaterThan(1);
  const [documentId] = /doc-\d+/.exec(await call('hub_presentation_status')) ?? [];
  const operations = [
    { op: 'add_slide', layout: 'Title, Content' },
    { op: 'set_text', slideId: 260, shapeId: 2, text: 'План на зиму' },
  ];
  expect(await call('hub_presentation_edit', { documentId, undoLabel: 'план', operations })).toContain('applied');
  await app.page.getByRole('button', { name: /^Модель:/ }).click();
  await app.page.getByText('Пробная модель с картинками').click();
  expect(await call('hub_presentation_slide_image', { documentId, slideId: 260 })).toContain('1280×720 pixels');
  const [{ state }] = (await chatInEngine(app.page)).calls as unknown as [{ readonly state: object }];
  expect(state).toMatchObject({ attachments: [{ mime: 'image/png' }] });
});

test('a picture of the chat’s folder stands on a slide, and one from elsewhere doesn’t', async () => {
  const { folder } = await chatInEngine(app.page);
  const picture = await app.page.screenshot({ clip: { x: 0, y: 0, width: 40, height: 20 } });
  writeFileSync(join(folder, 'логотип.png'), picture);
  writeFileSync(join(dataFolder, 'чужая.png'), picture);
  symlinkSync(join(dataFolder, 'чужая.png'), join(folder, 'ссылка.png'));
  const [documentId] = /doc-\d+/.exec(await call('hub_presentation_status')) ?? [];
  const place = { documentId, slideId: 260, left: 30, top: 40, alt: 'Логотип', undoLabel: 'логотип' };
  expect(await call('presentation_add_picture', { ...place, path: 'логотип.png' })).toContain('applied');
  expect(await call('hub_presentation_read', { documentId, fromSlide: 5 })).toContain('"kind":"picture"');
  expect(await call('presentation_add_picture', { ...place, path: 'ссылка.png' })).toContain('only files Orvanta made');
});

test('filled cells are replaced once the person agrees, and come back on undo; a cell link shows them', async () => {
  const status = await call('hub_spreadsheet_status');
  const [documentId] = /doc-\d+/.exec(status) ?? [];
  const batch = {
    documentId,
    undoLabel: 'чайники',
    operations: [{ op: 'write', sheet: 'Продажи', at: 'C2', rows: [[20]] }],
  };
  const total = async () =>
    /"a":"C7","v":(\d+)/.exec(await call('hub_spreadsheet_read', { documentId, sheet: 'Продажи' }))?.[1];
  expect(await call('hub_spreadsheet_edit', batch)).toContain('needs_confirmation');
  expect(await total()).toBe('79');
  const confirmed = call('hub_spreadsheet_edit_confirmed', batch);
  const question = app.page.getByRole('alertdialog');
  await question.waitFor();
  await question.getByRole('button', { name: 'Разрешить', exact: true }).click();
  expect(await confirmed).toContain('"status":"applied"');
  expect(await total()).toBe('85');
  expect(await call('hub_spreadsheet_undo', { documentId })).toContain('"status":"undone"');
  expect(await total()).toBe('79');

  const show = (range: string) =>
    app.page.evaluate((place) => orvanta.office.goToCell(place), { book: 'Продажи.xlsx', sheet: 'Ставки', range });
  expect(await show('B2')).toEqual({ ok: true, value: null });
  expect(await call('hub_spreadsheet_status')).toContain('"selection":{"sheet":"Ставки","range":"B2"}');
  type('close Продажи.xlsx');
  await expect
    .poll(() => show('B2'), PATIENCE)
    .toMatchObject({
      reason: 'Книга «Продажи.xlsx» сейчас не открыта в Excel или Excel не подключён.',
    });
});
