/*
 * Runs `browseFiles` on real files in a temporary folder, with a fake dialog in place of the drawn
 * one. `browse` plays the person: it hands out the planned wishes one by one and records each
 * listing, complaint and question in a single list. The tests compare the chosen paths, relative
 * to the folder, and that record.
 */
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { FileBrowserRequest, FileBrowserTexts, FileBrowserWish, ShownFolder } from '../drawing/file-browser.ts';
import { browseFiles } from './browse-files.ts';
import type { DrawnDialog } from './drawn-dialog.ts';

/**
 * Made anew for each test, so that a folder one of them creates does not turn up in another's
 * listing.
 */
let folder: string;
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'browse-'));
  await mkdir(join(folder, 'Отчёты'));
  await writeFile(join(folder, 'Отчёты', 'старый.md'), '');
  await writeFile(join(folder, 'файл 10.txt'), '');
  await writeFile(join(folder, 'файл 9.txt'), '');
  await writeFile(join(folder, '.скрытый'), '');
});
afterEach(() => rm(folder, { recursive: true }));

const texts = { language: 'ru', notFound: 'not found', unreadable: 'unreadable' } as FileBrowserTexts;
/**
 * The ending is sent with every wish, but the expected results show it only when saving to a name
 * such as "Версия 2.0", which becomes "Версия 2.0.md".
 */
const accept = (...names: string[]): FileBrowserWish => ({ kind: 'accept', names, extension: 'md' });

/** A person with a plan: their wishes in order, and whether they replace files. */
async function browse(pick: FileBrowserRequest['pick'], wishes: FileBrowserWish[], replaces = false, start = folder) {
  const seen: string[] = [];
  const answers: Record<string, (argument: never) => unknown> = {
    // A plan that has run out cancels. This ends the browsing after a complaint or a refused
    // replacement, and is why those rows expect null.
    nextWish: () => wishes.shift() ?? { kind: 'cancel' },
    // An empty folder is recorded as an empty string, which is what the row with the new folder
    // expects.
    show: ({ entries }: ShownFolder) => seen.push(entries.map(({ name }) => name).join(', ')),
    complain: (text: string) => seen.push(text),
    // For "Отчёты/старый" the question names just "старый.md", without its folder.
    confirmReplacing: (name: string) => {
      seen.push(`replace ${name}?`);
      return replaces;
    },
  };
  // A method with no answer above gives undefined instead of failing.
  const call = async (method: string, argument?: unknown) => answers[method]?.(argument as never);
  const chosen = await browseFiles({ call } as unknown as DrawnDialog<never>, { pick, texts }, start);
  // The extra 1 cuts off the separator after the folder. The first listing is returned apart, so
  // `seen` holds only what followed the wishes.
  return { chosen: chosen?.map((path) => path.slice(folder.length + 1)) ?? null, seen: seen.slice(1), first: seen[0] };
}

// Compared as plain text, "файл 10.txt" would come before "файл 9.txt", since 1 sorts before 9.
test('shows folders first and names as people count them, without hidden files', async () => {
  expect((await browse('file', [])).first).toBe('Отчёты, файл 9.txt, файл 10.txt');
});

// Neither of the last two parts of the path exists, so the start has to climb two levels.
test('starts in the nearest folder above one that is not there', async () => {
  const { chosen, first } = await browse('save', [accept('чат')], false, join(folder, 'Загрузки', 'Orvanta'));
  expect(first).toBe('Отчёты, файл 9.txt, файл 10.txt');
  expect(chosen).toEqual(['чат.md']);
});

// Each row holds a title, the arguments for `browse`, the chosen paths and what was seen after the
// first listing.
test.each<[string, Parameters<typeof browse>, string[] | null, string[]]>([
  ['several files', ['files', [accept('файл 9.txt', 'файл 10.txt')]], ['файл 9.txt', 'файл 10.txt'], []],
  [
    'a folder on the way to a file',
    ['file', [accept('Отчёты'), accept('старый.md')]],
    ['Отчёты/старый.md'],
    ['старый.md'],
  ],
  ['a typed path', ['file', [accept('./Отчёты/../.скрытый')]], ['.скрытый'], []],
  ['a file that is not there', ['file', [accept('нет.txt')]], null, ['not found']],
  ['the folder that is shown', ['folder', [{ kind: 'go', folder: 'Отчёты' }, accept()]], ['Отчёты'], ['старый.md']],
  ['a file where a folder is wanted', ['folder', [accept('файл 9.txt')]], null, ['not found']],
  ['a new folder', ['folder', [{ kind: 'make-folder', name: 'Новая' }, accept()]], ['Новая'], ['']],
  ['a new name without its ending', ['save', [accept('Версия 2.0')]], ['Версия 2.0.md'], []],
  ['a folder that does not exist', ['save', [accept('нет/чат')]], null, ['not found']],
  ['an existing file, kept', ['save', [accept('Отчёты/старый')]], null, ['replace старый.md?']],
  ['an existing file, replaced', ['save', [accept('файл 9.txt')], true], ['файл 9.txt'], ['replace файл 9.txt?']],
])('%s', async (_, plan, chosen, seen) => {
  // `first` is left out of the comparison, but both arrays must match in full, so an unexpected
  // complaint fails the row.
  expect(await browse(...plan)).toMatchObject({ chosen, seen });
});
