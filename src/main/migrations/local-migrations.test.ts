/*
 * Runs the program's migrations on real temporary folders and checks what is left on disk.
 * dataFolder plants the files of an older state and returns helpers to migrate, read and compare
 * them. The tests cover a fresh folder, the handing of old shared stores to one account, damaged
 * and newer data, and a step that fails halfway. What they share is a demand for restraint: data
 * that can't be understood stays as it was or is kept aside, and a finished step is not run again.
 */
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { expect, test } from 'vitest';
import { accountPaths } from '../data-folder/account-paths.ts';
import { createLogger } from '../log/create-logger.ts';
import { createSettingsStore } from '../settings/settings-store.ts';
import { LOCAL_MIGRATIONS } from './local-migrations.ts';
import { type LocalMigration, runLocalMigrations } from './run-local-migrations.ts';
import { claimSharedLayout, recordedSharedLayoutOwner } from './shared-layout.ts';

/**
 * Log lines are dropped; these tests look at files and outcomes.
 */
const logger = createLogger('test', () => {});

/**
 * Each key is a path inside the new folder, and missing parent folders are made. A string is
 * written as it stands, which lets a test plant broken JSON; other values are turned into JSON.
 */
function dataFolder(files: Readonly<Record<string, unknown>> = {}) {
  const folder = mkdtempSync(join(tmpdir(), 'orvanta-data-'));
  for (const [name, contents] of Object.entries(files)) {
    mkdirSync(dirname(join(folder, name)), { recursive: true });
    writeFileSync(join(folder, name), typeof contents === 'string' ? contents : JSON.stringify(contents));
  }
  const settings = createSettingsStore({ file: join(folder, 'settings.json'), logger });
  return {
    folder,
    settings,
    read: (name: string) => readFileSync(join(folder, name), 'utf8'),
    // Takes the program's own steps unless a test brings its own.
    migrate: (migrations = LOCAL_MIGRATIONS) => runLocalMigrations(folder, migrations, logger),
    /** Each file with its contents and the moment of its last change. */
    everything: () =>
      readdirSync(folder, { recursive: true, withFileTypes: true })
        .filter((entry) => entry.isFile())
        .map((entry) => join(entry.parentPath, entry.name))
        .map((path) => [path, readFileSync(path, 'utf8'), statSync(path).mtimeMs]),
  };
}

test('a fresh data folder has nothing to bring up to date, and no account shares it', async () => {
  const data = dataFolder();
  // A folder without a version note counts as version 0.
  expect(await data.migrate()).toEqual({ kind: 'applied', from: 0, to: 5 });
  // The note is the one thing that is written: a fresh folder gets no empty stores and no record
  // of a shared layout.
  expect(readdirSync(data.folder)).toEqual(['local-migrations.json']);
  expect(data.read('local-migrations.json')).toBe('{"version":5}\n');

  // With no old stores there is nothing to own, so even the first account gets null and its stores
  // go under accounts/me.
  const owner = claimSharedLayout(data.folder, 'me', data.settings);
  expect(owner).toBeNull();
  expect(accountPaths(data.folder, 'me', owner).forks).toBe(join(data.folder, 'accounts', 'me', 'forks.json'));
});

test('the stores from before accounts had folders go to the first account that signs in, for good', async () => {
  // An old store lies directly in the data folder and not under an account.
  const data = dataFolder({ 'thread-ledger.json': [], 'settings.json': { theme: 'dark' } });
  await data.migrate();
  // Migrating alone names no owner; that waits for the first claim.
  expect(recordedSharedLayoutOwner(data.folder, data.settings)).toBeNull();

  expect(claimSharedLayout(data.folder, 'first', data.settings)).toBe('first');
  // The later account is told who the owner is, and the claim does not move to it.
  expect(claimSharedLayout(data.folder, 'second', data.settings)).toBe('first');
  // The owner is noted in two places, the settings and shared-layout.json. The rest of this test
  // relies on either one being enough.
  expect(data.settings.read()).toEqual({ theme: 'dark', sharedLayoutOwner: 'first' });
  expect(data.read('shared-layout.json')).toBe('{"sharedLayout":true,"owner":"first"}\n');
  expect(accountPaths(data.folder, 'first', 'first').threadLedger).toBe(join(data.folder, 'thread-ledger.json'));

  // Cuts the layout file short. The owner must still be found, now from the settings.
  writeFileSync(join(data.folder, 'shared-layout.json'), '{"shared');
  expect(recordedSharedLayoutOwner(data.folder, data.settings)).toBe('first');
  expect(claimSharedLayout(data.folder, 'second', data.settings)).toBe('first');
  // With settings that know nothing, the answer can only come from the layout file, so the claim
  // just above has mended it.
  expect(recordedSharedLayoutOwner(data.folder, { read: () => ({}) })).toBe('first');
});

// The ids stand for a path that climbs out, a nested path, an empty name and one of 129
// characters, which is too long.
test.each(['../me', 'a/b', '', 'x'.repeat(129)])('no path is made from the account id %j', (id) => {
  const data = dataFolder({ 'shared-layout.json': { sharedLayout: true } });
  expect(() => accountPaths(data.folder, id, id)).toThrow('Account id is not usable as a directory name');
  expect(() => claimSharedLayout(data.folder, id, data.settings)).toThrow('Account id is not usable');
  // The refusal comes before anything is written: the file still names no owner.
  expect(data.read('shared-layout.json')).toBe('{"sharedLayout":true}');
});

