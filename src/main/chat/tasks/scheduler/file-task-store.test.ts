/*
 * Runs the task store against real files in a temporary folder and checks what it writes, what it
 * reads back and what becomes of a file it can't use. A test opens its store through openStore,
 * which can first put a text in place, and then compares the loaded tasks, the logged lines or the
 * whole content of the folder. A fault in a key that a record needs condemns the file, while a
 * fault in an optional key costs only that key.
 */
import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { temporaryFolder } from '../../../engine/test-engine.ts';
import { createTestLog } from '../../../server/test-log.ts';
import { testTask } from '../test-tasks.ts';
import { fileTaskStore } from './file-task-store.ts';

function openStore(text?: string) {
  const folder = temporaryFolder();
  const path = join(folder, 'scheduled-tasks.json');
  // An empty text still makes a file. That differs from no file at all, which loads as no tasks
  // without a log line and without anything moved aside.
  if (text !== undefined) writeFileSync(path, text);
  const { logger, lines } = createTestLog();
  return {
    path,
    store: fileTaskStore(path, logger),
    lines,
    /** By name, what the folder holds. */
    files: () =>
      Object.fromEntries(readdirSync(folder).map((name) => [name, readFileSync(join(folder, name), 'utf8')])),
  };
}

const fileOf = (schemaVersion: unknown, ...tasks: readonly unknown[]) => JSON.stringify({ schemaVersion, tasks });

test('tasks are read as they were saved, in a file with keys in a fixed order', () => {
  const { store, files } = openStore();
  expect(store.load()).toEqual([]);
  const task = testTask('one', { lastRun: { at: 5, outcome: 'deferred', reason: '' }, pausedFor: 'sign-out' });
  store.save([task, testTask('two', { schedule: { kind: 'once', runAt: 7 } })]);
  expect(store.load()).toEqual([task, testTask('two', { schedule: { kind: 'once', runAt: 7 } })]);
  const text = files()['scheduled-tasks.json'] ?? '';
  expect(text).toMatch(/^{\n {2}"schemaVersion": 2,\n {2}"tasks": \[\n.*\n}\n$/s);
  // With an indent of two, a task's own keys stand at six spaces and those inside its schedule or
  // last run at eight, so the pattern skips the nested ones. The first 13 matches belong to task
  // "one".
  expect([...text.matchAll(/^ {6}"(\w+)"/gm)].map(([, key]) => key).slice(0, 13)).toEqual(
    'id sessionID directory modelID title prompt schedule status createdAt expiresAt nextRunAt lastRun pausedFor'.split(
      ' ',
    ),
  );
});

test("what a record needn't have is left out when it is malformed", () => {
  const { store } = openStore(
    fileOf(1, {
      ...testTask('one'),
      schedule: { kind: 'cron', expression: ' 0  9 * * *', everyMinutes: 0 },
      lastRun: { at: 5, outcome: 'started', reason: 5, late: false },
      pausedFor: 'holidays',
      colour: 'red',
    }),
  );
  // Version 1 is read like version 2, since only a higher number is turned away. An interval of 0
  // is below the minimum of 1 and is dropped, while the expression keeps its odd spaces.
  expect(store.load()).toEqual([
    testTask('one', {
      schedule: { kind: 'cron', expression: ' 0  9 * * *' },
      lastRun: { at: 5, outcome: 'started' },
    }),
  ]);
});

/**
 * The key may hold null but may not be absent, so this record fails the schema and takes the sound
 * one beside it along.
 */
const { nextRunAt: _, ...withoutNextRun } = testTask('two');
test.each([
  ['empty', ''],
  ['cut short', '{"schemaVersion":2,"ta'],
  ['without a number as its version', fileOf('2', testTask('one'))],
  ['of a newer version without tasks', '{"schemaVersion":3}'],
  ['with a record that lacks a key', fileOf(2, testTask('one'), withoutNextRun)],
  ['with a schedule that is none', fileOf(2, testTask('one', { schedule: { kind: 'cron', expression: '0 9 * *' } }))],
])('a file %s is kept beside the new one', (_, text) => {
  const { store, lines, files } = openStore(text);
  expect(store.load()).toEqual([]);
  expect(lines).toEqual(['tasks: the store is unreadable; moving it aside']);
  store.save([]);
  expect(files()).toEqual({
    'scheduled-tasks.json': '{\n  "schemaVersion": 2,\n  "tasks": []\n}\n',
    'scheduled-tasks.json.unreadable': text,
  });
});

test('a second damaged file does not end the first', () => {
  const { path, store, files } = openStore('the first');
  store.load();
  store.save([]);
  writeFileSync(path, 'the second');
  store.load();
  // The second text overwrites the empty list that was saved, so two files remain. Names are left
  // out of the comparison, because the first file had to give up its own to the second.
  expect(Object.values(files()).toSorted()).toEqual(['the first', 'the second']);
});

test('a file of a newer version is left alone, and nobody takes it for an empty one', () => {
  // The version is compared before the records are checked, so tasks of an unknown shape still
  // count as newer. Without a list of tasks the same number would make the file unreadable.
  const text = fileOf(3, { of: 'another kind' });
  const { store, files } = openStore(text);
  expect(store.load).toThrow('newer version');
  expect(files()).toEqual({ 'scheduled-tasks.json': text });
});
