import { mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { OpenDialog, SaveDialog } from '../../platform/dialogs/dialogs.ts';
import { createFakeDesktop, type FakeDesktop } from '../../platform/fake/fake-desktop.ts';
import type { Window } from '../../platform/window.ts';
import { PICTURE_DATA_URL_LIMIT } from '../../shared/data-url.ts';
import { createLogger } from '../log/create-logger.ts';
import { createFileDialogs, type FileDialogs } from './file-dialogs.ts';

let folder: string;
let desktop: FakeDesktop;
let log: string[];
let fileDialogs: FileDialogs;
let mainWindow: Window | null;
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'saving-'));
  desktop = createFakeDesktop({ folder });
  log = [];
  mainWindow = null;
  const logger = createLogger('test', (line) => log.push(line));
  fileDialogs = createFileDialogs({ desktop, logger, window: () => mainWindow });
});
afterEach(async () => {
  vi.unstubAllEnvs();
  await rm(folder, { recursive: true });
});

const lastDialog = () => desktop.asked.at(-1)?.[1] as SaveDialog & OpenDialog;
const picture = (bytes: Uint8Array, type = 'image/png') =>
  `data:${type};base64,${Buffer.from(bytes).toString('base64')}`;

test('a chat is saved where the person says, byte for byte', async () => {
  // Longer than what is written at once, with a character of two units at every possible cut.
  const markdown = `# Отчёт\n${'🧾'.repeat(300_000)}я\ud83e`;
  const path = join(folder, 'Мой отчёт.md');
  await writeFile(path, 'older and '.repeat(1_000_000));
  desktop.dialogAnswers.push(path);
  mainWindow = {} as Window;
  expect(await fileDialogs.saveThreadMarkdown({ title: 'Отчёт: план/факт?', markdown })).toEqual({
    state: 'saved',
    path,
  });
  expect((await readFile(path)).equals(Buffer.from(markdown))).toBe(true);
  expect(lastDialog()).toEqual({
    title: 'Сохранить чат',
    proposed: join(folder, 'Отчёт план факт.md'),
    filters: [{ name: 'Markdown', extensions: ['md'] }],
    window: mainWindow,
  });
});

test('an empty chat is saved too; a cancelled dialog writes nothing', async () => {
  const path = join(folder, 'Чат.md');
  desktop.dialogAnswers.push(path);
  expect(await fileDialogs.saveThreadMarkdown({ title: '', markdown: '' })).toEqual({ state: 'saved', path });
  expect(await readFile(path, 'utf8')).toBe('');
  expect(await fileDialogs.saveThreadMarkdown({ title: '', markdown: 'x' })).toEqual({ state: 'cancelled' });
  expect(await readFile(path, 'utf8')).toBe('');
});

test('a preset is saved under the name that the page has made of its title', async () => {
  const path = join(folder, 'mine.json');
  desktop.dialogAnswers.push(path);
  expect(await fileDialogs.savePreset({ name: 'Отчёт  план.json', text: '{}\n' })).toEqual({ state: 'saved', path });
  expect(await readFile(path, 'utf8')).toBe('{}\n');
  expect(lastDialog().proposed).toBe(join(folder, 'Отчёт  план.json'));
});

test('a picture of any length arrives whole', async () => {
  const bytes = new Uint8Array(1_000_001).map((_, place) => place % 251);
  const path = join(folder, 'out.png');
  const whole = picture(bytes);
  const withBlank = `${whole.slice(0, 300_000)}\n${whole.slice(300_000)}`;
  for (const dataUrl of [whole, withBlank, picture(bytes.subarray(0, 3))]) {
    desktop.dialogAnswers.push(path);
    expect(await fileDialogs.saveChatImage({ filename: 'C:\\Снимки\\вид.PNG', dataUrl })).toEqual({
      state: 'saved',
      path,
    });
    const saved = await readFile(path);
    expect(saved.equals(bytes.subarray(0, saved.length))).toBe(true);
    expect([3, bytes.length]).toContain(saved.length);
  }
  expect(lastDialog()).toMatchObject({ proposed: join(folder, 'вид.PNG'), filters: [{ extensions: ['png'] }] });
});

