/*
 * Checks the line that pointSummary writes about the records: their count, the measure picked for
 * comparison and the verdict against the chart. The second table covers a «Прочее» that the chart
 * may have folded by itself.
 */
import { expect, test } from 'vitest';
import type { ArtifactRecordsMeasure, ArtifactRecordsView } from '../../../contract/artifacts.ts';
import { pointSummary } from './records-view.ts';

/**
 * The defaults describe an average that matches its point, so a case states only what differs.
 */
const measure = (more: Partial<ArtifactRecordsMeasure>) =>
  ({ id: 'm', title: 'средний чек', agg: 'avg', point: 5, records: 5, matches: true, ...more }) as const;
const count = measure({ agg: 'count', title: 'Заказы' });

// A sum is picked before a count, and a count is used when it stands alone. A null in matches or
// records leaves just the head.
test.each<[number, readonly ArtifactRecordsMeasure[], string]>([
  [1234, [], '1 234 записи'],
  [12, [measure({ matches: null })], '12 записей'],
  [21, [count, measure({ agg: 'sum', records: 1000 })], '21 запись, сумма 1 000 — совпадает с точкой'],
  [3, [measure({ agg: 'sum', records: 1988.5044 })], '3 записи, сумма 1 988,5044 — совпадает с точкой'],
  [3, [measure({ records: 10 / 3 })], '3 записи, средний чек 3,33 — совпадает с точкой'],
  [3, [count], '3 записи, Заказы 5 — совпадает с точкой'],
  [2, [measure({ matches: false, point: 7 })], '2 записи, средний чек 5 — не совпадает с точкой (на графике 7)'],
  [2, [measure({ records: null, matches: false })], '2 записи'],
])('%i records with %j read "%s"', (records, measures, text) => {
  const summary = pointSummary({ point: { records, measures } } as unknown as ArtifactRecordsView, []);
  // Formatted numbers hold non-breaking spaces, while the expected texts use plain ones.
  expect(summary.replaceAll('\u00a0', ' ')).toBe(text);
});

test.each<[number, string]>([
  [1000, '3 записи, сумма 1 000 — совпадает с точкой'],
  [700, '3 записи без «Прочего»: его график сложил из мелких частей'],
])('of 1000 on the chart, with «Прочее», the records make up %i', (known, text) => {
  // The chart shows 700 + 300 = 1000. A known 1000 agrees with it; a known 700 is 300 short, so
  // «Прочее» counts as the chart's own bucket.
  const measures = [measure({ agg: 'sum', point: known, records: known })];
  const points = [
    { month: 'май', product: 'Стол', m: 700 },
    { month: 'май', product: 'Прочее', m: 300 },
  ];
  const summary = pointSummary({ point: { records: 3, measures } } as unknown as ArtifactRecordsView, points);
  expect(summary.replaceAll('\u00a0', ' ')).toBe(text);
});
