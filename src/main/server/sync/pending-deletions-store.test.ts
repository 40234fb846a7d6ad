/*
 * Checks that the list of deletions and its file stay in step: what is read at the start, when the
 * file is rewritten, and what happens when writing or reading fails.
 */
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { createTestLog } from '../test-log.ts';
import { PendingDeletionsStore } from './pending-deletions-store.ts';

const newFile = () => join(mkdtempSync(join(tmpdir(), 'orvanta-deletions-')), 'pending-deletions.json');

test('deletions are on the disk as soon as they are known', () => {
  const file = newFile();
  writeFileSync(file, '["a",1,"a","b"]');
  // A leftover temporary file must not get in the way of later writes.
  writeFileSync(`${file}.tmp`, 'left by a crash');
  const { logger, lines } = createTestLog();
  const store = new PendingDeletionsStore(file, logger);
  expect(store.list()).toEqual(['a', 'b']);
  store.remember('a');
  store.forget('none');
  // Neither call changed the set, so the file still has its number and its repeated id. The next
  // real change writes the tidied list.
  expect(readFileSync(file, 'utf8')).toBe('["a",1,"a","b"]');

  store.remember('c');
  expect(readFileSync(file, 'utf8')).toBe('["a","b","c"]');
  expect(statSync(file).mode & 0o777).toBe(0o600);
  for (const id of store.list()) store.forget(id);
  expect(readFileSync(file, 'utf8')).toBe('[]');
  expect(lines).toEqual([]);
});

test('what couldn’t be written at once is written at the end', () => {
  // The path leads to a folder that doesn't exist yet, which makes the first write fail; the id
  // stays in memory until flush finds the folder made.
  const folder = join(newFile(), '..', 'missing');
  const file = join(folder, 'pending-deletions.json');
  const { logger, lines } = createTestLog();
  const store = new PendingDeletionsStore(file, logger);
  store.remember('a');
  expect(lines).toEqual([expect.stringMatching(/^pending-deletions.json: a not persisted: /)]);
  mkdirSync(folder);
  store.flush();
  expect(readFileSync(file, 'utf8')).toBe('["a"]');
});

test('a damaged file is told of and kept', () => {
  const file = newFile();
  writeFileSync(file, '["a"');
  const { logger, lines } = createTestLog();
  new PendingDeletionsStore(file, logger).remember('b');
  expect(lines).toEqual(['pending-deletions.json is unreadable; starting empty']);
  // The damaged file and the new one.
  expect(readdirSync(join(file, '..'))).toHaveLength(2);
});
