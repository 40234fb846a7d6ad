/*
 * Drives `openLibraryFile` against real folders in the system's temporary directory, with a fake
 * desktop that records what it was asked to show and a content function that answers from memory.
 * The copies come from the real `createLibraryCopies`, so what one call leaves on the disk decides
 * what the next one answers, and the steps within a test can't be reordered freely. The last two
 * tests check `openedFileName` alone.
 */
import {
  existsSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { createFakeDesktop } from '../../platform/fake/fake-desktop.ts';
import { refusal, success } from '../../shared/result.ts';
import { createLibraryCopies } from './library-copies.ts';
import { openedFileName, openLibraryFile } from './open-library-file.ts';

const FILE_ID = `fil_${'a'.repeat(32)}`;

/**
 * The `opened` folder itself doesn't exist yet: placing the first copy has to make it, and a test
 * can put something else in its place.
 */
const newFolder = () => join(mkdtempSync(join(tmpdir(), 'files-')), 'opened');

function openLibrary(name: string, folder = newFolder()) {
  const { opener, asked } = createFakeDesktop();
  const content = async () => success({ name, bytes: Buffer.from('text') });
  const log: unknown[] = [];
  const logger = { warn: (...given: unknown[]) => void log.push(given) };
  return { asked, log, deps: { content, copies: createLibraryCopies(folder), opener, logger } };
}

test('a file is opened as a private copy, and again in the same place', async () => {
  const { deps, asked } = openLibrary('Отчёт: план.docx');
  const opened = await openLibraryFile(deps, FILE_ID, 'open');
  if (!opened.ok) throw new Error(opened.reason);
  expect(opened.value.endsWith(join(FILE_ID, 'Отчёт_ план.docx'))).toBe(true);
  expect(readFileSync(opened.value, 'utf8')).toBe('text');
  expect(statSync(opened.value).mode & 0o777).toBe(0o600);
  expect(statSync(join(opened.value, '..')).mode & 0o777).toBe(0o700);
  // The bytes are the same, so the second call finds the copy known as stored and gives its path
  // again. Equality with `opened` also shows that no `changed` is reported.
  expect(await openLibraryFile(deps, FILE_ID, 'reveal')).toEqual(opened);
  expect(asked).toEqual([
    ['opener.openFile', opened.value],
    ['opener.showInFolder', opened.value],
  ]);
});

test('work in a copy is opened again, also after a restart, with what the server has beside it', async () => {
  const folder = newFolder();
  const { deps } = openLibrary('план.docx', folder);
  const opened = await openLibraryFile(deps, FILE_ID, 'open');
  if (!opened.ok) throw new Error(opened.reason);
  writeFileSync(opened.value, 'hours of work');
  // A second instance on the same folder acts as the restart: it remembers nothing, so only the
  // marks on the disk tell it which contents the server has had.
  const copies = createLibraryCopies(folder);
  const server = (text: string) => ({
    ...deps,
    copies,
    content: async () => success({ name: 'план.docx', bytes: Buffer.from(text) }),
  });
  // The first round puts `text` beside the person's copy. The second finds that neighbour
  // unchanged since it was stored and overwrites it with `newer`, so no second neighbour numbered
  // 2 appears.
  for (const text of ['text', 'newer']) {
    expect(await openLibraryFile(server(text), FILE_ID, 'open')).toEqual({ ...opened, changed: 'beside' });
    expect(readFileSync(opened.value, 'utf8')).toBe('hours of work');
    expect(readFileSync(join(opened.value, '../С сервера — план.docx'), 'utf8')).toBe(text);
  }
  // An office program that has it open.
  writeFileSync(join(opened.value, '../.~lock.план.docx#'), 'Анна');
  // What the person has made of it.
  writeFileSync(join(opened.value, '../план.PDF'), 'exported');
  // Three files here aren't taken for the person's copy: the lock file begins with a dot, the PDF
  // has no name mark, and the neighbour holds contents that the server has.
  const lost = { ...deps, copies, content: async () => refusal('unreachable') };
  expect(await openLibraryFile(lost, FILE_ID, 'open')).toEqual({ ...opened, changed: 'alone' });

  // Once the server has it, the copy is one like any other.
  await copies.noteStored(FILE_ID, Buffer.from('hours of work'));
  // Only the PDF still differs from what is stored, and it isn't a copy, so there is nothing to
  // fall back on and the refusal comes through.
  expect(await openLibraryFile(lost, FILE_ID, 'open')).toEqual(refusal('unreachable'));
  expect(await openLibraryFile(server('newest'), FILE_ID, 'open')).toEqual(opened);
  expect(readFileSync(opened.value, 'utf8')).toBe('newest');
});

test('of copies that lie unused for long, only those with work in them stay', async () => {
  const folder = newFolder();
  const place = async (letter: string) => {
    const fileId = `fil_${letter.repeat(32)}`;
    const { path } = await createLibraryCopies(folder).place(fileId, 'план.docx', Buffer.from('text'));
    return path;
  };
  const [unused, worked, exported] = [await place('b'), await place('c'), await place('e')];
  writeFileSync(worked, 'hours of work');
  // This file was never placed and has no name mark, yet it keeps the folder: the tidying looks at
  // all changed files, not just at copies.
  writeFileSync(join(exported, '../план.pdf'), 'exported');
  // Age is read from the folder, not from the file in it. This has to follow the writes above,
  // since adding a file renews the folder's time.
  for (const path of [unused, worked, exported]) utimesSync(join(path, '..'), 0, 0);
  // Each `place` here has its own instance, and an instance tidies once, before its first copy.
  // This call therefore does the removing that is checked below.
  const recent = await place('d');
  await expect.poll(() => existsSync(unused)).toBe(false);
  expect([worked, exported, recent].map((path) => existsSync(path))).toEqual([true, true, true]);
  // A mark whose file id has no folder left is removed in the same pass.
  expect(readdirSync(join(folder, 'stored')).some((mark) => mark.includes('bbb'))).toBe(false);
});

// The second name ends in blanks and a dot; they are stripped before the extension is compared,
// which leaves `report.exe`.
test.each(['report.EXE', 'report.exe . ', 'a.sh'])('%j is shown, never started', async (name) => {
  const { deps, asked } = openLibrary(name);
  expect(await openLibraryFile(deps, FILE_ID, 'open')).toEqual(refusal('runnable'));
  expect(asked).toEqual([]);
  expect(await openLibraryFile(deps, FILE_ID, 'reveal')).toMatchObject({ ok: true });
});

test('each failure has its reason', async () => {
  const { deps } = openLibrary('a.txt');
  expect(await openLibraryFile(deps, '../fil', 'open')).toEqual(refusal('not_found'));
  // Nothing was placed in this folder before, so there is no changed copy to offer and the reason
  // for the failed fetch stands.
  const lost = { ...deps, content: async () => refusal('unreachable') };
  expect(await openLibraryFile(lost, FILE_ID, 'open')).toEqual(refusal('unreachable'));
  const openFile = () => Promise.reject(new Error('No application'));
  expect(await openLibraryFile({ ...deps, opener: { ...deps.opener, openFile } }, FILE_ID, 'open')).toEqual(
    refusal('no_app'),
  );
});

test('a copy that could not be written is tried anew', async () => {
  const folder = newFolder();
  const { deps, log } = openLibrary('Зарплаты.txt', folder);
  // A plain file where the root folder should be makes writing fail. The search for a changed copy
  // fails there too, and that second fault must not replace the first reason.
  writeFileSync(folder, '');
  expect(await openLibraryFile(deps, FILE_ID, 'open')).toEqual(refusal('not_written'));
  // The log keeps the cause, but not the file's name.
  expect(log).toEqual([[expect.any(String), { code: 'ENOTDIR', name: 'Error' }]]);
  rmSync(folder);
  expect(await openLibraryFile(deps, FILE_ID, 'open')).toMatchObject({ ok: true });
});

// In the third row the separators and the question mark first become underscores, giving
// `.._..__x_.pdf`; then the leading dots go. Three dots alone leave nothing, so the fallback name
// is used.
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

// The limit counts bytes: 250 of these letters take 500 in UTF-8. The cut must fall before the
// extension and not inside a letter.
test('a long name keeps its kind', () => {
  const name = openedFileName(`${'ж'.repeat(250)}.docx`);
  expect(Buffer.byteLength(name)).toBeLessThan(240);
  expect(name.endsWith('ж.docx')).toBe(true);
});
