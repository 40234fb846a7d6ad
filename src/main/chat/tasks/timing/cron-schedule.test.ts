/*
 * Checks how cron expressions are read, which ones are refused and for what reason, and when they
 * run next, leap years and clock changes included. The expected runs depend on the time zone, so
 * Berlin is set for the whole file, while the runs themselves are written in UTC.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { cronEvery, nextAfter, parseCron } from './cron-schedule.ts';

// Berlin is one hour ahead of UTC in winter and two in summer: 09:30 in January is expected as
// 08:30.
beforeAll(() => void vi.stubEnv('TZ', 'Europe/Berlin'));
afterAll(() => void vi.unstubAllEnvs());

const range = (lowest: number, highest: number) =>
  Array.from({ length: highest - lowest + 1 }, (_, index) => lowest + index);

test.each([
  ['1-10/3 * * * *', 'minutes', [1, 4, 7, 10]],
  ['01,5,58-59 * * * *', 'minutes', [1, 5, 58, 59]],
  ['* */9 * * *', 'hours', [0, 9, 18]],
  ['* * */15 * *', 'days', [1, 16, 31]],
  ['* * * 2-4 *', 'months', [2, 3, 4]],
  ['* * * * 7', 'weekdays', [0]],
  ['* * * * 5-7', 'weekdays', [0, 5, 6]],
  ['* * * * *', 'weekdays', range(0, 6)],
] as const)('%s has as its %s %j', (expression, field, values) => {
  const parsed = parseCron(expression);
  // A refused expression gives false here, so the test fails on the comparison instead of
  // throwing.
  expect(parsed.ok && [...parsed.value[field]].sort((one, other) => one - other)).toEqual(values);
});

test('an expression is kept with single blanks, whatever stood between its fields', () => {
  expect(parseCron(' 0  9\t* * 1-5\n')).toMatchObject({ ok: true, value: { expression: '0 9 * * 1-5' } });
});

test.each(['', '* * * *', '* * * * * *'])('"%s" hasn\'t five fields', (expression) => {
  expect(parseCron(expression)).toMatchObject({ ok: false, reason: expect.stringContaining('exactly five fields') });
});

test.each([
  '*/0 * * * *',
  '*/ * * * *',
  '5/10 * * * *',
  '1,,2 * * * *',
  ',1 * * * *',
  '60 * * * *',
  '-1 * * * *',
  '* 22-2 * * *',
  '1-2-3 * * * *',
  '*/5/2 * * * *',
  '* * 0 * *',
  '* * * * MON',
  '* * * * 8',
])('"%s" has a field that is not valid', (expression) => {
  expect(parseCron(expression)).toMatchObject({ ok: false, reason: expect.stringContaining('not valid') });
});

/** The runs that follow a moment, up to the one that is told last. */
function runsAfter(expression: string, from: string, count: number): readonly (string | null)[] {
  const cron = parseCron(expression);
  if (!cron.ok) throw new Error(cron.reason);
  const runs: (string | null)[] = [];
  let after: number | null = new Date(from).getTime();
  // Each run is the starting point for the next. A null is kept as the last entry and ends the
  // loop.
  while (after !== null && runs.length < count) {
    after = nextAfter(cron.value, after);
    runs.push(after === null ? null : new Date(after).toISOString().slice(0, 16));
  }
  return runs;
}

test.each([
  ['30 9 * * *', '2026-01-05T09:30:20+01:00', ['2026-01-06T08:30']],
  ['30 9 * * *', '2026-01-05T09:29:59+01:00', ['2026-01-05T08:30']],
  ['* * * * *', '2026-01-05T00:00:30+01:00', ['2026-01-04T23:01']],
  ['0 0 29 2 *', '2028-02-29T00:00:00+01:00', ['2032-02-28T23:00']],
  ['0 0 29 2 *', '2096-03-01T00:00:00+01:00', ['2104-02-28T23:00']],
  ['0 0 31 4 *', '2026-01-05T00:00:00+01:00', [null]],
  // Either of two restricted day fields is enough, but "*" with a step counts as unrestricted.
  ['0 9 13 * 5', '2026-01-10T00:00:00+01:00', ['2026-01-13T08:00', '2026-01-16T08:00']],
  ['0 9 */2 * 5', '2026-01-01T00:00:00+01:00', ['2026-01-09T08:00', '2026-01-23T08:00']],
  // The clock goes from 02:00 to 03:00, at 01:00 UTC.
  ['30 2 * * *', '2026-03-28T12:00:00+01:00', ['2026-03-29T01:30', '2026-03-30T00:30']],
  ['*/15 * * * *', '2026-03-29T01:30:00+01:00', ['2026-03-29T00:45', '2026-03-29T01:00', '2026-03-29T01:15']],
  // The clock goes from 03:00 back to 02:00, at 01:00 UTC.
  ['30 2 * * *', '2026-10-24T12:00:00+02:00', ['2026-10-25T00:30', '2026-10-26T01:30']],
  ['*/30 * * * *', '2026-10-25T02:00:00+02:00', ['2026-10-25T00:30', '2026-10-25T02:00', '2026-10-25T02:30']],
])('"%s" runs in Berlin after %s at %j UTC', (expression, from, runs) => {
  expect(runsAfter(expression, from, runs.length)).toEqual(runs);
});

// Intervals that cron can't express are rounded down to whole hours: 119 minutes to one hour, 1439
// to 23.
test.each([
  [0, null],
  [1.5, null],
  [1, '*/1 * * * *'],
  [59, '*/59 * * * *'],
  [60, '0 * * * *'],
  [119, '0 * * * *'],
  [120, '0 */2 * * *'],
  [1439, '0 */23 * * *'],
  [1440, '0 0 * * *'],
])('an interval of %s minutes resembles %s', (minutes, expression) => {
  expect(cronEvery(minutes)).toBe(expression);
});