const png = picture(Uint8Array.of(1));
test.each<[string, 'saveThreadMarkdown' | 'saveChatImage' | 'savePreset', unknown]>([
  ['text that is none', 'saveThreadMarkdown', { title: 'x', markdown: 7 }],
  ['too long a text', 'saveThreadMarkdown', { title: 'x', markdown: 'x'.repeat(50 * 1024 * 1024 + 1) }],
  ['a drawing with scripts', 'saveChatImage', { filename: 'x', dataUrl: picture(Uint8Array.of(1), 'image/svg+xml') }],
  ['an empty picture', 'saveChatImage', { filename: 'x', dataUrl: 'data:image/png;base64,' }],
  ['too long a picture', 'saveChatImage', { filename: 'x', dataUrl: png.padEnd(PICTURE_DATA_URL_LIMIT + 1) }],
  ['a broken picture', 'saveChatImage', { filename: 'x', dataUrl: `${png}${png.repeat(10_000)}` }],
  ['a preset under a path', 'savePreset', { name: '../preset.json', text: '{}' }],
])('%s is refused without a question', async (_, operation, request) => {
  expect(await fileDialogs[operation](request)).toEqual({ state: 'failed' });
  expect(desktop.asked).toEqual([]);
  expect(log.join()).toContain('Refused');
});

test('a failed write is told as failed, and the log keeps the person’s words out', async () => {
  desktop.dialogAnswers.push(join(folder, 'нет такой папки', 'Чат.md'));
  expect(await fileDialogs.saveThreadMarkdown({ title: '', markdown: 'x' })).toEqual({
    state: 'failed',
    reason: expect.stringContaining('не нашлись'),
  });
  expect(JSON.parse(log[0]!)).toMatchObject({
    message: 'Saving a thread as Markdown failed',
    code: 'ENOENT',
    name: 'Error',
  });
  expect(log[0]).not.toContain('нет такой папки');
});

test('folders and files are chosen by the person', async () => {
  desktop.dialogAnswers.push([folder], ['/new.docx']);
  expect(await fileDialogs.pickFolder()).toEqual({ kind: 'picked', path: folder });
  expect(lastDialog()).toEqual({ title: 'Рабочая папка чата', pick: 'folder' });
  expect(await fileDialogs.pickReplacement()).toBe('/new.docx');
  expect(lastDialog()).toEqual({ title: 'Новая версия файла', pick: 'file' });
  expect([await fileDialogs.pickFolder(), await fileDialogs.pickReplacement()]).toEqual([{ kind: 'cancelled' }, null]);

  desktop.dialogs.open = () => Promise.reject(new Error('no display'));
  expect(await fileDialogs.pickFolder()).toEqual({ kind: 'unavailable', detail: 'no display' });
  expect(await fileDialogs.pickReplacement()).toBeNull();
  expect(log).toHaveLength(2);
});

test('a script chooses in advance, but never in a packaged program', async () => {
  const file = join(folder, 'pick');
  vi.stubEnv('ORVANTA_STAND_FOLDER_PICK_FILE', file);
  vi.stubEnv('ORVANTA_STAND_FOLDER_PICK', '/from-variable');
  expect(await fileDialogs.pickFolder()).toEqual({ kind: 'picked', path: '/from-variable' });
  await writeFile(file, '\r\n  /from-file \r\n/other');
  expect(await fileDialogs.pickFolder()).toEqual({ kind: 'picked', path: '/from-file' });
  await writeFile(file, '\n\n\n');
  expect(await fileDialogs.pickFolder()).toEqual({ kind: 'cancelled' });
  vi.stubEnv('ORVANTA_STAND_FOLDER_PICK_FILE', folder);
  expect(await fileDialogs.pickFolder()).toMatchObject({
    kind: 'unavailable',
    detail: expect.stringContaining(folder),
  });
  expect(desktop.asked).toEqual([]);

  const packaged = createFakeDesktop({ packaged: true });
  packaged.dialogAnswers.push(['/chosen']);
  const logger = createLogger('test', (line) => log.push(line));
  const { pickFolder } = createFileDialogs({ desktop: packaged, logger, window: () => null });
  expect(await pickFolder()).toEqual({ kind: 'picked', path: '/chosen' });
});

test('the file manager shows folders, but neither files nor the engine’s workings', async () => {
  const inside = join(folder, 'accounts', 'anna', 'engine', 'work');
  await mkdir(inside, { recursive: true });
  await writeFile(join(inside, 'run.sh'), '');
  expect(await fileDialogs.revealPath(inside)).toEqual({ ok: true, value: null });
  expect(await fileDialogs.revealPath(join(inside, '..'))).toEqual({
    ok: false,
    reason: 'Engine workings are not a place to open',
  });
  expect(await fileDialogs.revealPath(join(inside, 'run.sh'))).toEqual({
    ok: false,
    reason: 'Path is not a directory',
  });
  expect(await fileDialogs.revealPath(join(inside, 'gone'))).toMatchObject({
    ok: false,
    reason: expect.stringContaining('не нашлись'),
  });
  expect(desktop.asked).toEqual([['opener.openFile', inside]]);
});
