/*
 * Builds charts from a few hand-written rows and checks the option that would be drawn: sizes,
 * order, axis ranges, labels and tooltips. A test names the chart type, the columns its encoding
 * uses and the rows; `chartOf` makes the chart, and `drawn` gives its option together with helpers
 * that read labels and tooltips as text. Row numbers in the expectations are places in the rows
 * passed in, so reordering a test's rows changes them too.
 */
import { expect, test } from 'vitest';
import type { ShownChart } from '../../../dashboard-spec/shown/shown-spec.ts';
import type { Cell } from '../../../dashboard-spec/slices/slice-results.ts';
import { PALETTE } from '../formatting/palette.ts';
import { type Columns, chartOf, drawn, MONTH, NAME, NUMBER, ROUBLES } from './test-chart.ts';
import type { Tile } from './types/tree-nodes.ts';

const draw = (type: ShownChart['type'], enc: ShownChart['enc'], columns: Columns, rows: Cell[][]) =>
  drawn(chartOf(type, enc, columns, rows));

/**
 * The numbers after the value are places in the test's rows. Leaves have no third item.
 */
interface ShortTile {
  readonly [name: string]: readonly [value: number, rows: readonly number[], children?: ShortTile];
}
/**
 * Compares `written` and not `value`, the size drawn, which can be larger: in the test of the
 * rings a code is drawn as 90 while its tooltip says 10. The result is an object, so it says
 * nothing about the order of tiles; the test of the colours checks that on an array.
 */
const short = (tiles: readonly Tile[]): ShortTile =>
  Object.fromEntries(
    tiles.map(({ name, written, rows, children }) => [
      name,
      children ? [written, rows, short(children)] : [written, rows],
    ]),
  );

// A parent lists its own row and those of its descendants, so 1 has the rows 0, 1 and 2 but keeps
// its own 90. In the second case 1.1 has no row and becomes 5 + 6 = 11, while 1 stays at 20
// although its children make 11. In the third, the space after the second `А` is ignored: 1 + 3 =
// 4.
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
  // The sums are 9, 5 and 1 + 2 = 3, which gives the order. Colours go by place, and `Прочее` uses
  // up place 0 although it is grey, so `Север` starts at `categorical[1]`.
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
  // The children of 1 make 40 + 50 = 90, more than the 10 of its own row, so 90 is drawn.
  expect([two.name, two.value, one.name, one.value]).toEqual(['2', 30, '1', 90]);
  // The text keeps the 10 of the row, but its share is taken of the drawn sizes: 10 of 90 + 30 =
  // 120 is 8,3%.
  expect(tooltipAt({ data: one })).toBe('1 10 ₽ 8,3% от итога');
});

// Pairs are the start and end of a step. A total stands on zero: without a value it takes the
// running sum, 100 + 30 − 20 = 110. With a value of its own, 120, it also resets the sum, so the
// next change runs from 120 to 125. A missing change is a step of no height, and a sum may fall
// below zero, as 10 − 15 = −5 does.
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

// Plain numbers get a range for each column, widened to round ends: 3 to 47 becomes 0 to 60.
// Columns in roubles share one, so `b` also reaches 60 though its values end at 20. A column of
// equal values still needs some width: 4 and 4 give 4 to 5, two zeros give 0 to 0.25.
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
    // Ends that are fractions may be off by a rounding error, so they are compared closely, not
    // exactly.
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
  // No row is of February, yet the axis has it, so that the distance between January and March
  // stays true.
  expect([xAxis.data, yAxis.data]).toEqual([
    ['2024-01', '2024-02-01', '2024-03'],
    ['Юг', 'Север'],
  ]);
  const cells = series[0].data;
  // Cells keep the order of the rows, not of the axis. March is at 2 because the added February
  // takes 1, and the row without a value keeps its cell.
  expect(cells).toMatchObject([
    { value: [2, 0, 5], rows: [0] },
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
  // The encoding doesn't name `n`; the tooltip tells the count of rows all the same.
  const { series, tooltipAt } = draw('correlogram', { x: 'x', y: 'y', value: 'rho' }, columns, rows);
  const [cell] = series[0].data;
  expect(series[0].label.formatter({ data: cell })).toBe('−0,35');
  expect(tooltipAt({ data: cell })).toBe('a · b −0,35 Строк в паре 40');
  // The second series holds the places of pairs without a value: `a` is 0 across, and `c` is 1
  // after `b`.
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
  // The first series is the base on which the bands stand, at minus half the total of the month:
  // 40, 20 and 8 give −20, −10 and −4, which centres the stream on zero. A missing value is 0
  // here, as a band can't have a gap.
  expect(series.map(({ data }: { data: unknown }) => data)).toEqual([
    [-20, -10, -4],
    [30, 20, 0],
    [10, 0, 8],
  ]);
  // Series 0 is the base and has no line in the tooltip. `Север` is drawn as 0 in February but
  // told as a dash, and `Юг` alone makes the total.
  const marks = [0, 1, 2].map((seriesIndex) => ({ seriesIndex, dataIndex: 1, color: '#000000' }));
  expect(tooltipAt(marks)).toBe('февраль 2024 Юг 20 ₽ 100% от итога Север — Всего: 20 ₽');
});

