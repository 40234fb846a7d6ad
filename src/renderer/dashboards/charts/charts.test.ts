import { expect, test } from 'vitest';
import type { ShownChart } from '../../../dashboard-spec/shown/shown-spec.ts';
import type { Cell } from '../../../dashboard-spec/slices/slice-results.ts';
import type { Semantic } from '../../../dashboard-spec/spec-fields.ts';
import { PALETTE } from '../formatting/palette.ts';
import { buildChartOption } from './build-chart-option.ts';
import { buildCategoryMap, categoryColor, colorFor, labelOn } from './chart-colors.ts';
import type { ChartContext } from './chart-context.ts';
import { buildModel, keyIndexes } from './chart-model.ts';
import { pickedRows } from './picked-points.ts';
import { axisScale, axisTick } from './pieces/axes.ts';
import { changeNote, tooltipHtml } from './pieces/tooltip.ts';
import { buildSparkOption } from './spark-option.ts';
import { histogramBins } from './types/histogram.ts';

const ROUBLES: Semantic = { t: 'money', currency: 'RUB' };
const MONTHS: Semantic = { t: 'date', grain: 'month' };
const plain = (text: string) => text.replaceAll('\u00a0', ' ');

const column = (id: string, semantic: Semantic = { t: 'category' }) => ({ id, title: id, semantic });

/** Its columns are named by their ids; those not told otherwise hold roubles, the first one categories. */
function chartOf(
  type: ShownChart['type'],
  enc: ShownChart['enc'],
  rows: Cell[][],
  {
    ids = ['x', 'y'],
    semantics = {},
    ...rest
  }: Partial<ShownChart> & { ids?: string[]; semantics?: Record<string, Semantic> } = {},
): ShownChart {
  const columns = ids.map((id, place) => column(id, semantics[id] ?? (place === 0 ? { t: 'category' } : ROUBLES)));
  return { type, title: 'График', enc, data: { columns, rows }, provenance: { dataset: 'd', metrics: [] }, ...rest };
}

const theme = Object.fromEntries(
  ['font', 'text', 'muted', 'grid', 'axis', 'surface', 'popover', 'border', 'hover'].map((key) => [key, '#888888']),
) as unknown as ChartContext['theme'];
const context: ChartContext = {
  ...{
    width: 600,
    theme,
    animate: false,
    print: false,
    controls: true,
    hidden: new Set<string>(),
    palette: PALETTE.light,
  },
  ...{ categories: { index: new Map() }, provenanceLine: '', originLine: '' },
};

interface Mark {
  readonly value: unknown;
  readonly label?: { readonly formatter: () => string };
}
interface Option {
  readonly series: readonly { readonly name?: string; readonly type: string; readonly data: readonly Mark[] }[];
  readonly tooltip: { readonly formatter: (params: unknown) => string };
  readonly yAxis: { readonly scale?: boolean };
}
function draw(chart: ShownChart, place: Partial<ChartContext> = {}) {
  const { option, height } = buildChartOption(chart, { ...context, ...place });
  const { series, tooltip, yAxis } = option as unknown as Option;
  const labels = series.map(({ data }) => data.map(({ label }) => (label ? plain(label.formatter()) : '')));
  return { series, labels, yAxis, height, tooltipAt: (params: unknown) => plain(tooltip.formatter(params)) };
}

test('a table becomes categories with aligned series', () => {
  const byColor = chartOf(
    'bar',
    { x: 'x', y: 'y', color: 'c' },
    [
      ['А', 1, 'п'],
      ['Б', 2, 'п'],
      ['Б', 3, 'ф'],
      ['Б', 4, 'ф'],
    ],
    {
      ids: ['x', 'y', 'c'],
      semantics: { c: { t: 'category' } },
    },
  );
  expect(buildModel(byColor)).toMatchObject({
    cats: ['А', 'Б'],
    series: [
      { name: 'п', values: [1, 2] },
      { name: 'ф', values: [null, 4] },
    ],
    multi: true,
  });
  const byTime = chartOf(
    'line',
    { x: 'x', y: 'y' },
    [
      ['2024-03', 3],
      ['2024-01', '1'],
      ['итого', 9],
    ],
    { semantics: { x: MONTHS } },
  );
  expect(buildModel(byTime)).toMatchObject({
    cats: ['итого', '2024-01', '2024-03'],
    series: [{ values: [9, null, 3] }],
  });
});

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
  expect([...keyIndexes(...given)]).toEqual(places);
});

