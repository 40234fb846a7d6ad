/*
 * Runs the history reader and the seen record against real files, in a fresh temporary folder for
 * each test. The logger writes into an array, so a silent omission can be told from one with a
 * warning. One test reads the repository's own notes instead of the temporary folder.
 */
import { mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { ReleaseNote } from '../../shared/release-note.ts';
import { createLogger } from '../log/create-logger.ts';
import { RELEASE_NOTES_FOLDER, readReleaseHistory } from './read-release-history.ts';
import { createReleaseSeenStore } from './release-seen-store.ts';

let folder: string;
let log: string[];
/**
 * Created once, but the callback looks up log on each call, so lines land in the array that
 * beforeEach has just made.
 */
const logger = createLogger('test', (line) => log.push(line));
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'releases-'));
  log = [];
});
afterEach(() => rm(folder, { recursive: true }));

/**
 * Sorted because the notes are read in parallel and their warnings come in no fixed order.
 */
const messages = () => log.map((line) => JSON.parse(line).message as string).sort();
const noteOf = (version: string) => `# ${version}\n2026-01-01\n## Новое\n- Печать`;

test('the history is the newest first and leaves out what isn’t for people or can’t be read', async () => {
  // Only the first two notes are whole and published. The trial note and the README are skipped by
  // name, without a warning.
  for (const [name, text] of Object.entries({
    '1.9.0.app.md': noteOf('1.9.0'),
    '1.10.0.app.md': noteOf('1.10.0'),
    '1.2.0.app.md': noteOf('1.2.1'),
    '1.3.0.app.md': 'draft',
    '1.11.0-rc.1.app.md': noteOf('1.11.0'),
    'README.md': noteOf('9.0.0'),
  })) {
    await writeFile(join(folder, name), text);
  }
  // A folder named like a note passes the name filter, then fails when it is read as a file.
  await mkdir(join(folder, '1.4.0.app.md'));
  const history = await readReleaseHistory(folder, logger, true);
  expect(history.map(({ version }) => version)).toEqual(['1.10.0', '1.9.0']);
  expect(messages()).toEqual([
    'Release note could not be parsed',
    'Release note could not be read',
    'Release note version differs from its file name',
  ]);
});

test('only a packaged program misses its notes', async () => {
  expect(await readReleaseHistory(join(folder, 'gone'), logger, false)).toEqual([]);
  expect(messages()).toEqual([]);
  expect(await readReleaseHistory(join(folder, 'gone'), logger, true)).toEqual([]);
  expect(messages()).toEqual(['Release notes folder is missing from the packaged app']);
});

test('this version has its note', async () => {
  const root = join(import.meta.dirname, '../../..');
  const { version } = JSON.parse(await readFile(join(root, 'package.json'), 'utf8'));
  const [newest] = await readReleaseHistory(join(root, 'resources', RELEASE_NOTES_FOLDER), logger, true);
  // Ties package.json to the notes: raising the version without adding a note of that number fails
  // here, and a note that draws a warning fails the next line.
  expect(newest?.version).toBe(version);
  expect(messages()).toEqual([]);
});

const history = (version: string): ReleaseNote[] => [{ version, date: '2026-01-01', groups: [] }];

test('what the person has seen only moves forwards', async () => {
  // The folders above the file don't exist yet, so the first mark has to create them.
  const file = join(folder, 'accounts', 'anna', 'release-seen.json');
  const seen = createReleaseSeenStore(file, logger);
  seen.markNewest([]);
  expect(seen.read()).toBeNull();
  // Each pair is the version marked and the one recorded afterwards. 1.10.0 has to win over 1.5.0,
  // which it would lose if compared as text.
  for (const [version, recorded] of [
    ['1.5.0', '1.5.0'],
    ['1.4.0', '1.5.0'],
    ['1.10.0', '1.10.0'],
  ] as const) {
    seen.markNewest(history(version));
    expect(seen.read()).toBe(recorded);
  }
  expect(await readFile(file, 'utf8')).toBe('{"version":"1.10.0"}');
  expect(messages()).toEqual([]);
});

test('a damaged record counts as none and is replaced', async () => {
  const file = join(folder, 'release-seen.json');
  const seen = createReleaseSeenStore(file, logger);
  // Broken JSON and sound JSON without a real version fail at different steps, told apart by their
  // warnings.
  await writeFile(file, '{');
  expect(seen.read()).toBeNull();
  await writeFile(file, '{"version":"soon"}');
  expect(seen.read()).toBeNull();
  expect(log[0]).toContain('Release seen record is unreadable: ');
  expect(log[1]).toContain('Release seen record holds no version');
  seen.markNewest(history('1.0.0'));
  expect(seen.read()).toBe('1.0.0');
});

test('a record that can’t be written is told to the log alone', async () => {
  // A plain file where the folder should be makes the write fail; markNewest still has to return
  // normally.
  await writeFile(join(folder, 'accounts'), 'a file in the way');
  createReleaseSeenStore(join(folder, 'accounts', 'release-seen.json'), logger).markNewest(history('1.0.0'));
  expect(log.join()).toContain('Release seen record not persisted: ');
});
