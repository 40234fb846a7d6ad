/*
 * Tests the ledger file through a real temporary folder: what is written and when, what survives
 * reopening, and how damaged content is treated. Reopening the same path with a second store plays
 * the part of a restart. Changes reach the disk in a microtask, so a test awaits endOfRun or calls
 * flush before it looks at the file.
 */
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { createTestLog } from '../test-log.ts';
import { ThreadLedgerStore } from './thread-ledger-store.ts';

/**
 * The store queues its write with queueMicrotask during the change, so that write runs before the
 * code after this await, which is queued later.
 */
const endOfRun = () => Promise.resolve();

function openFolder(stored?: string) {
  const folder = mkdtempSync(join(tmpdir(), 'ledger-'));
  const file = join(folder, 'thread-ledger.json');
  if (stored !== undefined) writeFileSync(file, stored);
  const { logger, lines } = createTestLog();
  return { folder, file, lines, open: () => new ThreadLedgerStore(file, logger) };
}

test('what is known of the chats is there after a restart', async () => {
  const { file, lines, open } = openFolder();
  const ledger = open();
  for (let chat = 0; chat < 200; chat += 1) ledger.set(`chat-${chat}`, { pinned: true });
  ledger.confirm('b');
  ledger.confirm('a');
  // Still in the same synchronous run: 202 changes have been noted, and none has touched the disk.
  expect(existsSync(file)).toBe(false);
  await endOfRun();
  // The file is readable and writable by its owner alone.
  expect(statSync(file).mode & 0o777).toBe(0o600);

  const reopened = open();
  expect(reopened.list()).toEqual(['b', 'a']);
  expect(reopened.pending()).toHaveLength(200);
  expect(reopened.get('chat-7')).toEqual({ pinned: true });
  expect(lines).toEqual([]);
});

test('an unchanged ledger is not written', async () => {
  const { file, open } = openFolder('{"format":1,"onServer":["a","b"],"patches":[]}');
  const ledger = open();
  // With the loaded file removed, any write would show by bringing it back.
  rmSync(file);
  ledger.confirm('a');
  ledger.set('a', null);
  ledger.noteDeleted('c');
  // The same chats in another order replace the list in memory, as the last line shows, but don't
  // count as a change worth writing.
  ledger.replaceAll(['b', 'a'], ledger.mark());
  await endOfRun();
  ledger.flush();
  expect(existsSync(file)).toBe(false);
  expect(ledger.list()).toEqual(['b', 'a']);
});

test('what the server says of a chat while it is asked for its list counts more than the list', () => {
  const ledger = openFolder().open();
  for (const id of ['a', 'b', 'gone']) ledger.confirm(id);
  // The confirmations so far are a = 1, b = 2 and gone = 3, so the mark is 3.
  const mark = ledger.mark();
  ledger.confirm('new');
  ledger.confirm('a');
  ledger.noteDeleted('deleted');
  ledger.replaceAll(['b', 'deleted', 'elsewhere'], mark);
  // After the mark came new = 4 and a = 5, so both stay though the list lacks them. They follow
  // the listed chats in their old order, a before new. "gone" has 3, which isn't above the mark,
  // and falls out; "deleted" is listed but filtered.
  expect(ledger.list()).toEqual(['b', 'elsewhere', 'a', 'new']);
});

test.each([
  ['{"format":1,', 'Thread ledger is unreadable; starting empty'],
  ['{"format":2,"onServer":["a"],"patches":[]}', 'Thread ledger has an unknown format; starting empty'],
  ['[]', 'Thread ledger has an unknown format; starting empty'],
])('a file that holds %s is kept aside', async (stored, warning) => {
  const { folder, lines, open } = openFolder(stored);
  const ledger = open();
  expect(lines).toEqual([warning]);
  ledger.confirm('b');
  await endOfRun();
  expect(open().list()).toEqual(['b']);
  // The unreadable content is still in the folder beside the new ledger, so the later write has
  // not overwritten it.
  expect(readdirSync(folder).map((name) => readFileSync(join(folder, name), 'utf8'))).toContain(stored);
});

test('entries that say nothing are left out, and the others count', () => {
  const patches = [
    { threadID: 'a', patch: { pinned: true, archived: true } },
    { threadID: 'b', patch: { title: 'x', read: true } },
    { threadID: '', patch: { read: true } },
    { threadID: 'c', patch: { group_id: null }, since: 3 },
    null,
  ];
  const ledger = openFolder(JSON.stringify({ format: 1, onServer: ['', 7, 'a'], patches })).open();
  expect(ledger.list()).toEqual(['a']);
  // The surviving entry has lost "since", because the schema strips keys that it doesn't know.
  expect(ledger.pending()).toEqual([{ threadID: 'c', patch: { group_id: null } }]);
});

test('what could not be written is written at the latest when the program ends', async () => {
  const { folder, lines, open } = openFolder();
  const ledger = open();
  rmSync(folder, { recursive: true });
  ledger.set('a', { read: true });
  await endOfRun();
  expect(lines).toEqual([expect.stringMatching(/^Thread ledger not persisted: ENOENT/)]);
  mkdirSync(folder);
  // The failed write leaves its change noted, so a flush without any new change writes it.
  ledger.flush();
  expect(open().get('a')).toEqual({ read: true });
});
