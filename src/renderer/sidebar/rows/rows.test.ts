/*
 * Checks how a chat becomes a row of the list: what it is called, which times it takes, how rows
 * compare, and how the server's chats and those of this device merge into one list. The cases are
 * tables of plain input and expected text, so an order of rows is read as a string of titles or
 * ids.
 */
import { expect, test } from 'vitest';
import { session, thread } from '../../testing/sample-chats.ts';
import { compareRows, type MergedLists, mergeThreadRows, type RowOrder } from './merge-thread-rows.ts';
import { asRow, fromServer } from './sidebar-row.ts';
import { editableTitle, firstWords, threadTitle } from './thread-titles.ts';

const NO_WORDS = new Map();

// Seven words fit whole; the eighth is what brings the ellipsis, and blanks alone give no title.
test.each([
  ['  Привет,   мир\n', 'Привет, мир'],
  ['раз два три четыре пять шесть семь', 'раз два три четыре пять шесть семь'],
  ['раз два три четыре пять шесть семь восемь', 'раз два три четыре пять шесть семь…'],
  [' \n ', null],
])('%j begins a chat called %j', (text, title) => {
  expect(firstWords(text)).toBe(title);
});

test('a new chat is called by its first words until somebody gives it a title', () => {
  // The first words count only while the title still equals `birth`, so the second session,
  // renamed to another title, no longer uses them.
  const known = new Map([['chat', { birth: 'New session', words: 'Отчёт за май' }]]);
  expect(threadTitle(session('chat', { title: 'New session' }), known)).toBe('Отчёт за май');
  expect(threadTitle(session('chat', { title: 'Отчёт' }), known)).toBe('Отчёт');
  const untitled = session('other', { title: null });
  expect([threadTitle(untitled, known), editableTitle(untitled, known)]).toEqual(['Новый чат', '']);
});

test('a chat of this device has its title from here and its times from the server', () => {
  // A blank and a zero-width space don't make a title. The last turn at 3 wins over both the
  // server's 5 and the session's 9.
  const listed = thread('chat', { info: { title: ' \u200B' }, updated_ms: 5, last_turn_at: 3 });
  expect(fromServer(listed, session('chat', { title: 'Отчёт', updatedAt: 9 }), NO_WORDS)).toMatchObject({
    title: 'Отчёт',
    activityAt: 3,
  });
  expect(fromServer(listed, null, NO_WORDS).title).toBe('Без названия');
  expect(asRow(listed).title).toBe('');
});

test.each<[RowOrder, string]>([
  [{ sort: 'last_turn', dir: 'desc' }, 'яблоко Ёлка арбуз'],
  [{ sort: 'created', dir: 'asc' }, 'арбуз яблоко Ёлка'],
  [{ sort: 'title', dir: 'asc' }, 'арбуз Ёлка яблоко'],
  [{ sort: 'title', dir: 'desc' }, 'яблоко Ёлка арбуз'],
])('sorted by %j', (order, titles) => {
  // The chat with no creation time falls back on its 2, so by creation the values are 1: 0, 2: 1
  // and 3: 2, in the order арбуз, яблоко, Ёлка.
  const rows = [
    thread('Ёлка', { updated_ms: 2, created_ms: null }),
    thread('арбуз', { updated_ms: 1, created_ms: 0 }),
    thread('яблоко', { updated_ms: 3, created_ms: 1 }),
  ].map(asRow);
  expect(
    rows
      .sort(compareRows(order))
      .map(({ title }) => title)
      .join(' '),
  ).toBe(titles);
});

/**
 * The gaps of ten leave room for a local chat: 25 falls between a and b, and 20 ties with b.
 */
const SERVED = [thread('a', { updated_ms: 30 }), thread('b', { updated_ms: 20 }), thread('c', { updated_ms: 10 })];

test.each<[string, Partial<MergedLists>, string]>([
  [
    'a chat of this device stands among the others by its time',
    { local: [session('x', { updatedAt: 25 })] },
    'a x b c',
  ],
  ['of two as old, the server’s comes first', { local: [session('x', { updatedAt: 20 })] }, 'a b x c'],
  ['the oldest stand below the last page', { local: [session('x'), session('y', { updatedAt: 5 })] }, 'a b c y x'],
  ['and not before it is there', { local: [session('x')], serverComplete: false }, 'a b c'],
  ['one that the server lists elsewhere is not here', { local: [session('x')], onServer: new Set('x') }, 'a b c'],
  ['a deleted one is nowhere', { local: [session('x')], deleting: new Set('bx') }, 'a c'],
  ['one that moved between pages is there once', { server: [...SERVED, thread('a')] }, 'a b c'],
  ['subtasks are no chats', { server: [thread('s', { parent_thread_id: 'a' }), ...SERVED] }, 'a b c'],
  ['the server’s order stands', { server: SERVED.toReversed(), local: [session('b')] }, 'c b a'],
])('%s', (_, lists, expected) => {
  // The lists of a case are spread last, so they replace these defaults. A set made from a string
  // holds its letters: 'bx' deletes both b, which the server lists, and x, which is local.
  const rows = mergeThreadRows({ server: SERVED, serverComplete: true, local: [], firstWords: NO_WORDS, ...lists });
  expect(rows.map(({ id }) => id).join(' ')).toBe(expected);
});
