/*
 * Checks the fork links through real files in temporary folders: what a second store reads back,
 * what becomes of a damaged file, and what holds when nothing can be written.
 */
import { mkdtempSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { createTestLog } from '../test-log.ts';
import { ForkStore } from './fork-store.ts';

const link = (forkedFromThreadId: string) => ({ forkedFromThreadId, forkedFromMessageId: 'm1' });

test('links outlive a restart, also those that this version can not read', () => {
  const folder = mkdtempSync(join(tmpdir(), 'orvanta-forks-'));
  const file = join(folder, 'forks.json');
  // The second entry is valid JSON but no whole link: it reads as null, yet the later writes must
  // carry it along.
  writeFileSync(file, JSON.stringify({ old: link('origin'), odd: { forkedFromThreadId: 7 } }));
  const { logger, lines } = createTestLog();
  const store = new ForkStore(file, logger);
  expect([store.get('old'), store.get('odd'), store.get('none')]).toEqual([link('origin'), null, null]);
  store.record('new', link('first'));
  store.record('new', link('second'));
  // A new store knows only what is on the disk, so this shows that record wrote at once and that
  // the later link won.
  expect(new ForkStore(file, logger).get('new')).toEqual(link('second'));
  expect(Object.keys(JSON.parse(readFileSync(file, 'utf8')))).toEqual(['old', 'odd', 'new']);
  expect(readdirSync(folder)).toEqual(['forks.json']);
  expect(lines).toEqual([]);
});

test.each(['{"old":', '7'])('a file that holds no links is kept beside the new one: %s', (content) => {
  const folder = mkdtempSync(join(tmpdir(), 'orvanta-forks-'));
  const file = join(folder, 'forks.json');
  writeFileSync(file, content);
  const { logger, lines } = createTestLog();
  new ForkStore(file, logger).record('new', link('origin'));
  expect(lines).toEqual(['Fork store is unreadable; starting empty']);
  // The damaged text must still be in some file of the folder, under whatever name.
  expect(readdirSync(folder).map((name) => readFileSync(join(folder, name), 'utf8'))).toContain(content);
});

test('a link that can not be written holds until the end of the run', () => {
  const { logger, lines } = createTestLog();
  // The folder is never made, so the write fails; record must log that and not throw.
  const store = new ForkStore(join(tmpdir(), 'orvanta-no-such-folder', 'forks.json'), logger);
  store.record('new', link('origin'));
  expect(store.get('new')).toEqual(link('origin'));
  expect(lines).toEqual([expect.stringContaining('Fork link for new not persisted: ')]);
});
