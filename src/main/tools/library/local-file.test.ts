/*
 * Checks on a real folder which paths findLocalFile accepts and with what reason it refuses the
 * others, then that readShown reads a file only while it still matches the identity from the
 * search. Links, an oversized file and a named pipe are made on the disk, so the file system
 * itself takes part.
 */
import { execFileSync } from 'node:child_process';
import { mkdirSync, renameSync, symlinkSync, truncateSync, writeFileSync } from 'node:fs';
import { join, win32 } from 'node:path';
import { expect, test } from 'vitest';
import { FILE_MAX_BYTES } from '../../../contract/file-limits.ts';
import { temporaryFolder } from '../../engine/test-engine.ts';
import { findLocalFile, readShown } from './local-file.ts';

const REFUSALS = ['noFolder', 'badPath', 'outside', 'notFound', 'notAFile', 'empty', 'tooLarge', 'unreadable'] as const;
/**
 * Each refusal text is its own key, so a test sees by the reason which check has refused.
 */
const TEXTS = Object.fromEntries(REFUSALS.map((name) => [name, name])) as Record<(typeof REFUSALS)[number], string>;

/** A chat's folder behind a link, with a file, and others that only links lead to. */
function openFolder() {
  const [outside, real] = [temporaryFolder(), temporaryFolder()];
  const folder = join(outside, 'папка');
  symlinkSync(real, folder);
  mkdirSync(join(real, 'январь'));
  writeFileSync(join(real, 'январь', 'смета.csv'), 'а;б\n1;2\n');
  writeFileSync(join(real, 'пусто.csv'), '');
  writeFileSync(join(outside, 'тайна.csv'), 'пароль');
  symlinkSync(join(outside, 'тайна.csv'), join(real, 'ссылка.csv'));
  symlinkSync(outside, join(real, 'наружу'));
  // Leads to a file inside the folder, so it is accepted, unlike the two links above.
  symlinkSync(join(real, 'январь/смета.csv'), join(real, 'погода.csv'));
  // A link to itself, which can't be resolved.
  symlinkSync(join(real, 'круг'), join(real, 'круг'));
  for (const [name, size] of [
    ['полный.bin', FILE_MAX_BYTES],
    ['огромный.bin', FILE_MAX_BYTES + 1],
  ] as const) {
    writeFileSync(join(real, name), '');
    // Stretches the empty file to its size without writing that many bytes.
    truncateSync(join(real, name), size);
  }
  return { folder, real };
}

test('a file is found by any spelling, and told of by its real name and place', async () => {
  const { folder, real } = openFolder();
  const localPath = join(real, 'январь/смета.csv');
  for (const path of [
    'январь/смета.csv',
    'погода.csv',
    ' ./январь/../январь/смета.csv ',
    join(folder, 'январь/смета.csv'),
    localPath,
  ]) {
    // The 10 bytes are 6 for «а;б» with its line break, as each Cyrillic letter takes two, and 4
    // for the second line.
    expect(await findLocalFile(folder, path, TEXTS)).toMatchObject({
      value: { file: { name: 'смета.csv', sizeBytes: 10, localPath } },
    });
  }
  // Exactly FILE_MAX_BYTES is still allowed; one byte more is 'tooLarge' below.
  expect(await findLocalFile(folder, 'полный.bin', TEXTS)).toMatchObject({ ok: true });
});

test.each([
  [undefined, 'badPath'],
  ['  ', 'badPath'],
  ['a\0.csv', 'badPath'],
  ['.', 'outside'],
  ['../тайна.csv', 'outside'],
  ['/etc/passwd', 'outside'],
  ['ссылка.csv', 'outside'],
  ['наружу/тайна.csv', 'outside'],
  ['нет.csv', 'notFound'],
  ['пусто.csv/ещё.csv', 'notFound'],
  ['круг', 'unreadable'],
  ['январь', 'notAFile'],
  ['пусто.csv', 'empty'],
  ['огромный.bin', 'tooLarge'],
])('%j is refused as %s', async (path, reason) => {
  expect(await findLocalFile(openFolder().folder, path, TEXTS)).toEqual({ ok: false, reason });
});

test('a folder that is gone is none, and neither an endless path nor a hidden stream of Windows is a file', async () => {
  expect(await findLocalFile('/нет/такой', 'a.csv', TEXTS)).toEqual({ ok: false, reason: 'noFolder' });
  expect(await findLocalFile('/tmp', 'a'.repeat(4097), TEXTS)).toEqual({ ok: false, reason: 'badPath' });
  expect(await findLocalFile('папка', 'a.csv', TEXTS)).toEqual({ ok: false, reason: 'noFolder' });
  // Windows path rules are passed in, so the colon is refused on any system. The path is judged
  // before the folder, or this would be 'noFolder'.
  expect(await findLocalFile('C:\\Отчёты', 'a.csv:тайна', TEXTS, win32)).toEqual({ ok: false, reason: 'badPath' });
});

test('only the very file that was found is read', async () => {
  const { folder, real } = openFolder();
  const path = join(real, 'январь/смета.csv');
  const find = async () => {
    const found = await findLocalFile(folder, path, TEXTS);
    return found.ok ? found.value.identity : expect.fail(found.reason);
  };
  const identity = await find();
  expect(await readShown(path, identity)).toMatchObject({ value: new TextEncoder().encode('а;б\n1;2\n') });

  const changed = { ok: false, reason: 'changed' };
  // Appending keeps the file but changes its size.
  writeFileSync(path, '3;4\n', { flag: 'a' });
  expect(await readShown(path, identity)).toEqual(changed);
  const grown = await find();
  // The same text under the same path, but another file: equal content isn't enough.
  writeFileSync(`${path}.new`, 'а;б\n1;2\n3;4\n');
  renameSync(`${path}.new`, path);
  expect(await readShown(path, grown)).toEqual(changed);
  renameSync(path, `${path}.old`);
  expect(await readShown(path, grown)).toEqual({ ok: false, reason: 'unreadable' });
  // Opening a pipe to read normally waits for a writer, so this must be refused without hanging.
  execFileSync('mkfifo', [path]);
  expect(await readShown(path, grown)).toEqual(changed);
});
