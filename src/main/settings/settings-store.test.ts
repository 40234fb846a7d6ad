/*
 * Runs the settings store against real files in temporary folders. The tests cover how updates
 * merge with what is stored, how each stored value is read, and what happens to a file that is
 * damaged or can't be read. `settingsFile` gives each case its own folder, store and collected log
 * lines, so no case sees another's file.
 */
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { createLogger } from '../log/create-logger.ts';
import { createSettingsStore } from './settings-store.ts';

function settingsFile(contents?: string) {
  const folder = mkdtempSync(join(tmpdir(), 'orvanta-settings-'));
  const file = join(folder, 'settings.json');
  // Without an argument there is no file at all, whereas an empty text makes an empty file, which
  // the store treats as damaged.
  if (contents !== undefined) writeFileSync(file, contents);
  const log: string[] = [];
  const store = createSettingsStore({ file, logger: createLogger('test', (line) => log.push(line)) });
  return { folder, file, log, store };
}

test('one setting changes and the others stay; a setting made undefined is gone', () => {
  const { file, store } = settingsFile();
  expect(store.read()).toEqual({});
  store.update({ serverUrl: 'https://box.example', recentServers: ['https://box.example'], zoomLevel: -1.5 });
  store.update({ theme: 'dark' });
  // The undefined value overrides the stored -1.5 in the merge, and `JSON.stringify` then leaves
  // the key out.
  store.update({ zoomLevel: undefined });
  expect(readFileSync(file, 'utf8')).toBe(`{
  "serverUrl": "https://box.example",
  "recentServers": [
    "https://box.example"
  ],
  "theme": "dark"
}
`);
});

/**
 * Complete on purpose: one row below adds an unknown field, which is dropped, and another takes
 * `release` away, which loses the whole receiver.
 */
const receiver = { dsn: 'https://key@errors.example/1', telemetryEnabled: true, environment: 'test', release: '1' };

test.each([
  [{ theme: 'sepia', unknown: 1 }, { theme: 'system' }],
  [
    { serverUrl: 'any text', recentServers: ['a', 1, null, 'b'] },
    { serverUrl: 'any text', recentServers: ['a', 'b'] },
  ],
  [{ serverUrl: 1, recentServers: 'a', backgroundHintShown: 'true', blender: [] }, {}],
  [{ telemetry: { ...receiver, acceptedDocumentMimes: [] } }, { telemetry: receiver }],
  [{ telemetry: { ...receiver, release: undefined } }, {}],
  [{ lastAccount: 'a/b', sharedLayoutOwner: 'x'.repeat(129) }, {}],
  [{ lastAccount: 'a_B-1' }, { lastAccount: 'a_B-1' }],
  [{ blender: { enabled: 1, executable: 7 } }, { blender: { enabled: false, executable: null } }],
  [{ zoomLevel: 3.5 }, {}],
  [{ zoomLevel: 0.3 }, {}],
  [{ zoomLevel: '1' }, {}],
])('%j reads as %j', (stored, settings) => {
  // Strict, so that a rejected setting has to be absent as a key and not merely undefined.
  expect(settingsFile(JSON.stringify(stored)).store.read()).toStrictEqual(settings);
});

test.each(['{"serverUrl": "https://bo', '["https://box.example"]', ''])(
  'a damaged file %j is set aside whole, with a warning, before the first change',
  (damaged) => {
    const { folder, file, log, store } = settingsFile(damaged);
    expect(store.read()).toEqual({});
    // Reading alone must leave the damaged file where it is; only the update moves it.
    expect(readFileSync(file, 'utf8')).toBe(damaged);

    expect(store.update({ theme: 'dark' })).toEqual({ theme: 'dark' });

    // A single warning in all, so the earlier `read` logged nothing.
    expect(log.map((line) => JSON.parse(line).level)).toEqual(['warn']);
    // If no file was set aside, the empty name makes the path the folder itself, and reading that
    // fails the test.
    const aside = readdirSync(folder).find((name) => name.startsWith('settings.json.damaged-')) ?? '';
    expect(readFileSync(join(folder, aside), 'utf8')).toBe(damaged);
    expect(store.read()).toEqual({ theme: 'dark' });
  },
);

test('a file that can not be read is not replaced', () => {
  const { folder, file, store } = settingsFile();
  // A folder in the file's place makes reading fail in a way other than absence.
  mkdirSync(file);
  expect(store.read()).toEqual({});
  expect(() => store.update({ theme: 'dark' })).toThrow();
  expect(readdirSync(folder)).toEqual(['settings.json']);
});