// Shares need something to divide by. The funnel starts with 0, so its first stage with a value
// counts as the whole: 10 of 50 is 20%. A bullet whose target is 0 or missing has no share at all.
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
  // Arrays are walked by their entries too, so formatters within lists of series or axes are
  // found. The record must not contain itself, or the walk wouldn't end.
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
  // Without this an option with no formatter at all would pass the next check.
  expect(formatters.length).toBeGreaterThan(0);
  // In a formatter that is a string, ECharts replaces `{c}` by the value, so a name built into one
  // would be changed.
  expect(formatters.filter((formatter) => typeof formatter !== 'function')).toEqual([]);
});

const XY: Columns = { x: NAME, y: ROUBLES };
/**
 * The values fall by 1 from 100, so the rows come largest first and no two bars are equal.
 */
const regions = (count: number) => Array.from({ length: count }, (_, place): Cell[] => [`Р${place}`, 100 - place]);

// Heights are compared exactly: 20 more bars take 500 more, which is 25 a bar.
test.each<[string, ShownChart['type'], Cell[][], number]>([
  ['5 bars', 'bar', regions(5), 220],
  ['25 bars', 'bar', regions(25), 720],
  ['6 stacks', 'bar_stacked', regions(6), 280],
  ['8 stacks', 'bar_stacked', regions(8), 310],
  ['a long name', 'bar_stacked', [['Тринадцатьбукв', 1]], 180],
])('the height of %s', (_, type, rows, height) => {
  expect(draw(type, { x: 'x', y: 'y' }, XY, rows).height).toBe(height);
});

test('a stack has the total of what is shown at its end, also where its last series has no value', () => {
  const rows = [
    ['А', 1, 2],
    ['Б', 3, null],
  ];
  const chart = chartOf('bar_stacked', { x: 'x', y: ['a', 'b'] }, { x: NAME, a: ROUBLES, b: ROUBLES }, rows);
  const { labels, tooltipAt } = drawn(chart);
  // The third series carries the totals, 1 + 2 and 3 + nothing. `Б` gets its label although its
  // last part is missing, which a label on the series `b` couldn't give.
  expect(labels()).toEqual([
    ['', ''],
    ['', ''],
    ['3 ₽', '3 ₽'],
  ]);
  const marks = [0, 1].map((seriesIndex) => ({ seriesIndex, dataIndex: 1, color: '#000000' }));
  expect(tooltipAt(marks)).toBe('Б a 3 ₽ 100% от столбца b — Всего: 3 ₽');

  const ofShown = drawn(chart, { hidden: new Set(['a']) });
  // With `a` hidden, `А` has 2 left and `Б` nothing, so its label is empty and not a zero. The
  // share is likewise of what is shown: 2 of 2, not of 3.
  expect(ofShown.labels()[2]).toEqual(['2 ₽', '']);
  expect(ofShown.tooltipAt([{ seriesIndex: 1, dataIndex: 0, color: '#000000' }])).toContain('100% от столбца');
});

