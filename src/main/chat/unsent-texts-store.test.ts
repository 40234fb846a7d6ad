/*
 * Checks when UnsentTextsStore puts typed text on the disk: after a short delay, at once, or on a
 * retry. Each test works on a real file in a fresh temporary folder, and several open a second
 * store on the same file to see what a restarted program would find. The last test stays in memory
 * and checks how long notes are rebuilt from changes.
 */
import { mkdirSync, mkdtempSync, readFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { changeBetween, EMPTY_TEXT } from '../../shared/text-change.ts';
import { createTestLog } from '../server/test-log.ts';
import { UnsentTextsStore } from './unsent-texts-store.ts';

/**
 * With no edits and nothing outgoing, an empty text makes the whole note empty, and the store then
 * deletes its place.
 */
const unsent = (text: string) => ({ text, edits: {}, outgoing: [] });

test('what is typed reaches the disk by itself, and at once when it is sent or the program ends', async () => {
  const file = join(mkdtempSync(join(tmpdir(), 'orvanta-unsent-')), 'unsent-texts.json');
  const { logger } = createTestLog();
  const store = new UnsentTextsStore(file, logger);
  store.note({ place: 'a', unsent: unsent('При') });
  store.note({ place: 'a', unsent: unsent('Привет') });
  // Neither note loses text, so only the 300 ms timer writes them. The second note doesn't restart
  // that timer.
  await vi.waitFor(() => expect(JSON.parse(readFileSync(file, 'utf8'))).toEqual({ a: unsent('Привет') }));
  store.note({ place: 'b', unsent: unsent('Пока') });
  store.note({ place: 'a', unsent: unsent('') });
  store.flush();
  expect(new UnsentTextsStore(file, logger).list()).toEqual({ b: unsent('Пока') });
  const sent = { ...unsent(''), outgoing: [{ text: 'Пока', since: 1 }] };
  store.note({ place: 'b', unsent: sent });
  // Nothing is flushed here: outgoing grew from 0 to 1, and that alone makes note write before it
  // returns.
  expect(new UnsentTextsStore(file, logger).list()).toEqual({ b: sent });
});

// Each case takes away more than one character; the last loses the five of " Анны". A single
// letter taken back would wait for the timer instead.
test.each([
  ['emptied', 'Секрет', ''],
  ['replaced', 'Секрет', 'Добрый день'],
  ['cut short', 'Секрет Анны', 'Секрет'],
])('a text that is %s at one stroke never comes back, however soon the program is killed', (_, before, after) => {
  const file = join(mkdtempSync(join(tmpdir(), 'orvanta-unsent-')), 'unsent-texts.json');
  const { logger } = createTestLog();
  const store = new UnsentTextsStore(file, logger);
  store.note({ place: 'a', unsent: unsent(before) });
  store.flush();
  store.note({ place: 'a', unsent: unsent(after) });
  expect(new UnsentTextsStore(file, logger).list()).toEqual(after === '' ? {} : { a: unsent(after) });
});

test('what couldn’t be written reaches the disk as soon as it can', () => {
  vi.useFakeTimers();
  // Registered before any expectation, so real timers return even when the test fails.
  onTestFinished(() => void vi.useRealTimers());
  const file = join(mkdtempSync(join(tmpdir(), 'orvanta-unsent-')), 'missing', 'unsent-texts.json');
  const { logger, lines } = createTestLog();
  const onStuck = vi.fn();
  const store = new UnsentTextsStore(file, logger, onStuck);
  // Writes fail at 300 ms, 10.3 s and 20.3 s, as the folder doesn't exist. The second note comes
  // at 11 s and keeps the retry already set. Three failures in a row still call onStuck once.
  for (const text of ['При', 'Привет']) {
    store.note({ place: 'a', unsent: unsent(text) });
    vi.advanceTimersByTime(11_000);
  }
  expect(lines.join()).toContain('not persisted');
  expect(onStuck).toHaveBeenCalledOnce();
  mkdirSync(dirname(file));
  // The clock goes from 22 s to 32 s and so passes the retry due at 30.3 s, which writes the
  // newest text.
  vi.advanceTimersByTime(10_000);
  expect(JSON.parse(readFileSync(file, 'utf8'))).toEqual({ a: unsent('Привет') });
});

test('a long text is put together from its changes, but never from those of another', () => {
  const file = join(mkdtempSync(join(tmpdir(), 'orvanta-unsent-')), 'unsent-texts.json');
  const store = new UnsentTextsStore(file, createTestLog().logger);
  const long = { name: 'long', text: JSON.stringify(unsent('Договор')) };
  const longer = { name: 'longer', text: JSON.stringify(unsent('Договоры')) };
  // The store still holds the empty text, so a change that starts from another one is refused.
  expect(store.note({ place: 'a', change: changeBetween(long, longer) })).toBe(false);
  expect(store.note({ place: 'a', change: changeBetween(EMPTY_TEXT, long) })).toBe(true);
  // The last note told was long, not longer. The refusal must leave the stored text as it was,
  // which the next line checks.
  expect(store.note({ place: 'a', change: changeBetween(longer, long) })).toBe(false);
  expect(store.list()).toEqual({ a: unsent('Договор') });
  expect(store.note({ place: 'a', change: changeBetween(long, longer) })).toBe(true);
  expect(store.list()).toEqual({ a: unsent('Договоры') });
});
