import { expect, test } from 'vitest';
import type { ShownChart } from '../../../dashboard-spec/shown/shown-spec.ts';
import type { Cell } from '../../../dashboard-spec/slices/slice-results.ts';
import type { Semantic } from '../../../dashboard-spec/spec-fields.ts';
import { PALETTE } from '../formatting/palette.ts';
import { buildChartOption } from './build-chart-option.ts';
import type { ChartContext } from './chart-context.ts';
import type { Tile } from './types/tree-nodes.ts';

const NAME: Semantic = { t: 'category' };
const MONTH: Semantic = { t: 'date', grain: 'month' };
const NUMBER: Semantic = { t: 'number' };
const ROUBLES: Semantic = { t: 'money', currency: 'RUB' };

const context = {
  ...{ width: 600, animate: false, print: false, controls: true, hidden: new Set<string>(), palette: PALETTE.light },
  ...{
    theme: { surface: '#ffffff', axis: '#888888', muted: '#888888' },
    categories: { index: new Map() },
    provenanceLine: '',
    originLine: '',
  },
} as unknown as ChartContext;

type Columns = Readonly<Record<string, Semantic>>;

/** Columns are named by their ids. */
function draw(type: ShownChart['type'], enc: ShownChart['enc'], columns: Columns, rows: Cell[][], print = false) {
  const data = { columns: Object.entries(columns).map(([id, semantic]) => ({ id, title: id, semantic })), rows };
  const chart: ShownChart = { type, title: 'График', enc, data, provenance: { dataset: 'd', metrics: [] } };
  const { option, height } = buildChartOption(chart, { ...context, print });
  // biome-ignore lint/suspicious/noExplicitAny: the charting library reads it as it comes.
  const drawn = option as any;
  const tooltipAt = (mark: unknown): string =>
    drawn.tooltip
      .formatter(mark)
      .replace(/<[^>]+>/g, ' ')
      .replace(/[\s\u00a0]+/g, ' ')
      .trim();
  return { ...drawn, height, tooltipAt };
}

interface ShortTile {
  readonly [name: string]: readonly [value: number, rows: readonly number[], children?: ShortTile];
}
const short = (tiles: readonly Tile[]): ShortTile =>
  Object.fromEntries(
    tiles.map(({ name, written, rows, children }) => [
      name,
      children ? [written, rows, short(children)] : [written, rows],
    ]),
  );

test.each<[string, Cell[][], ShortTile]>([
  [
    'codes stand under their parents, which keep their own values',
    [
      ['1', 90],
      ['1.1', 40],
      ['1.2', 50],
      ['2', 30],
      ['2.1', 30],
    ],
    { 1: [90, [0, 1, 2], { '1.1': [40, [1]], '1.2': [50, [2]] }], 2: [30, [3, 4], { '2.1': [30, [4]] }] },
  ],
  [
    'a parent without a row is as large as its children',
    [
      ['1.1.1', 5],
      ['1.1.2', 6],
      ['1', 20],
    ],
    { 1: [20, [0, 1, 2], { '1.1': [11, [0, 1], { '1.1.1': [5, [0]], '1.1.2': [6, [1]] }] }] },
  ],
  [
    'rows of one name are one tile',
    [
      ['А', 1],
      ['Б', 2],
      ['А ', 3],
    ],
    { А: [4, [0, 2]], Б: [2, [1]] },
  ],
])('a treemap: %s', (_, rows, tiles) => {
  const { series } = draw('treemap', { x: 'x', value: 'y' }, { x: NAME, y: ROUBLES }, rows);
  expect(short(series[0].data)).toEqual(tiles);
});

test('groups of a treemap are told apart by colour, the largest first and the rest in grey', () => {
  const rows = [
    ['а', 'Прочее', 9],
    ['б', 'Юг', 1],
    ['в', 'Север', 5],
    ['г', 'Юг', 2],
  ];
  const { series } = draw('treemap', { x: 'x', color: 'g', value: 'y' }, { x: NAME, g: NAME, y: ROUBLES }, rows);
  const { categorical, other } = PALETTE.light;
  const colors = series[0].data.map(({ name, itemStyle }: Tile) => [name, itemStyle.color]);
  expect(colors).toEqual([
    ['Прочее', other],
    ['Север', categorical[1]],
    ['Юг', categorical[2]],
  ]);
  expect(short(series[0].data)).toMatchObject({ Юг: [3, [1, 3], { б: [1, [1]], г: [2, [3]] }] });
});

