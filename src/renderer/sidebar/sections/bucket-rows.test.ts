/*
 * Pins how rows are split into buckets by day, status, device and folder. A helper fills in
 * default input and prints the buckets as one line, so an expectation shows labels, bucket order
 * and row order together. Times are built from local calendar parts, which keeps the cases about
 * day boundaries true in any time zone.
 */
import { expect, test } from 'vitest';
import type { ThreadView } from '../../../contract/threads.ts';
import type { LocalSession } from '../../../shared/engine-session.ts';
import { session, thread } from '../../testing/sample-chats.ts';
import { fromLocal, fromServer } from '../rows/sidebar-row.ts';
import { type BucketInput, bucketRows, olderThan } from './bucket-rows.ts';

/**
 * Months count from zero, so this is noon on 31 March.
 */
const NOW = new Date(2026, 2, 31, 12).getTime();
/**
 * Days past the end of the month roll over: day 32 is 1 April.
 */
const at = (day: number, hour = 12, minute = 0) => new Date(2026, 2, day, hour, minute).getTime();

/**
 * Builds a row known only from the server, while the next helper builds one from a local session;
 * grouping by device treats the two differently.
 */
const elsewhere = (id: string, more: Partial<ThreadView> = {}) => fromServer(thread(id, more), null, new Map());
const here = (id: string, more: Partial<LocalSession> = {}) => fromLocal(session(id, more), new Map());

/** «Сегодня: a b | Вчера: c» */
function bucketed(rows: Parameters<typeof bucketRows>[0], input: Partial<BucketInput>): string {
  // The case's own input is spread last, so it overrides these defaults.
  const buckets = bucketRows(rows, {
    ...{ grouping: 'date', sort: 'last_turn', dir: 'desc', now: NOW, ownDevice: 'own', statusOf: () => 'idle' },
    ...input,
  });
  return buckets.map(({ label, rows }) => `${label}: ${rows.map(({ id }) => id).join(' ')}`).join(' | ');
}

/**
 * Rows sit on the edges: one later than now, one at today's midnight, one a minute before it, one
 * at the first moment of the sixth day back and one a minute earlier still.
 */
const DATED = [
  elsewhere('ahead', { updated_ms: at(31, 23), created_ms: at(1) }),
  elsewhere('midnight', { updated_ms: at(31, 0) }),
  elsewhere('late', { updated_ms: at(30, 23, 59) }),
  elsewhere('six', { updated_ms: at(25, 0) }),
  elsewhere('seven', { updated_ms: at(24, 23, 59) }),
  here('timeless'),
];

// Ascending order turns the buckets round but not the rows within them, and sorting by title
// leaves the newest day first. By creation, "ahead" drops to the oldest bucket since it was
// created on the 1st. Once now is 1 April, "late" is two days old and gets a date, while "six" is
// seven days old and loses its own.
test.each<[Partial<BucketInput>, string]>([
  [{}, 'Сегодня: ahead midnight | Вчера: late | 25 мар.: six | Ранее: seven timeless'],
  [{ dir: 'asc' }, 'Ранее: seven timeless | 25 мар.: six | Вчера: late | Сегодня: ahead midnight'],
  [{ sort: 'title', dir: 'asc' }, 'Сегодня: ahead midnight | Вчера: late | 25 мар.: six | Ранее: seven timeless'],
  [{ sort: 'created' }, 'Сегодня: midnight | Вчера: late | 25 мар.: six | Ранее: ahead seven timeless'],
  [{ now: at(32, 0) }, 'Вчера: ahead midnight | 30 мар.: late | Ранее: six seven timeless'],
  [{ grouping: 'none' }, 'null: ahead midnight late six seven timeless'],
])('by day with %j: %s', (input, expected) => {
  expect(bucketed(DATED, input)).toBe(expected);
});

// Six days before the 31st is the 25th, the last day with its own bucket, so the older ones begin
// before its midnight.
test('a day’s bucket is remembered by its date, and the oldest days begin where the last bucket ends', () => {
  const [, , dated] = bucketRows(DATED, {
    ...{ grouping: 'date', sort: 'last_turn', dir: 'desc', now: NOW, ownDevice: null, statusOf: () => 'idle' },
  });
  expect(dated?.key).toBe('day:2026-03-25');
  expect(olderThan(NOW)).toBe(at(25, 0));
});

// Errors and awaiting chats share a bucket and keep their row order; no row is running, so that
// bucket is absent.
test('by what chats wait for, without empty buckets', () => {
  const kinds = { a: 'idle', b: 'ready', c: 'error', d: 'awaiting' } as const;
  const rows = Object.keys(kinds).map((id) => here(id));
  const statusOf: BucketInput['statusOf'] = ({ id }) => kinds[id as keyof typeof kinds];
  expect(bucketed(rows, { grouping: 'status', statusOf })).toBe('Ждёт вас: c d | Новый ответ: b | Остальные: a');
});

// Rows "b" and "f" share a device id, and the label comes from the first of them, which has the
// name. While the own device is unknown, "d" falls under its device's name, but the local "e"
// still counts as this device.
test('by the device that chats began on: this one first, unknown ones last', () => {
  const on = (id: string, device: string | null, name: string | null = null, platform: 'darwin' | 'linux' = 'darwin') =>
    elsewhere(id, { origin_device_id: device, origin_device: device === null ? null : { id: device, name, platform } });
  const rows = [on('a', null), on('b', 'z', 'Яблоко'), on('c', 'mac'), on('d', 'own', 'Этот'), here('e'), on('f', 'z')];
  expect(bucketed(rows, { grouping: 'device' })).toBe(
    'Это устройство: d e | Яблоко: b f | Mac: c | Другое устройство: a',
  );
  expect(bucketed(rows, { grouping: 'device', ownDevice: null })).toBe(
    'Это устройство: e | Этот: d | Яблоко: b f | Mac: c | Другое устройство: a',
  );
});

// Trailing separators are dropped, so "b" and "d" share a folder, and having one row here spares
// it a device suffix. Three different paths end in "reports": two grow by a segment, while
// "/reports" has none left to add. An empty path counts as no folder.
test('by folder, each called by as much of its path as tells it from the others', () => {
  const mac = { origin_device_id: 'mac', origin_device: { id: 'mac', name: null, platform: 'darwin' } } as const;
  const rows = [
    here('none'),
    here('a', { workingDirectory: '/a/x/reports' }),
    elsewhere('b', { working_directory: '/b/y/reports/', ...mac }),
    elsewhere('c', { working_directory: 'C:\\Work\\План\\' }),
    here('d', { workingDirectory: '/b/y/reports' }),
    here('e', { workingDirectory: '/' }),
    elsewhere('f', { working_directory: '/only/there', ...mac }),
    elsewhere('g', { working_directory: 'D:\\' }),
    elsewhere('h', { working_directory: '' }),
    here('i', { workingDirectory: '/reports' }),
  ];
  expect(bucketed(rows, { grouping: 'folder' })).toBe(
    'x/reports: a | y/reports: b d | План · Другое устройство: c | /: e | there · Mac: f | D: · Другое устройство: g | reports: i | Без папки: none h',
  );
});