test('a name keeps its colour on all charts, and the rest is grey', () => {
  const names = (...texts: string[]) => ({
    ...{ kind: 'chart' as const, id: texts.join('') },
    chart: chartOf(
      'donut',
      { x: 'x', value: 'y' },
      texts.map((text) => [text, 1]),
    ),
  });
  const map = buildCategoryMap({ blocks: [names('А', 'Б', 'Прочее'), names('В', 'Б')] });
  const colors = ['А', 'Б', 'В', 'Прочее', 'нет такого'].map((name) => categoryColor(map, PALETTE.light, name));
  const { categorical, other } = PALETTE.light;
  expect(colors).toEqual([categorical[0], categorical[1], categorical[2], other, other]);
  const crowded = buildCategoryMap({ blocks: [names(...'АБВГДЕЖЗИ')] });
  expect(categoryColor(crowded, PALETTE.light, 'И')).toBe(other);
});

test('rows without a name are drawn under a word of their own, and a click finds them', () => {
  const chart = chartOf('donut', { x: 'x', value: 'y' }, [
    ['А', 1],
    [null, 2],
  ]);
  const categories = buildCategoryMap({ blocks: [{ kind: 'chart', id: 'a', chart }] });
  const { series } = draw(chart, { categories });
  const color = PALETTE.light.categorical[1];
  expect(series[0]?.data[1]).toMatchObject({ name: 'пусто', value: 2, itemStyle: { color } });
  expect(pickedRows(chart, { category: 'пусто' })).toEqual([1]);
});

