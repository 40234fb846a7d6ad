/*
 * Pins down the estimate behind the refusal of costly diagrams: the days a chart counts for, the
 * dates each format can read, and the exact limits of length and time.
 */
import { expect, test } from 'vitest';
import { dateReader, diagramRefusal, ganttDays } from './diagram-refusal.ts';

const gantt = (...lines: readonly string[]) => ['gantt', ...lines].join('\n');

// Two dates count twice, as a task and as the span of the chart: 2 × 18,263 = 36,526. `5min` has
// no known unit and counts as nothing.
test.each([
  ['A : 2000-01-01, 2050-01-01', 36_526],
  ['A : 2000-01-01, 2049-12-31', 36_524],
  ['A : 2024-05-01, 30d', 30],
  ['A : 5y', 1825],
  ['A : 5min', 0],
  ['dateFormat DD.MM.YYYY\nA : 01.01.2020, 11.01.2020', 20],
])('a chart of %j counts as %d days', (task, days) => {
  expect(ganttDays(gantt(task))).toBe(days);
});

// Clock times are matched but dropped, and a format without any date field reads nothing. The last
// text has 120 characters, too many to be tried.
test.each([
  ['YYYY-MM-DD', '2020-12-31', '2020-12-31'],
  ['DD.MM.YYYY', '31.12.2020', '2020-12-31'],
  ['DD.MM.YYYY', '2020-12-31', null],
  ['YYYY-MM-DD HH:mm', '2020-12-31 10:30', '2020-12-31'],
  ['X', '86400', '1970-01-02'],
  ['x', '86400000', '1970-01-02'],
  ['HH:mm', '10:30', null],
  [`${'HH '.repeat(12)}YYYY`, '1 '.repeat(60), null],
])('with %s, %s is the day %s', (format, text, day) => {
  const date = dateReader(format)(text);
  expect(date === null ? null : new Date(date).toISOString().slice(0, 10)).toBe(day);
});

test('what would take too long isn’t drawn', () => {
  const flow = 'flowchart LR\n';
  expect(diagramRefusal(flow.padEnd(50_000, 'a'))).toBeNull();
  expect(diagramRefusal(flow.padEnd(50_001, 'a'))).toMatch(/too long/);
  expect(diagramRefusal(gantt('A : 36526d'))).toMatch(/too much time/);
  expect(diagramRefusal(`%%{init: {}}%%\n${gantt('A : 36526d')}`)).toMatch(/too much time/);
  expect(diagramRefusal('flowchart LR\n A[Стоимость 36526d]')).toBeNull();
});
