/*
 * Checks what the store shows for a chat, what it writes to its file and what it reads back. Some
 * tests work without a file; the others use `open`, which puts one in a new temporary folder and
 * can create further stores over it, as a restart would. Recording changes what `read` returns at
 * once, but the file may be examined only after `flush`.
 */
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { createTestLog } from '../../server/test-log.ts';
import type { ContextSnapshot } from './context-breakdown-file.ts';
import { type ContextBreakdownStoreOptions, createContextBreakdownStore } from './context-breakdown-store.ts';

/**
 * The fraction in `rules` is deliberate: sizes are estimates and need not be whole numbers.
 */
const snapshot = (messages: number, skills: ContextSnapshot['skills'] = []): ContextSnapshot => ({
  systemTools: 10,
  rules: 2.5,
  connectorInstructions: 0,
  messages,
  skills,
  files: [],
  foundBySearch: 0,
});
/**
 * The form in which a chat with a snapshot and no answer since is stored.
 */
const entry = (messages: number) => ({
  snapshot: snapshot(messages),
  afterCompaction: null,
  answerTokens: 0,
  summaryTokens: null,
});

function open(options: ContextBreakdownStoreOptions = {}) {
  const filePath = join(mkdtempSync(join(tmpdir(), 'orvanta-context-')), 'context-breakdowns.json');
  const { logger, lines } = createTestLog();
  const reopen = () => createContextBreakdownStore({ filePath, logger, ...options });
  const stored = () => JSON.parse(readFileSync(filePath, 'utf8'));
  const storedIds = () => stored().sessions.map(([id]: [string]) => id);
  return { filePath, lines, reopen, stored, storedIds, store: reopen() };
}

test('a summary stands beside the old sizes until the next answer brings the new ones', () => {
  const changed: string[] = [];
  const answered: string[] = [];
  const store = createContextBreakdownStore({
    onChanged: (id) => changed.push(id),
    onAnswer: (id) => answered.push(id),
  });
  // Gives the shown size of the messages and of the summary, or null where the store has nothing
  // for the chat.
  const shown = () => {
    const breakdown = store.read('chat');
    return breakdown && [breakdown.estimate?.messages ?? null, breakdown.compaction?.summaryTokens ?? null];
  };

  // Without a snapshot there is nothing to add the answer to: the answer is announced, but no
  // change is.
  store.recordAnswer('chat', 5);
  expect([shown(), changed, answered]).toEqual([null, [], ['chat']]);
  store.recordSnapshot('chat', snapshot(100));
  store.recordAnswer('chat', 5);
  // 100 from the snapshot and 5 from the answer after it; the earlier answer doesn't count.
  expect(shown()).toEqual([105, null]);
  store.recordSummary('chat', 30);
  // Measured after the summary, so it waits: the old 105 stays visible beside the 30.
  store.recordSnapshot('chat', snapshot(40));
  expect(shown()).toEqual([105, 30]);
  store.recordAnswer('chat', 3);
  // The waiting snapshot takes over with the new answer, 40 + 3, and the summary's size goes.
  expect(shown()).toEqual([43, null]);

  store.forget('chat');
  store.recordSummary('chat', 30);
  expect(shown()).toEqual([null, 30]);
  // This chat has a summary but no snapshot, so once the answer ends the summary nothing is left
  // to show.
  store.recordAnswer('chat', 3);
  expect(shown()).toBeNull();
  // One for each of the eight calls after the first answer, `forget` included.
  expect(changed).toHaveLength(8);
});

test('the tools of the hub and of the connectors are added as they are now', () => {
  const tool = (name: string) => ({ name, description: 'д'.repeat(10) });
  // Counts UTF-8 bytes, not characters: `mail` encodes to 52 bytes, as each of the ten Cyrillic
  // letters takes two, and so to 13 tokens.
  const sizeOf = (name: string) => Math.ceil(Buffer.byteLength(JSON.stringify(tool(name))) / 4);
  // The tool with an empty name, like the null among the connector tools below, must be passed
  // over without failing.
  const store = createContextBreakdownStore({ hubTools: () => [tool('document_read'), { name: '' }] });
  store.recordSnapshot('chat', snapshot(1));
  store.setConnectorTools(
    ['crm-list', 'search_tools', 'mail', 'crm-create', 'call_tool'].map(tool).concat([null as never]),
  );
  // Connector tools are grouped by what stands before the hyphen, and a name without one forms its
  // own group. The two search tools share a fixed group. Each tool is rounded up before the sizes
  // are added.
  expect(store.read('chat')?.estimate).toEqual({
    ...snapshot(1),
    systemTools: 10 + sizeOf('document_read'),
    connectorTools: [
      { name: 'crm', tokens: sizeOf('crm-list') + sizeOf('crm-create') },
      { name: 'orvanta:search', tokens: sizeOf('search_tools') + sizeOf('call_tool') },
      { name: 'mail', tokens: sizeOf('mail') },
    ],
  });
});

