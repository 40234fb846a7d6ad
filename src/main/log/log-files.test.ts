/*
 * Runs the immediate and the background sink through the same cases on real files, each test in a
 * new temporary folder, and compares what is on disk afterwards. The shared cases cover rotation,
 * an unfinished last line and a folder that can't be used; a last test covers lines that arrive
 * while the background sink is writing. Files are read only after idle has settled, as the
 * background sink writes later.
 */
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { type BackgroundSink, createBackgroundSink, createRotatingSink, logFilesOldestFirst } from './log-files.ts';

/**
 * The inner folder is not created here, so a sink has to make it.
 */
const logs = () => join(mkdtempSync(join(tmpdir(), 'orvanta-logs-')), 'logs');
const LIMITS = { maxBytes: 100, maxFiles: 3 };

/** Both sinks keep the same files; the second one needs to be waited for. */
const SINKS = [
  ['at once', (dir: string) => Object.assign(createRotatingSink({ dir, ...LIMITS }), { idle: async () => {} })],
  ['in the background', (dir: string) => createBackgroundSink({ dir, ...LIMITS })],
] satisfies [string, (dir: string) => BackgroundSink][];

test.each(SINKS)('a log written %s keeps the newest lines in files of limited size', async (_, createSink) => {
  const dir = logs();
  const sink = createSink(dir);
  const contents = () =>
    Object.fromEntries(readdirSync(dir).map((name) => [name, readFileSync(join(dir, name), 'utf8')]));

  // With their line ends 50, 50, 40 and 101 bytes; letters of two bytes count twice.
  const [a, b, c, long] = ['a'.repeat(49), `${'ы'.repeat(24)}b`, 'c'.repeat(39), 'd'.repeat(100)] as const;
  // The first two lines fill the file to exactly 100 bytes, which is still allowed; the third
  // would make 140, so the file is rotated first.
  for (const line of [a, b, c]) sink(line);
  await sink.idle();
  expect(contents()).toEqual({ 'orvanta.log': `${c}\n`, 'orvanta.1.log': `${a}\n${b}\n` });
  expect(statSync(join(dir, 'orvanta.log')).mode & 0o077).toBe(0);

  // The long line exceeds the limit by itself but is accepted by an empty file. Each of these two
  // lines causes a rotation, and the second one deletes the file with the first two lines.
  for (const line of [long, c]) sink(line);
  await sink.idle();
  expect(contents()).toEqual({ 'orvanta.log': `${c}\n`, 'orvanta.1.log': `${long}\n`, 'orvanta.2.log': `${c}\n` });
  // Without maxFiles the layout lists five names, of which only three exist here.
  const lines = logFilesOldestFirst({ dir }).filter((file) => statSync(file, { throwIfNoEntry: false }));
  expect(lines.map((file) => readFileSync(file, 'utf8')).join('')).toBe(`${c}\n${long}\n${c}\n`);

  rmSync(dir, { recursive: true });
  sink(a);
  await sink.idle();
  expect(contents()).toEqual({ 'orvanta.log': `${a}\n` });
});

test.each(SINKS)('a line cut off by a full disk does not spoil the next one written %s', async (_, createSink) => {
  const dir = logs();
  mkdirSync(dir);
  writeFileSync(join(dir, 'orvanta.log'), '{"message":"cut o');
  const sink = createSink(dir);
  for (const line of ['next', 'last']) sink(line);
  await sink.idle();
  expect(readFileSync(join(dir, 'orvanta.log'), 'utf8')).toBe('{"message":"cut o\nnext\nlast\n');
});

test.each(SINKS)(
  'lines that can not be written %s go to the console, and the next one tries again',
  async (_, createSink) => {
    const dir = logs();
    // A plain file where the folder should be makes every write fail.
    writeFileSync(dir, 'in the way');
    const error = vi.spyOn(console, 'error').mockImplementation(() => {});
    try {
      const sink = createSink(dir);
      sink('lost');
      await sink.idle();
      expect(error.mock.calls.map(([text]) => text)).toEqual([
        'lost',
        expect.stringMatching(/^\[orvanta\] log sink unavailable: Error: E/),
      ]);
      rmSync(dir);
      mkdirSync(dir);
      // The same sink is used again: a failed write must not block later ones.
      sink('kept');
      await sink.idle();
      expect(readFileSync(join(dir, 'orvanta.log'), 'utf8')).toBe('kept\n');
    } finally {
      error.mockRestore();
    }
  },
);

test('lines written during a write keep their order, and whoever waits sees them all', async () => {
  const dir = logs();
  const sink = createBackgroundSink({ dir, group: 'engine' });
  const lines = Array.from({ length: 300 }, (_, index) => `line ${index}`);
  for (const [index, line] of lines.entries()) {
    sink(line);
    // Lets the event loop turn, so that later lines can arrive while a write is under way.
    if (index % 50 === 0) await new Promise(setImmediate);
  }
  await sink.idle();
  expect(readFileSync(join(dir, 'engine.log'), 'utf8')).toBe(`${lines.join('\n')}\n`);
});