test('rings never run into each other: a code is drawn no smaller than what stands under it', () => {
  const rows = [
    ['1', 10],
    ['1.1', 40],
    ['1.2', 50],
    ['2', 30],
  ];
  const { series, tooltipAt } = draw('sunburst', { x: 'x', value: 'y' }, { x: NAME, y: ROUBLES }, rows);
  const [two, one] = series[0].data;
  expect([two.name, two.value, one.name, one.value]).toEqual(['2', 30, '1', 90]);
  expect(tooltipAt({ data: one })).toBe('1 10 ₽ 8,3% от итога');
});

test.each<[string, Cell[][], number[][]]>([
  [
    'a total without a value',
    [
      ['Начало', 100],
      ['Рост', 30],
      ['Спад', -20],
      ['Итого', null],
    ],
    [
      [0, 100],
      [100, 130],
      [130, 110],
      [0, 110],
    ],
  ],
  [
    'a total of its own',
    [
      ['Начало', 110],
      ['Итого', 120],
      ['Рост', 5],
    ],
    [
      [0, 110],
      [0, 120],
      [120, 125],
    ],
  ],
  [
    'a missing change',
    [
      ['А', 10],
      ['Б', null],
      ['В', -15],
    ],
    [
      [0, 10],
      [10, 10],
      [10, -5],
    ],
  ],
])('steps of a waterfall: %s', (_, rows, steps) => {
  const { series } = draw('waterfall', { x: 'x', y: 'y' }, { x: NAME, y: ROUBLES }, rows);
  expect(series[0].data.map(([, ...ends]: number[]) => ends)).toEqual(steps);
});

test.each<[string, Columns, Cell[][], number[][]]>([
  [
    'own units, own ranges',
    { a: NUMBER, b: NUMBER, c: ROUBLES },
    [
      [3, -30, 4],
      [47, 120, 4],
    ],
    [
      [0, 60],
      [-50, 150],
      [4, 5],
    ],
  ],
  [
    'one unit, one range',
    { a: ROUBLES, b: ROUBLES, c: ROUBLES },
    [
      [3, 20, 30],
      [47, 5, 6],
    ],
    [
      [0, 60],
      [0, 60],
      [0, 60],
    ],
  ],
  [
    'fractions',
    { a: NUMBER, b: NUMBER, c: NUMBER },
    [
      [0.3, 0, 1],
      [0.7, 0, 2],
    ],
    [
      [0.3, 0.7],
      [0, 0.25],
      [1, 2],
    ],
  ],
])('axes of a parallel chart: %s', (_, columns, values, ranges) => {
  const rows = values.map((cells, row) => [`Объект ${row}`, ...cells]);
  const { parallelAxis } = draw('parallel', { x: 'x', y: ['a', 'b', 'c'] }, { x: NAME, ...columns }, rows);
  for (const [place, [min, max]] of ranges.entries()) {
    expect(parallelAxis[place].min).toBeCloseTo(min!);
    expect(parallelAxis[place].max).toBeCloseTo(max!);
  }
});

test('a heatmap stands in calendar order, and each cell leads to its row', () => {
  const rows = [
    ['2024-03', 'Юг', 5],
    ['2024-01', 'Север', 7],
    ['2024-01', 'Юг', null],
  ];
  const { xAxis, yAxis, series, visualMap, tooltipAt } = draw(
    'heatmap',
    { x: 'm', y: 'g', value: 'y' },
    { m: MONTH, g: NAME, y: ROUBLES },
    rows,
  );
  expect([xAxis.data, yAxis.data]).toEqual([
    ['2024-01', '2024-03'],
    ['Юг', 'Север'],
  ]);
  const cells = series[0].data;
  expect(cells).toMatchObject([
    { value: [1, 0, 5], rows: [0] },
    { value: [0, 1, 7], rows: [1] },
    { value: [0, 0, null], rows: [2] },
  ]);
  expect(tooltipAt({ data: cells[0] })).toBe('март 2024 · Юг 5 ₽');
  expect(visualMap.formatter(5)).toBe('5\u00a0₽');
});