test('a lollipop has one label a value, and its dot tells what its stem tells', () => {
  const rows = [
    ['А', 5],
    ['Б', -3],
  ];
  const { labels, tooltipAt } = draw('lollipop', { x: 'x', y: 'y' }, XY, rows);
  // The two series divide the labels by sign: the first has the one for −3, the second the one for
  // 5.
  expect(labels()).toEqual([
    ['', '−3 ₽'],
    ['5 ₽', ''],
  ]);
  const at = (seriesIndex: number) => tooltipAt({ seriesIndex, dataIndex: 0, color: '#000000' });
  expect(at(1)).toBe(at(0));
});

test('bars over dates are columns, a close range gets an axis of its own, and names are no templates', () => {
  // Works for up to nine values, as the month is written with a fixed zero before it. The value is
  // repeated so that the same rows serve charts with two series.
  const months = (...values: number[]) => values.map((value, place): Cell[] => [`2024-0${place + 1}`, value, value]);
  const overTime = (type: ShownChart['type'], ...values: number[]) =>
    draw(type, { x: 'x', y: 'y' }, { x: MONTH, y: ROUBLES }, months(...values));
  // Of 1, 5 and 2, the largest and the last have a label.
  expect(overTime('bar', 1, 5, 2).labels()).toEqual([['', '5 ₽', '2 ₽']]);
  // `scale` lets the axis begin above zero. From 900 to 1100 a line would be nearly flat
  // otherwise; an area is filled from zero and has to keep it. From 500 to 1000 the line shows its
  // change well enough with zero in view.
  expect(overTime('line', 900, 1100).yAxis.scale).toBe(true);
  expect(overTime('area', 900, 1100).yAxis.scale).toBe(false);
  expect(overTime('line', 500, 1000).yAxis.scale).toBe(false);

  const columns = { x: MONTH, 'Цех {c}': ROUBLES, b: ROUBLES };
  const { series } = draw('line', { x: 'x', y: ['Цех {c}', 'b'] }, columns, months(1, 2));
  expect(series[0].endLabel.formatter()).toBe('Цех {c}');
});

test('on paper, lines carry their numbers, and columns of several series none', () => {
  const pair = chartOf('line', { x: 'x', y: ['a', 'b'] }, { x: MONTH, a: ROUBLES, b: ROUBLES }, [['2024-01', 1, 2]]);
  expect(drawn(pair, { print: true }).labels()).toEqual([['1 ₽'], ['2 ₽']]);
  // The rows are the same as above, so the missing labels come from the type alone.
  expect(drawn({ ...pair, type: 'column_time' }, { print: true }).labels()).toEqual([[''], ['']]);
});

test('bubbles grow with the area, keep their rows and lie smallest on top', () => {
  const rows = [
    ['малый', 1, 1, 1],
    ['пустой', 'нет', 1, 25],
    ['большой', 2, 2, 100],
  ];
  const columns = { name: NAME, x: ROUBLES, y: ROUBLES, s: ROUBLES };
  const { series, labels } = draw('bubble', { x: 'x', y: 'y', size: 's' }, columns, rows);
  // The width follows the root of the size: 25 of 100 gives half of 44, which is 22. The size 1
  // would give 4.4 and is raised to 6. Larger bubbles come first, so smaller ones are drawn over
  // them, and `row` still leads to the original place. A text where a number belongs becomes null,
  // but its row stays.
  expect(series[0].data).toMatchObject([
    { row: 2, symbolSize: 44, value: [2, 2] },
    { row: 1, symbolSize: 22, value: [null, 1] },
    { row: 0, symbolSize: 6, value: [1, 1] },
  ]);
  expect(labels()[0]?.[0]).toBe('большой');
});

test('a legend never reaches into the plot, however long its names', () => {
  const columns = { x: NAME, 'Выручка за отчётный период': ROUBLES, 'Утверждённый план продаж': ROUBLES };
  const [, y, target] = Object.keys(columns);
  const chart = chartOf('bullet', { x: 'x', y: y!, target: target! }, columns, [['А', 1, 2]]);
  const topAt = (width: number) => drawn(chart, { width }).grid.top;
  // At half the width the same two names need more lines, and the plot has to begin lower.
  expect(topAt(300)).toBeGreaterThan(topAt(600));
});