test('the stores of every account come up to date; what is damaged stays', async () => {
  // Tasks meant to run once that are done or missed are to be removed. The two in live must stay:
  // one is still active, and the other repeats, so its 'done' does not finish it.
  const finished = { id: 'a', schedule: { kind: 'once' }, status: 'done' };
  const missed = { id: 'b', schedule: { kind: 'once' }, status: 'missed' };
  const live = [
    { id: 'c', schedule: { kind: 'once' }, status: 'active' },
    { id: 'd', schedule: { kind: 'cron' }, status: 'done' },
  ];
  // One folder holds every case: shared stores at the top, an old account, a damaged one, an
  // account without a task file, and a plain file where an account folder would be. The last must
  // not stop the run.
  const data = dataFolder({
    'thread-ledger.json': [],
    'scheduled-tasks.json': { schemaVersion: 2, tasks: [finished, ...live], note: 'kept' },
    'accounts/old/browser-agent-sites.json': {
      version: 1,
      sites: ['a.example', 'A.example', 'b example', 7, 'a.example', 'b.example:8080', '[::1]'],
    },
    'accounts/old/scheduled-tasks.json': { schemaVersion: 1, tasks: [missed, ...live] },
    'accounts/damaged/browser-agent-sites.json': '{"version":1,"sites":["a.exa',
    'accounts/damaged/scheduled-tasks.json': '{"schemaVersion":1,"ta',
    'accounts/empty/forks.json': [],
    'accounts/not-a-folder': '',
  });

  expect(await data.migrate()).toEqual({ kind: 'applied', from: 0, to: 5 });

  const indented = (value: unknown) => `${JSON.stringify(value, null, 2)}\n`;
  // This file had schemaVersion 2 already and is still cleared of the finished task, while its
  // additional field survives.
  expect(data.read('scheduled-tasks.json')).toBe(indented({ schemaVersion: 2, tasks: live, note: 'kept' }));
  expect(data.read('accounts/old/scheduled-tasks.json')).toBe(indented({ schemaVersion: 2, tasks: live }));
  // An account without a task file gets an empty one.
  expect(data.read('accounts/empty/scheduled-tasks.json')).toBe(indented({ schemaVersion: 2, tasks: [] }));
  // Of seven entries two are left, now written as origins. The entry with a space, the number and
  // the one with a port are gone, and a.example appears once.
  expect(data.read('accounts/old/browser-agent-sites.json')).toBe(
    '{"version":2,"sites":["https://a.example","https://[::1]"]}\n',
  );
  // Broken files are left byte for byte, yet the outcome above is still 'applied'.
  expect(data.read('accounts/damaged/scheduled-tasks.json')).toBe('{"schemaVersion":1,"ta');
  expect(data.read('accounts/damaged/browser-agent-sites.json')).toBe('{"version":1,"sites":["a.exa');

  // The snapshot includes the time of each file's last change, so writing the same contents again
  // would also be noticed.
  const before = data.everything();
  expect(await data.migrate()).toEqual({ kind: 'applied', from: 5, to: 5 });
  expect(data.everything()).toEqual(before);
});

test('data of a newer version, or of one that can not be read, is left exactly as it is', async () => {
  const files = { 'thread-ledger.json': [], 'accounts/me/forks.json': [] };
  const newer = dataFolder({ ...files, 'local-migrations.json': { version: 6 } });
  // Makes a folder where the version file should be, so that reading it fails for a reason other
  // than its absence.
  const unknown = dataFolder({ ...files, 'local-migrations.json/in-the-way': '' });
  const before = [newer.everything(), unknown.everything()];

  expect(await newer.migrate()).toEqual({ kind: 'newer', found: 6, known: 5 });
  // Step 0 stands for reading the note, before the first real step, whose id is 1.
  expect(await unknown.migrate()).toMatchObject({ kind: 'failed', step: 0, name: 'read-version-file', version: 0 });
  expect([newer.everything(), unknown.everything()]).toEqual(before);
});

// The rows are an empty file, text that is not JSON, and JSON with a version below zero.
test.each(['', 'abc', { version: -1 }])(
  'a damaged note of the version, such as %j, locks nobody out',
  async (damaged) => {
    const data = dataFolder({ 'accounts/me/forks.json': [], 'local-migrations.json': damaged });
    // An unreadable note counts as version 0, so all the steps run again, and they must bear that
    // on data that is already up to date.
    expect(await data.migrate()).toEqual({ kind: 'applied', from: 0, to: 5 });
    expect(data.read('local-migrations.json')).toBe('{"version":5}\n');
    // Found by the start of its name, as the test does not fix how it ends. Its contents must be
    // those of the damaged note.
    const aside = readdirSync(data.folder).find((name) => name.startsWith('local-migrations.json.damaged'));
    expect(data.read(aside!)).toBe(typeof damaged === 'string' ? damaged : JSON.stringify(damaged));
  },
);

test('a step that failed is tried again at the next start, those before it are not', async () => {
  const data = dataFolder();
  const runs: string[] = [];
  // Stands for a full disk; it is cleared between the two runs to let the second step succeed.
  let full = true;
  const migrations: readonly LocalMigration[] = [
    { id: 1, name: 'first', run: () => void runs.push('first') },
    {
      id: 2,
      name: 'second',
      async run() {
        runs.push('second');
        if (full) throw new Error('disk full');
      },
    },
  ];

  // The outcome names step 2 as failed but version 1 as reached: the first step was recorded
  // before the second began.
  expect(await data.migrate(migrations)).toMatchObject({ kind: 'failed', step: 2, name: 'second', version: 1 });
  full = false;
  expect(await data.migrate(migrations)).toEqual({ kind: 'applied', from: 1, to: 2 });
  // The first step ran once in two starts, and the second ran twice.
  expect(runs).toEqual(['first', 'second', 'second']);
});
