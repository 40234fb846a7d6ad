import { mkdirSync, mkdtempSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { createFakeDesktop } from '../../platform/fake/fake-desktop.ts';
import { refusal, success } from '../../shared/result.ts';
import { createOpenedFilesFolder, openedFileName, openLibraryFile } from './open-library-file.ts';

const FILE_ID = `fil_${'a'.repeat(32)}`;

function openLibrary(name: string) {
  const { opener, asked } = createFakeDesktop();
  const content = async () => success({ name, bytes: Buffer.from('text') });
  const log: unknown[] = [];
  const logger = { warn: (...given: unknown[]) => void log.push(given) };
  return { asked, log, deps: { content, cacheFolder: createOpenedFilesFolder(tmpdir), opener, logger } };
}

test('a file is opened as a private copy, and again in the same place', async () => {
  const { deps, asked } = openLibrary('Отчёт: план.docx');
  const opened = await openLibraryFile(deps, FILE_ID, 'open');
  if (!opened.ok) throw new Error(opened.reason);
  expect(opened.value.endsWith(join(FILE_ID, 'Отчёт_ план.docx'))).toBe(true);
  expect(readFileSync(opened.value, 'utf8')).toBe('text');
  expect(statSync(opened.value).mode & 0o777).toBe(0o600);
  expect(statSync(join(opened.value, '..')).mode & 0o777).toBe(0o700);
  expect(await openLibraryFile(deps, FILE_ID, 'reveal')).toEqual(opened);
  expect(asked).toEqual([
    ['opener.openFile', opened.value],
    ['opener.showInFolder', opened.value],
  ]);
});

test('what the person has changed in a copy is still there when the file is opened again', async () => {
  const { deps } = openLibrary('план.docx');
  const opened = await openLibraryFile(deps, FILE_ID, 'open');
  if (!opened.ok) throw new Error(opened.reason);
  writeFileSync(opened.value, 'hours of work');
  expect(await openLibraryFile(deps, FILE_ID, 'open')).toEqual(opened);
  const folder = join(opened.value, '..');
  const contents = readdirSync(folder).map((name) => readFileSync(join(folder, name), 'utf8'));
  expect(contents.toSorted()).toEqual(['hours of work', 'text']);
});

test.each(['report.EXE', 'report.exe . ', 'a.sh'])('%j is shown, never started', async (name) => {
  const { deps, asked } = openLibrary(name);
  expect(await openLibraryFile(deps, FILE_ID, 'open')).toEqual(refusal('runnable'));
  expect(asked).toEqual([]);
  expect(await openLibraryFile(deps, FILE_ID, 'reveal')).toMatchObject({ ok: true });
});

test('each failure has its reason', async () => {
  const { deps } = openLibrary('a.txt');
  expect(await openLibraryFile(deps, '../fil', 'open')).toEqual(refusal('not_found'));
  const lost = { ...deps, content: async () => refusal('unreachable') };
  expect(await openLibraryFile(lost, FILE_ID, 'open')).toEqual(refusal('unreachable'));
  const openFile = () => Promise.reject(new Error('No application'));
  expect(await openLibraryFile({ ...deps, opener: { ...deps.opener, openFile } }, FILE_ID, 'open')).toEqual(
    refusal('no_app'),
  );
});

test('a temporary folder that could not be made is tried anew', async () => {
  const temporary = join(mkdtempSync(join(tmpdir(), 'files-')), 'full');
  const cacheFolder = createOpenedFilesFolder(() => temporary);
  const { deps, log } = openLibrary('Зарплаты.txt');
  expect(await openLibraryFile({ ...deps, cacheFolder }, FILE_ID, 'open')).toEqual(refusal('not_written'));
  // The log keeps the cause, but not the file's name.
  expect(log).toEqual([[expect.any(String), { code: 'ENOENT', name: 'Error' }]]);
  mkdirSync(temporary);
  expect(await openLibraryFile({ ...deps, cacheFolder }, FILE_ID, 'open')).toMatchObject({ ok: true });
});

test.each([
  ['con.txt', '_con.txt'],
  ['LPT1', '_LPT1'],
  ['..\\..//x?.pdf', '_..__x_.pdf'],
  ['...', 'file'],
  ['.bashrc', 'bashrc'],
  ['console.log', 'console.log'],
])('%j lies on the disk as %j', (name, file) => {
  expect(openedFileName(name)).toBe(file);
});

test('a long name keeps its kind', () => {
  const name = openedFileName(`${'ж'.repeat(250)}.docx`);
  expect(Buffer.byteLength(name)).toBeLessThan(240);
  expect(name.endsWith('ж.docx')).toBe(true);
});
