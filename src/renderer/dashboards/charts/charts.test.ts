/*
 * Feeds small hand-made tables through the steps that turn a chart into a picture and compares
 * what comes out. Many cases build a chart with `chartOf` from an encoding, the meaning of its
 * columns and raw rows, then hand it to the model, colour or histogram code; others call the axis,
 * tooltip and sparkline helpers directly. The case about clicks goes full circle, from rows to
 * drawn names and back to row numbers. Cases share only constants, so they can run in any order.
 */
import { expect, test } from 'vitest';
import type { Semantic } from '../../../dashboard-spec/spec-fields.ts';
import { PALETTE } from '../formatting/palette.ts';
import { buildCategoryMap, categoryColor, colorFor, labelOn } from './chart-colors.ts';
import { buildModel, keyIndexes } from './chart-model.ts';
import { pickedRows } from './picked-points.ts';
import { axisScale, axisTick, categoryAxis } from './pieces/axes.ts';
import { changeNote, tooltipHtml } from './pieces/chart-tooltip.ts';
import { buildSparkOption } from './spark-option.ts';
import { chartOf, context, drawn, MONTH, NAME, NUMBER, plain, ROUBLES } from './test-chart.ts';
import { histogramBins } from './types/histogram.ts';

const XY = { x: NAME, y: ROUBLES };

test('a table becomes categories with aligned series', () => {
  const byColor = chartOf('bar', { x: 'x', y: 'y', color: 'c' }, { ...XY, c: NAME }, [
    ['А', 1, 'п'],
    ['Б', 2, 'п'],
    ['Б', 3, 'ф'],
    ['Б', 4, 'ф'],
  ]);
  // Both rows of 'Б' and 'ф' fall on one place and are added up, 3 + 4 = 7. 'ф' has no row at 'А',
  // which must stay null: a zero would claim a measured value.
  expect(buildModel(byColor)).toMatchObject({
    cats: ['А', 'Б'],
    series: [
      { name: 'п', values: [1, 2] },
      { name: 'ф', values: [null, 7] },
    ],
    multi: true,
  });
  const byTime = chartOf('line', { x: 'x', y: 'y' }, { x: MONTH, y: ROUBLES }, [
    ['2024-03', 3],
    ['2024-01', '1'],
    ['итого', 9],
  ]);
  // 'итого' is no date and sorts as time zero, ahead of the months. The absent February gets a
  // place written as a full date, while given dates keep their own text. The text '1' is not read
  // as a number, so January is null just like the empty month.
  expect(buildModel(byTime)).toMatchObject({
    cats: ['итого', '2024-01', '2024-02-01', '2024-03'],
    series: [{ values: [9, null, null, 3] }],
  });
});

// Places are indexes into the values, not the values themselves. Without `time`, -7, 7 and 3 are
// picked; with it, the last value and 7. `allIfFew` lets short lists through whole, nulls
// included, but doesn't override 'none'.
test.each<[Parameters<typeof keyIndexes>, number[]]>([
  [
    [[null, 3, -7, 7, 1], 'key'],
    [2, 3, 1],
  ],
  [
    [[null, 3, -7, 7, 1], 'key', { time: true }],
    [4, 3],
  ],
  [
    [[null, 3], 'key', { allIfFew: 2 }],
    [0, 1],
  ],
  [[[1, 2], 'none', { allIfFew: 2 }], []],
])('of %j the places %j are written', (given, places) => {
  // Spreading keeps the order in which places were added, so that order is compared too.
  expect([...keyIndexes(...given)]).toEqual(places);
});