test('colours tell on which side of zero a value lies, and text on them can be read', () => {
  const chart = chartOf('bar', { x: 'x', y: 'y' }, [], { colorRole: 'diverging' });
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

test.each<[number | null, number, Semantic, string]>([
  [4, 5, ROUBLES, '+25% к пред. месяцу'],
  [10, 12, { t: 'percent' }, '+2,0 п.п. к пред. месяцу'],
  [0, 5, ROUBLES, ''],
  [null, 5, ROUBLES, ''],
])('from %s to %d as %j is "%s"', (before, after, semantic, note) => {
  expect(plain(changeNote({ values: [before, after] }, 1, semantic, 'month'))).toBe(note);
});

test('a tooltip shows texts as text', () => {
  const html = tooltipHtml({ originLine: '<i>', provenanceLine: '' }, '<b>', [{ label: '"&', value: '<u>' }]);
  expect(html).not.toMatch(/<[biu]>/);
});

const regions = (count: number) => Array.from({ length: count }, (_, place): Cell[] => [`Р${place}`, 100 - place]);

test.each<[string, ShownChart, number]>([
  ['5 bars', chartOf('bar', { x: 'x', y: 'y' }, regions(5)), 220],
  ['25 bars', chartOf('bar', { x: 'x', y: 'y' }, regions(25)), 720],
  ['6 stacks', chartOf('bar_stacked', { x: 'x', y: 'y' }, regions(6)), 280],
  ['8 stacks', chartOf('bar_stacked', { x: 'x', y: 'y' }, regions(8)), 310],
  ['a long name', chartOf('bar_stacked', { x: 'x', y: 'y' }, [['Тринадцатьбукв', 1]]), 180],
])('the height of %s', (_, chart, height) => {
  expect(draw(chart).height).toBe(height);
});

test('a stack has the total of what is shown at its end, also where its last series has no value', () => {
  const chart = chartOf(
    'bar_stacked',
    { x: 'x', y: ['a', 'b'] },
    [
      ['А', 1, 2],
      ['Б', 3, null],
    ],
    { ids: ['x', 'a', 'b'] },
  );
  const { labels, tooltipAt } = draw(chart);
  expect(labels).toEqual([
    ['', ''],
    ['', ''],
    ['3 ₽', '3 ₽'],
  ]);
  const marks = [0, 1].map((seriesIndex) => ({ seriesIndex, dataIndex: 1, color: '#000000' }));
  const tooltip = tooltipAt(marks);
  for (const text of ['100% от столбца', '—', 'Всего: 3 ₽']) expect(tooltip).toContain(text);

  const ofShown = draw(chart, { hidden: new Set(['a']) });
  expect(ofShown.labels[2]).toEqual(['2 ₽', '']);
  expect(ofShown.tooltipAt([{ seriesIndex: 1, dataIndex: 0, color: '#000000' }])).toContain('100% от столбца');
});

test('a lollipop has one label a value, and its dot tells what its stem tells', () => {
  const { labels, tooltipAt } = draw(
    chartOf('lollipop', { x: 'x', y: 'y' }, [
      ['А', 5],
      ['Б', -3],
    ]),
  );
  expect(labels).toEqual([
    ['', '−3 ₽'],
    ['5 ₽', ''],
  ]);
  const at = (seriesIndex: number) => tooltipAt({ seriesIndex, dataIndex: 0, color: '#000000' });
  expect(at(1)).toBe(at(0));
});

test('bars over dates are columns, a close range gets an axis of its own, and names are no templates', () => {
  const months = (...values: number[]) => values.map((value, place): Cell[] => [`2024-0${place + 1}`, value, value]);
  const time = { semantics: { x: MONTHS } };
  expect(draw(chartOf('bar', { x: 'x', y: 'y' }, months(1, 5, 2), time)).labels).toEqual([['', '5 ₽', '2 ₽']]);
  const scaleOf = (type: 'line' | 'area', ...values: number[]) =>
    draw(chartOf(type, { x: 'x', y: 'y' }, months(...values), time)).yAxis.scale;
  expect([scaleOf('line', 900, 1100), scaleOf('area', 900, 1100), scaleOf('line', 500, 1000)]).toEqual([
    true,
    false,
    false,
  ]);

  const several = chartOf('line', { x: 'x', y: ['Цех {c}', 'b'] }, months(1, 2), {
    ids: ['x', 'Цех {c}', 'b'],
    ...time,
  });
  const [line] = draw(several).series as unknown as readonly { endLabel: { formatter: () => string } }[];
  expect(line?.endLabel.formatter()).toBe('Цех {c}');
});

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
  [[], [], []],
])('%j falls into %j', (values, labels, counts) => {
  const chart = chartOf(
    'histogram',
    { x: 'x' },
    values.map((value) => [value]),
    { ids: ['x'], semantics: { x: { t: 'number' } } },
  );
  const bins = histogramBins(chart);
  expect([bins.labels.map(plain), bins.values]).toEqual([labels, counts]);
  expect(bins.rows.map((rows) => rows.length)).toEqual(counts);
  expect(bins.rows.flat()).toEqual([...values.keys()]);
});

test('bubbles grow with the area, keep their rows and lie smallest on top', () => {
  const rows: Cell[][] = [
    ['малый', 1, 1, 1],
    ['пустой', 'нет', 1, 25],
    ['большой', 2, 2, 100],
  ];
  const { series, labels } = draw(
    chartOf('bubble', { x: 'x', y: 'y', size: 's' }, rows, { ids: ['name', 'x', 'y', 's'] }),
  );
  expect(series[0]?.data).toMatchObject([
    { row: 2, symbolSize: 44, value: [2, 2] },
    { row: 1, symbolSize: 22, value: [null, 1] },
    { row: 0, symbolSize: 6, value: [1, 1] },
  ]);
  expect(labels[0]?.[0]).toBe('большой');
});

test('a sparkline runs by time', () => {
  const points: [string, number][] = [
    ['2024-02', 3],
    ['2023-12', 1],
    ['2024-01', 2],
  ];
  const { series, tooltip } = buildSparkOption({ semantic: ROUBLES, points }, context) as unknown as Option;
  expect(series[0]?.data).toEqual([1, 2, 3]);
  expect(plain(tooltip.formatter([{ dataIndex: 0 }]))).toBe('декабрь 2023: <b>1 ₽</b>');
});
