/*
 * Checks that the record of which chats have read pages survives restarts, unreadable files and
 * failed writes, and that doubt counts as having read. Each test works on a real file in a
 * temporary folder, and a second `openReads` on the same path plays the next start, since it
 * shares nothing with the first but the disk.
 */
import { mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { expect, test, vi } from 'vitest';
import type { BrowserReadsSnapshot } from '../../shared/browser-thread.ts';
import { temporaryFolder } from '../engine/test-engine.ts';
import { createTestLog } from '../server/test-log.ts';
import { createBrowserReads } from './browser-reads.ts';

function openReads(file = join(temporaryFolder(), 'reads.json')) {
  const onChange = vi.fn<(snapshot: BrowserReadsSnapshot) => void>();
  return { file, onChange, reads: createBrowserReads({ file, onChange, logger: createTestLog().logger }) };
}

test('what a chat has read and may type outlives a restart, and a copy knows the first of it', () => {
  const { file, reads, onChange } = openReads();
  expect(reads.markRead('a')).toBe(true);
  reads.allowSite('a', 'crm.example');
  reads.allowSite('a', 'https://crm.example');
  reads.inherit('a', 'copy', false);
  reads.inherit('unread', 'other copy', false);
  reads.markRead('gone');
  reads.forget('gone');
  // Reading, the first site, the copy, `gone` and its removal make five. The address with a scheme
  // is no site name, and a chat that has read nothing passes nothing on, so neither is announced.
  expect(onChange).toHaveBeenCalledTimes(5);

  const again = openReads(file).reads;
  expect(again.snapshot()).toMatchObject({ everyThread: false, threads: { a: ['crm.example'], copy: [] } });
  expect(['a', 'copy', 'other copy', 'gone'].map(again.hasRead)).toEqual([true, true, false, false]);
});

test('a file that cannot be opened for a moment is tried again, and loses nothing meanwhile', () => {
  const { file } = openReads();
  // A folder in the file's place makes opening fail without the record counting as damaged.
  mkdirSync(file);
  const { reads, onChange } = openReads(file);
  // The refused `markRead` leaves nothing behind, but `inherit` is remembered and applied once the
  // file opens, which is why `copy` turns up below.
  expect([reads.hasRead('a'), reads.markRead('a'), reads.inherit('b', 'copy', true)]).toEqual([true, false, false]);
  rmSync(file, { recursive: true });
  expect([reads.markRead('a'), reads.hasRead('c')]).toEqual([true, false]);
  expect(onChange.mock.lastCall?.[0]).toMatchObject({ everyThread: false, threads: { a: [], copy: [] } });
});

test('what a full disk has refused is written at the latest when the program ends', () => {
  const { file, reads } = openReads();
  // A folder where the temporary file would go makes the write fail, so the copy is known only in
  // memory until `flush`.
  mkdirSync(`${file}.tmp`);
  reads.inherit('a', 'copy', true);
  rmSync(`${file}.tmp`, { recursive: true });
  reads.flush();
  expect(openReads(file).reads.hasRead('copy')).toBe(true);
});

test('after damage every chat counts as one that has read pages, also at the next start', () => {
  const { file } = openReads();
  writeFileSync(file, '{"version":1,"everyThread":false,"threads":{"a":1}}');
  expect(openReads(file).reads.hasRead('b')).toBe(true);
  // The first start has replaced the damaged record with one that says `everyThread`, so the
  // second reads a valid file and still answers true.
  expect(openReads(file).reads.hasRead('b')).toBe(true);
  const kept = readdirSync(dirname(file)).find((name) => name.includes('damaged'));
  expect(readFileSync(join(dirname(file), kept ?? ''), 'utf8')).toContain('"a":1');
});