test('a name keeps its colour on all charts, and the rest is grey', () => {
  const names = (...texts: string[]) => ({
    ...{ kind: 'chart' as const, id: texts.join('') },
    chart: chartOf(
      'donut',
      { x: 'x', value: 'y' },
      XY,
      texts.map((text) => [text, 1]),
    ),
  });
  const map = buildCategoryMap({ blocks: [names('А', 'Б', 'Прочее'), names('В', 'Б')] });
  const colors = ['А', 'Б', 'В', 'Прочее', 'нет такого'].map((name) => categoryColor(map, PALETTE.light, name));
  const { categorical, other } = PALETTE.light;
  // Colours go out by first appearance across blocks: 'Б' comes back in the second chart without
  // using up another, so 'В' gets the third. 'Прочее' takes no slot, and a name that the map
  // doesn't know falls back to the same grey.
  expect(colors).toEqual([categorical[0], categorical[1], categorical[2], other, other]);
  // The string is spread into nine one-letter names, of which the ninth no longer gets a colour of
  // its own.
  const crowded = buildCategoryMap({ blocks: [names(...'АБВГДЕЖЗИ')] });
  expect(categoryColor(crowded, PALETTE.light, 'И')).toBe(other);
});

test('rows without a name are drawn under a word of their own, others in one line, and a click finds them', () => {
  const chart = chartOf('donut', { x: 'x', value: 'y' }, XY, [
    ['Юг\nи Кавказ', 1],
    [null, 2],
    ['__proto__', 3],
  ]);
  const categories = buildCategoryMap({ blocks: [{ kind: 'chart', id: 'a', chart }] });
  const { series } = drawn(chart, { categories });
  const color = PALETTE.light.categorical[1];
  expect(series[0].data[1]).toMatchObject({ name: 'пусто', value: 2, itemStyle: { color } });
  // The click carries the drawn word, not the null of the table, so `pickedRows` has to rename the
  // rows just as drawing did before it compares them.
  expect(pickedRows(chart, { category: 'пусто' })).toEqual([1]);
  expect(series[0].data[0].name).toBe('Юг и Кавказ');
  expect(pickedRows(chart, { category: 'Юг и Кавказ' })).toEqual([0]);
  // The charting library would write what it knows of this one into every object of the page.
  expect(series[0].data[2].name).toBe('__proto__\u2060');
  expect(pickedRows(chart, { category: series[0].data[2].name })).toEqual([2]);
});

test('colours tell on which side of zero a value lies, and text on them can be read', () => {
  const chart = chartOf('bar', { x: 'x', y: 'y' }, XY, [], { colorRole: 'diverging' });
  // The range is lopsided on purpose: its upper end must still reach the last colour of the scale,
  // and null must take the middle one.
  const colorOf = (value: number | null) => colorFor(context, chart, '', value, [-10, 20]);
  expect([colorOf(20), colorOf(null)]).toEqual([PALETTE.light.div[4], PALETTE.light.div[2]]);
  expect(colorOf(0)).not.toBe(colorOf(null));
  expect(['#1baf7a', '#eda100', '#2a78d6', '#6250d6'].map(labelOn)).toEqual([
    '#1b1915',
    '#1b1915',
    '#ffffff',
    '#ffffff',
  ]);
});

// Thousands are shortened only from 10 000 on, so 9500 keeps plain roubles while 12 000 divides
// its ticks by 1000. Percents are never scaled, however large. The tick 1,14 guards against
// rounding that would make neighbouring ticks read the same.
test.each<[number, Semantic, string, number, string]>([
  [9500, ROUBLES, '₽', 2000, '2 000'],
  [12_000, ROUBLES, 'тыс. ₽', 10_000, '10'],
  [2_500_000, { t: 'count', unit: 'заказ' }, 'млн заказов', 1_500_000, '1,5'],
  [1_180_000, ROUBLES, 'млн ₽', 1_140_000, '1,14'],
  [50_000, { t: 'percent' }, '', 12.5, '12,5%'],
])('an axis up to %d of %j is named "%s", and %d reads "%s"', (largest, semantic, name, value, text) => {
  const scale = axisScale(largest, semantic);
  expect([plain(scale.name), plain(axisTick(semantic, scale.div)(value))]).toEqual([name, text]);
});

