/*
 * Follows the settings store through a file that was cut off in the middle: the defaults are read,
 * the damaged text survives beside it, and a later update starts from nothing.
 */
import { mkdtempSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { createLogger } from '../log/create-logger.ts';
import { createSettingsStore } from './settings-store.ts';

test('a damaged file is set aside whole, with a warning, and the defaults are used', () => {
  const folder = mkdtempSync(join(tmpdir(), 'orvanta-settings-'));
  const file = join(folder, 'settings.json');
  const log: string[] = [];
  const store = createSettingsStore({ file, logger: createLogger('test', (line) => log.push(line)) });
  store.update({ serverUrl: 'https://box.example' });
  // The cut falls inside the address, so the JSON no longer parses.
  const half = readFileSync(file, 'utf8').slice(0, 20);
  writeFileSync(file, half);

  expect(store.read()).toEqual({});
  // The read has already moved the damaged file away, so the old serverUrl doesn't come back.
  expect(store.update({ theme: 'dark' })).toEqual({ theme: 'dark' });

  // One warning for both calls, since the update finds no file to complain of.
  expect(log).toHaveLength(1);
  expect(JSON.parse(log[0] ?? '')).toMatchObject({ level: 'warn', module: 'test' });
  const aside = readdirSync(folder).find((name) => name.startsWith('settings.json.damaged-')) ?? '';
  expect(readFileSync(join(folder, aside), 'utf8')).toBe(half);
});