test('a correlation tells how many rows it rests on; a pair without one is drawn as such', () => {
  const rows = [
    ['a', 'b', -0.351, 40],
    ['a', 'c', null, 0],
  ];
  const columns = { x: NAME, y: NAME, rho: NUMBER, n: { t: 'count' } as const };
  const { series, tooltipAt } = draw('correlogram', { x: 'x', y: 'y', value: 'rho' }, columns, rows);
  const [cell] = series[0].data;
  expect(series[0].label.formatter({ data: cell })).toBe('−0,35');
  expect(tooltipAt({ data: cell })).toBe('a · b −0,35 Строк в паре 40');
  expect(series[1].data).toEqual([[0, 1]]);
});

test('a stream names its own bands, and says which values are missing', () => {
  const rows = [
    ['2024-01', 'Юг', 30],
    ['2024-01', 'Север', 10],
    ['2024-02', 'Юг', 20],
    ['2024-03', 'Север', 8],
  ];
  const { series, tooltipAt } = draw(
    'streamgraph',
    { x: 'm', y: 'y', color: 'g' },
    { m: MONTH, g: NAME, y: ROUBLES },
    rows,
  );
  expect(series.map(({ data }: { data: unknown }) => data)).toEqual([
    [-20, -10, -4],
    [30, 20, 0],
    [10, 0, 8],
  ]);
  const marks = [0, 1, 2].map((seriesIndex) => ({ seriesIndex, dataIndex: 1, color: '#000000' }));
  expect(tooltipAt(marks)).toBe('февраль 2024 Юг 20 ₽ 100% от итога Север — Всего: 20 ₽');
});

test.each<[ShownChart['type'], ShownChart['enc'], Cell[][], string[]]>([
  [
    'funnel',
    { x: 'x', value: 'y' },
    [
      ['А', 0, 0],
      ['Б', 50, 0],
      ['В', 10, 0],
    ],
    ['А 0 ₽', 'Б 50 ₽ 100% от первого этапа', 'В 10 ₽ 20% от первого этапа'],
  ],
  [
    'bullet',
    { x: 'x', y: 'y', target: 'z' },
    [
      ['А', 5, 10],
      ['Б', 5, 0],
      ['В', 5, null],
    ],
    ['А y 5 ₽ 50% от цели z 10 ₽', 'Б y 5 ₽ z 0 ₽', 'В y 5 ₽ z —'],
  ],
])('what a %s compares with', (type, enc, rows, tooltips) => {
  const { tooltipAt } = draw(type, enc, { x: NAME, y: ROUBLES, z: ROUBLES }, rows);
  expect(rows.map((_, dataIndex) => tooltipAt({ dataIndex }))).toEqual(tooltips);
});

/** All formatters of an option record. */
function formattersIn(record: unknown): unknown[] {
  if (typeof record !== 'object' || record === null) return [];
  return Object.entries(record).flatMap(([key, value]) => (key === 'formatter' ? [value] : formattersIn(value)));
}

test.each<[ShownChart['type'], ShownChart['enc']]>([
  ...(['treemap', 'sunburst', 'funnel'] as const).map((type): [typeof type, ShownChart['enc']] => [
    type,
    { x: 'Цех {c}', value: 'a' },
  ]),
  ...(['waterfall', 'circular_bar', 'bullet'] as const).map((type): [typeof type, ShownChart['enc']] => [
    type,
    { x: 'Цех {c}', y: 'a', target: 'b' },
  ]),
  ...(['radar', 'parallel'] as const).map((type): [typeof type, ShownChart['enc']] => [
    type,
    { x: 'Цех {c}', y: ['a', 'b', 'c'] },
  ]),
  ['heatmap', { x: 'Цех {c}', y: 'Цех {c}', value: 'a' }],
])('no name in a %s is taken for a template', (type, enc) => {
  const rows = ['{a}', '{b|жирно}', '{c}'].map((name, row) => [name, row + 1, 2, 3]);
  const formatters = formattersIn(draw(type, enc, { 'Цех {c}': NAME, a: ROUBLES, b: ROUBLES, c: ROUBLES }, rows));
  expect(formatters.length).toBeGreaterThan(0);
  expect(formatters.filter((formatter) => typeof formatter !== 'function')).toEqual([]);
});