test('days of several years are told apart on their axis', () => {
  const days = (...dates: string[]) => categoryAxis(context, dates, { t: 'date', grain: 'day' }).axisLabel.formatter;
  // These ends lie 365 days apart, within the limit of 366, so the year is left out. The next pair
  // spans 667 days and needs it.
  expect(plain(days('2024-03-05', '2025-03-05')('2024-03-05'))).toBe('5 мар');
  expect(plain(days('2024-03-05', '2026-01-01')('2024-03-05'))).toBe('05.03.2024');
});

// From 4 to 5 is 1 / 4 = 25%, but percents are subtracted, 12 - 10, and told in points. A zero or
// null before gives no note, as there is nothing to divide by or compare with.
test.each<[number | null, number, Semantic, string]>([
  [4, 5, ROUBLES, '+25% к пред. месяцу'],
  [10, 12, { t: 'percent' }, '+2,0 п.п. к пред. месяцу'],
  [0, 5, ROUBLES, ''],
  [null, 5, ROUBLES, ''],
])('from %s to %d as %j is "%s"', (before, after, semantic, note) => {
  const model = { cats: ['2024-01', '2024-02'], step: 'month' } as const;
  expect(plain(changeNote(model, { values: [before, after], semantic }, 1))).toBe(note);
});

test('a tooltip shows texts as text', () => {
  const html = tooltipHtml({ originLine: '<i>', provenanceLine: '' }, '<b>', [{ label: '"&', value: '<u>' }]);
  // The tooltip's own tags carry a class, as in `<b class=`, so a bare tag could only come from
  // the texts passed in.
  expect(html).not.toMatch(/<[biu]>/);
});

// A value on an edge belongs to the bin that begins there: 10 opens '10 – 12,5', and 1 300 000
// opens a third bin. Empty bins in between are kept, equal values still get a bin of width 1, and
// no values give no bins.
test.each<[number[], string[], number[]]>([
  [
    Array.from({ length: 100 }, (_, value) => value),
    ['0 – 20', '20 – 40', '40 – 60', '60 – 80', '80 – 100'],
    [20, 20, 20, 20, 20],
  ],
  [
    [0, 2, 3, 4, 10],
    ['0 – 2,5', '2,5 – 5', '5 – 7,5', '7,5 – 10', '10 – 12,5'],
    [2, 2, 0, 0, 1],
  ],
  [[5, 5, 5], ['5 – 6'], [3]],
  [
    [1_200_000, 1_260_000, 1_300_000],
    ['1,2 – 1,25 млн', '1,25 – 1,3 млн', '1,3 – 1,35 млн'],
    [1, 1, 1],
  ],
  [[], [], []],
])('%j falls into %j', (values, labels, counts) => {
  const chart = chartOf(
    'histogram',
    { x: 'x' },
    { x: NUMBER },
    values.map((value) => [value]),
  );
  const bins = histogramBins(buildModel(chart));
  expect([bins.labels.map(plain), bins.values]).toEqual([labels, counts]);
  expect(bins.rows.map((rows) => rows.length)).toEqual(counts);
  // The values of each case ascend, so joining the bins must give back every row number once and
  // in order; a lost or doubled row would show here.
  expect(bins.rows.flat()).toEqual([...values.keys()]);
});

test('a sparkline runs by time', () => {
  const points: [string, number][] = [
    ['2024-02', 3],
    ['2023-12', 1],
    ['2024-01', 2],
  ];
  // biome-ignore lint/suspicious/noExplicitAny: the charting library reads it as it comes.
  const { series, tooltip } = buildSparkOption({ semantic: ROUBLES, points }, context) as any;
  expect(series[0].data).toEqual([1, 2, 3]);
  // Index 0 means the first point after sorting, December, though February was given first.
  expect(plain(tooltip.formatter([{ dataIndex: 0 }]))).toBe('декабрь 2023: <b>1 ₽</b>');
});