test('sizes outlive a restart, except those of temporary and of deleted chats', async () => {
  const { store, reopen, stored } = open({ isTemporary: (id) => id === 'temporary' });
  for (const id of ['kept', 'temporary', 'deleted']) store.recordSnapshot(id, snapshot(1));
  store.discard('deleted');
  // A discarded chat stays gone even if a late snapshot arrives, unlike a forgotten one, which can
  // be recorded again.
  store.recordSnapshot('deleted', snapshot(2));
  store.recordSnapshot('kept', snapshot(3));
  await store.flush();
  // A temporary chat can be read while the program runs; it is only kept out of the file.
  expect([store.read('deleted'), store.read('temporary')?.estimate?.messages]).toEqual([null, 1]);
  expect(stored()).toEqual({ version: 1, sessions: [['kept', entry(3)]] });
  expect(reopen().read('kept')).toEqual(store.read('kept'));
});

test('the chats written longest ago make room', async () => {
  const { store, storedIds } = open();
  for (let chat = 0; chat < 256; chat += 1) store.recordSnapshot(`${chat}`, snapshot(1));
  // Writing to chat 0 makes it the newest, so chat 1 is the oldest when the 257th chat needs room.
  store.recordAnswer('0', 1);
  store.recordSnapshot('new', snapshot(1));
  expect([store.read('0'), store.read('1')]).toEqual([expect.anything(), null]);
  await store.flush();
  expect(storedIds()).toHaveLength(256);

  // About 500,000 bytes in UTF-8. Two such chats fit into the file together and three don't, so
  // size limits the file as well as the number of chats.
  const large = snapshot(1, [{ name: 'н'.repeat(250_000), tokens: 1 }]);
  for (const chat of ['large 1', 'large 2', 'large 3']) store.recordSnapshot(chat, large);
  await store.flush();
  expect(storedIds()).toEqual(['large 2', 'large 3']);
  expect(store.read('large 1')).toBeNull();
});

test('a damaged file is kept beside the new one, and a damaged chat is left out', async () => {
  const { filePath, reopen, lines, storedIds } = open();
  // Sizes can't be below zero, so this entry fails the schema.
  const negative = { ...entry(1), answerTokens: -1 };
  const { foundBySearch: _, ...older } = snapshot(2);
  const sessions = [['negative', negative], 'no pair', ['older', { ...entry(1), snapshot: older }]];
  writeFileSync(filePath, JSON.stringify({ version: 1, sessions }));
  const store = reopen();
  // Damaged entries are dropped one by one and without a log line, while a missing `foundBySearch`
  // is read as 0.
  expect([store.read('negative'), store.read('older')?.estimate?.foundBySearch, lines]).toEqual([null, 0, []]);

  // The first text is cut off; the second is valid JSON of a version that isn't known. Both count
  // as unreadable.
  for (const damaged of ['{"version":1,', '{"version":2,"sessions":[]}']) {
    writeFileSync(filePath, damaged);
    const empty = reopen();
    empty.recordSnapshot('new', snapshot(1));
    await empty.flush();
    expect(storedIds()).toEqual(['new']);
    const aside = readdirSync(join(filePath, '..')).find((name) => name.includes('damaged'))!;
    expect(readFileSync(join(filePath, '..', aside), 'utf8')).toBe(damaged);
    // Otherwise the next round could find this copy instead of its own.
    rmSync(join(filePath, '..', aside));
  }
  rmSync(filePath);
  // A folder in the file's place can't be read as a file, which is reported differently from
  // damaged content.
  mkdirSync(filePath);
  reopen();
  expect(lines).toEqual([
    'Context breakdowns file is unreadable, starting empty',
    'Context breakdowns file is unreadable, starting empty',
    'Context breakdowns file could not be opened, starting empty',
  ]);
});

test('what could not be written is written with the next change', async () => {
  const { store, filePath, lines, storedIds } = open();
  // A folder under the temporary file's name makes the write fail. `flush` still settles, and the
  // failure is only logged.
  mkdirSync(`${filePath}.tmp`);
  store.recordSnapshot('first', snapshot(1));
  await store.flush();
  expect(lines).toEqual(['Context breakdowns file was not saved']);
  rmSync(`${filePath}.tmp`, { recursive: true });
  store.recordSnapshot('second', snapshot(1));
  await store.flush();
  // The first chat was kept in memory after the failed write and goes out with the second.
  expect(storedIds()).toEqual(['first', 'second']);
});
