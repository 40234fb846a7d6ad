/*
 * Tests `applyChartRules` from the outside, by the chart it returns and the exact texts it tells.
 * A table holds one good and one broken chart per type, and the tests after it go through moved
 * columns, dropped series, totals, nested codes, folding and sorting. The charts are small
 * constants shared by many tests: `as` gives one of them another type, encoding or rows, `counted`
 * adds what is known of its slice, and `shown` flattens the verdict for matching.
 */
import { expect, test } from 'vitest';
import type { Counted, ShownChart } from '../shown/shown-spec.ts';
import type { Cell } from '../slices/slice-results.ts';
import type { Semantic } from '../spec-fields.ts';
import { applyChartRules } from './chart-rules.ts';
import { CHART_TYPES, type ChartType } from './chart-types.ts';

/**
 * The currency matters: the test of mixed currencies sets this against money without a code.
 */
const MONEY: Semantic = { t: 'money', currency: 'RUB' };
const COUNT: Semantic = { t: 'count' };
const PERCENT: Semantic = { t: 'percent' };
const CATEGORY: Semantic = { t: 'category' };
const MONTH: Semantic = { t: 'date', grain: 'month' };

/** Columns by id; rows in their order. */
function chart(type: ChartType, enc: ShownChart['enc'], columns: Record<string, Semantic>, rows: Cell[][]): ShownChart {
  return {
    type,
    title: 'График',
    enc,
    data: { columns: Object.entries(columns).map(([id, semantic]) => ({ id, title: id, semantic })), rows },
    provenance: { dataset: 'ds', metrics: [] },
  };
}

/** The chart of a slice of which these columns add up. */
const counted = (given: ShownChart, sums: readonly string[], more: Partial<Counted> = {}): ShownChart => ({
  ...given,
  counted: {
    ...{ joins: Object.fromEntries(sums.map((id) => [id, 'sum' as const])), shares: [], grains: {} },
    ...{ cut: false, ranked: false, ...more },
  },
});

/**
 * Lifts the fields of the mended chart to the same level as the messages, so that one
 * `toMatchObject` can cover both. `changed` is left out.
 */
const shown = (given: ShownChart) => {
  const { chart: mended, repaired, errors, reasons } = applyChartRules(given);
  const { type, enc, drawn } = mended;
  return { type, enc, drawn, rows: mended.data.rows, repaired, errors, reasons };
};

/**
 * Three months are the fewest a streamgraph takes, so `slice(1)` on the rows made from them is
 * enough to break it.
 */
const months = ['2025-01', '2025-02', '2025-03'];
/**
 * The values already descend. Were they in another order, sorting would move the rows and add a
 * note, and the good bar chart would no longer come back untouched.
 */
const regions = chart('bar', { x: 'r', y: 'v' }, { r: CATEGORY, v: MONEY }, [
  ['Юг', 3],
  ['Север', 2],
  ['Запад', 1],
]);
/**
 * Rows are [0, 0], [1, 2], [2, 4] after the month: neither series is constant, so none is dropped
 * as weak.
 */
const byMonth = chart(
  'line',
  { x: 'm', y: ['a', 'b'] },
  { m: MONTH, a: MONEY, b: MONEY },
  months.map((month, index) => [month, index, index * 2]),
);
const parts = chart('donut', { x: 'r', value: 'v' }, { r: CATEGORY, v: MONEY }, regions.data.rows);
/**
 * One set of columns serves three types: a and b are the position, s the size of a bubble, d the
 * weekdays that order a connected scatter.
 */
const points = chart('scatter', { x: 'a', y: 'b' }, { a: COUNT, b: COUNT, s: COUNT, d: CATEGORY }, [
  [1, 2, 3, 'пн'],
  [2, 3, 4, 'вт'],
]);
/**
 * The null shows that a grid may have an empty cell. The other value lies between -1 and 1, so the
 * same rows also make a good correlogram.
 */
const grid = chart('heatmap', { x: 'r', y: 'd', value: 'v' }, { r: CATEGORY, d: CATEGORY, v: { t: 'number' } }, [
  ['Юг', 'пн', 0.5],
  ['Юг', 'вт', null],
]);
/**
 * Three axes are the fewest allowed for both radar and parallel. Their units differ on purpose of
 * the check: counts and money may stand side by side here.
 */
const objects = chart('radar', { x: 'r', y: ['a', 'b', 'c'] }, { r: CATEGORY, a: COUNT, b: COUNT, c: MONEY }, [
  ['Юг', 3, 1, 2],
  ['Север', 1, 2, 3],
]);
/**
 * The five columns stand for min, q1, median, q3 and max by their place in `y`, so the order of
 * ids is what the broken case upsets by swapping the last two values.
 */
const boxes = chart(
  'boxplot',
  { x: 'r', y: ['a', 'b', 'c', 'd', 'e'] },
  { r: CATEGORY, a: COUNT, b: COUNT, c: COUNT, d: COUNT, e: COUNT },
  [['Юг', 1, 2, 3, 4, 5]],
);

/**
 * Keys of `enc` are laid over those of the given chart, so one that isn't wanted has to be passed
 * as undefined, as `value` is in the heatmap that gets mended. The given chart is not written to,
 * which lets tests share it.
 */
const as = (type: ChartType, given: ShownChart, enc: ShownChart['enc'] = {}, rows = given.data.rows): ShownChart => ({
  ...given,
  type,
  enc: { ...given.enc, ...enc },
  data: { ...given.data, rows },
});

const NOT_A_DATE = (type: string) =>
  `for "${type}" enc.x must be a date column (semantic {"t":"date"}), but "r" is "category"`;
/**
 * The part before the bar is the error, the part after it the reason. The top 5 and one folded
 * part make the 6 that fit.
 */
const SIX_PARTS =
  '7 parts, more than 6; keep the top 5 and fold the rest into «Прочее»|частей 7, а помещается не больше 6';
const BARS =
  '26 categories, more than 25; keep the top 24 and fold the rest into «Прочее»|столбцов 26, а помещается не больше 25';
/**
 * Values run from `count` down to 1 under different names: `many(3)` gives 3, 2, 1. The rows are
 * thus sorted already, and the smallest are at the end.
 */
const many = (count: number) => Array.from({ length: count }, (_, index): Cell[] => [`Город ${index}`, count - index]);

/** Each type as it should be, broken, and what is then told: an error, or what it was turned into. */
const CASES: Record<ChartType, [good: ShownChart, broken: ShownChart, told: string]> = {
  bar: [regions, as('bar', regions, {}, many(26)), BARS],
  bar_stacked: [
    as('bar_stacked', regions),
    as('bar_stacked', regions, {}, [['Юг', -3]]),
    'negative values (rows[0] has -3) cannot be parts of a whole; bar_stacked shown as bars',
  ],
  column_time: [as('column_time', byMonth), as('column_time', regions), NOT_A_DATE('column_time')],
  line: [
    byMonth,
    as('line', byMonth, {}, [['2024-W05', 1, 2]]),
    'date column "m" rows[0] has "2024-W05"; use ISO YYYY, YYYY-MM, YYYY-MM-DD or YYYY-Qn',
  ],
  donut: [parts, as('donut', parts, {}, many(7)), SIX_PARTS],
  pie: [as('pie', parts), as('pie', parts, {}, many(7)), SIX_PARTS],
  scatter: [points, as('scatter', points, { x: 'd' }), 'scatter enc.x must be a numeric column, but "d" is "category"'],
  histogram: [
    as('histogram', regions),
    chart('histogram', { x: 'r' }, { r: CATEGORY }, [['до 10']]),
    'histogram over ready bins ("r" is "category") needs enc.y: the count in each bin; for raw values make enc.x a numeric column',
  ],
  boxplot: [
    boxes,
    as('boxplot', boxes, {}, [['Юг', 1, 2, 3, 5, 4]]),
    'rows[0]: boxplot values must go min ≤ q1 ≤ median ≤ q3 ≤ max, got [1,2,3,5,4]',
  ],
  heatmap: [
    grid,
    as('heatmap', grid, { y: ['r', 'd'] }),
    'heatmap enc.y is required: the category column for the rows of the grid; the number goes to enc.value',
  ],
  correlogram: [
    as('correlogram', grid),
    as('correlogram', grid, {}, [['a', 'b', 2]]),
    'correlogram enc.value holds correlations from -1 to 1, but row 0 has 2; take the slice with "correlation"',
  ],
  treemap: [
    as('treemap', parts),
    as('treemap', parts, { value: 'sum' }),
    'enc.value refers to missing column "sum"|enc.y refers to missing column "sum"',
  ],
  area: [as('area', byMonth), as('area', regions), NOT_A_DATE('area')],
  area_stacked: [
    as('area_stacked', byMonth),
    as('area_stacked', byMonth, {}, [['2025', 1, -2]]),
    'negative values (rows[0] has -2) cannot be parts of a whole; area_stacked shown as columns',
  ],
  funnel: [
    as('funnel', parts),
    as('funnel', parts, {}, [['Визит', -1]]),
    'funnel stages cannot be negative, rows[0] has -1|у одного из этапов отрицательное значение',
  ],
  waterfall: [
    as('waterfall', regions),
    as('waterfall', regions, { y: ['v', 'v'] }),
    'waterfall takes exactly one value column',
  ],
  bullet: [
    as('bullet', regions, { target: 'v' }),
    as('bullet', regions),
    'bullet needs enc.target: the column with the goal for each bar',
  ],
  lollipop: [
    as('lollipop', regions),
    as('lollipop', regions, { color: 'v' }),
    'lollipop shows one series, enc.color "v" would split it; use bar for several series',
  ],
  bubble: [
    as('bubble', points, { size: 's' }),
    as('bubble', points, { size: 's' }, [[1, 2, -3, 'пн']]),
    'bubble size cannot be negative, rows[0] has -3',
  ],
  connected_scatter: [
    as('connected_scatter', points, { order: 'd' }),
    as('connected_scatter', points, { order: 'd' }, [
      [1, 2, 3, 'пн'],
      [2, 3, 4, 'пн'],
    ]),
    'rows[1] repeats step "пн" of enc.order "d": a path passes each step once; aggregate the slice by this column',
  ],
  sunburst: [
    as('sunburst', parts, {}, [
      ['1', 3],
      ['1.1', 2],
      ['1.2', 1],
    ]),
    as('sunburst', parts),
    'sunburst needs nesting: enc.color with the outer group, or codes like 01.11.12 in enc.x; for flat parts use pie or treemap|у долей нет вложенности',
  ],
  streamgraph: [
    as('streamgraph', byMonth),
    as('streamgraph', byMonth, {}, byMonth.data.rows.slice(1)),
    'streamgraph needs at least 3 points in time, got 2; use bar_stacked|точек во времени 2, а нужно хотя бы 3',
  ],
  radar: [
    objects,
    as('radar', objects, {}, [['Юг', 1, null, 2]]),
    'rows[0] has no value for axis "b"; every object needs every axis, or drop the axis|у объекта «Юг» пусто значение «b»',
  ],
  parallel: [
    as('parallel', objects),
    as('parallel', objects, {}, [...objects.data.rows, ...objects.data.rows]),
    'rows[2] repeats object "Юг": parallel draws one shape per row; aggregate the slice by enc.x|объект «Юг» встречается дважды',
  ],
  circular_bar: [
    as('circular_bar', regions),
    as('circular_bar', regions, {}, regions.data.rows.slice(1)),
    'circular_bar needs at least 3 categories, got 2; use bar|категорий меньше 3',
  ],
};

// `CASES` is a `Record` over `ChartType`, so a new type does not compile until it has its own good
// and broken chart.
test.each(CHART_TYPES)('%s is drawn as it should be, and told of when it can’t be', (type) => {
  const [good, broken, told] = CASES[type];
  // A good chart has to come back equal, rows in the same order, with four empty lists: the rules
  // may not touch what needs no mending.
  const { chart: drawn, ...verdict } = applyChartRules(good);
  expect(verdict).toEqual({ repaired: [], changed: [], errors: [], reasons: [] });
  expect(drawn).toEqual(good);
  // The text is taken before the call and compared after it. This guards the promise that rows and
  // columns are replaced and never written to, on which the other tests rely by sharing their
  // charts.
  const before = JSON.stringify(broken);
  const { repaired, errors, reasons } = applyChartRules(broken);
  // Joined in the order repairs, errors, reasons, so the whole of what is told is compared: a
  // message too many fails the test as well as a missing one.
  expect([...repaired, ...errors, ...reasons].join('|')).toBe(told);
  expect(JSON.stringify(broken)).toBe(before);
});

test('more breaks of the structure', () => {
  const errors = (given: ShownChart) => applyChartRules(given).errors;
  // Both columns get the id "a", and the second one, at index 1, is the one reported.
  const twice = {
    ...regions,
    data: { ...regions.data, columns: regions.data.columns.map((c) => ({ ...c, id: 'a' })) },
  };
  expect(errors(twice)).toEqual(['data.columns[1]: duplicate column id "a"']);
  // The first row has 1 cell and the last has none, yet a single message is expected: only the
  // first row of a wrong length is told.
  expect(errors(as('bar', regions, {}, [['Юг'], ['Север', 1], []]))).toEqual([
    'data.rows[0] has 1 cells, expected 2 (one per column)',
  ]);
  // Money without a code counts as a different currency from roubles and is named "no code" in the
  // message.
  const currencies = chart('bar', { x: 'r', y: ['a', 'b'] }, { r: CATEGORY, a: MONEY, b: { t: 'money' } }, [
    ['Юг', 1, 2],
  ]);
  expect(applyChartRules(currencies)).toMatchObject({
    errors: [expect.stringContaining('columns "a", "b" hold money in different currencies (RUB, no code), so')],
    reasons: ['у рядов разные валюты'],
  });
  const shares = chart(
    'streamgraph',
    { x: 'm', y: ['a', 'b'] },
    { m: MONTH, a: PERCENT, b: PERCENT },
    byMonth.data.rows,
  );
  // Percentages are taken as not adding up by their semantic alone. Once the slice says that both
  // columns are sums, the same chart passes: what is known of the slice outweighs the semantic.
  expect(errors(shares)).toEqual([expect.stringContaining('values of "a" do not add up')]);
  expect(errors(counted(shares, ['a', 'b']))).toEqual([]);
  // Two series over 5001 rows make 10002 points. Both columns are constant and so weak, but
  // neither is dropped, as one has to be left; the count therefore stays at two series.
  const crowd = Array.from({ length: 5001 }, (): Cell[] => ['2025', 1, 2]);
  expect(errors(as('line', byMonth, {}, crowd))).toEqual([
    '10002 points, more than 10000; aggregate the data before charting',
  ]);
  // One row less gives 5000 × 2 = 10000, which is exactly the limit and still allowed.
  expect(errors(as('line', byMonth, {}, crowd.slice(1)))).toEqual([]);
});

test('columns in the wrong place are moved', () => {
  const rows = regions.data.rows;
  const columns = { r: CATEGORY, v: MONEY };
  expect(shown(chart('pie', { color: 'r', y: ['v'] }, columns, rows))).toMatchObject({
    enc: { x: 'r', value: 'v' },
    repaired: ['pie category "r" moved from enc.color to enc.x', 'pie value column "v" moved from enc.y to enc.value'],
  });
  // The two columns are swapped, and both end in their right places, though the note speaks only
  // of the category.
  expect(shown(chart('bar', { x: 'v', y: 'r' }, columns, rows))).toMatchObject({
    enc: { x: 'r', y: 'v' },
    repaired: ['category column "r" moved from enc.y to enc.x'],
  });
  // `value` is cleared, so the number has to be found in `y` and the row category in `color`. Both
  // moves are told in one note.
  expect(shown(as('heatmap', grid, { y: 'v', color: 'd', value: undefined }))).toMatchObject({
    enc: { x: 'r', y: 'd', value: 'v' },
    repaired: ['heatmap value column "v" moved from enc.y to enc.value, row category "d" from enc.color to enc.y'],
  });
  // A size column means nothing to a scatter, so the type changes rather than the encoding.
  expect(shown(as('scatter', points, { size: 's' })).type).toBe('bubble');
});

test('who draws a slice over exact times hears of the grain', () => {
  const exact = as('line', byMonth, {}, [['2024-02-05T10:30:00Z', 1, 2]]);
  // Only the first error is looked at. It has to name the cell and point to the slice, where the
  // time can be grouped, as the chart alone can't mend it.
  const [told] = shown(counted(exact, ['a', 'b'])).errors;
  expect(told).toContain('rows[0] has "2024-02-05T10:30:00Z"; in its slice, give the group a "grain"');
});

test('series that say nothing are dropped and told, plans stay', () => {
  // Builds a line chart over five years. Columns shorter than that are filled up with nulls, so
  // `[7]` means one value and four gaps.
  const series = (columns: Record<string, Cell[]>, semantic: Semantic = MONEY) => {
    const ids = Object.keys(columns);
    const semantics = Object.fromEntries([['m', MONTH], ...ids.map((id) => [id, semantic] as const)]);
    const rows = ['2021', '2022', '2023', '2024', '2025'].map((year, row) => [
      year,
      ...ids.map((id) => columns[id]?.[row] ?? null),
    ]);
    return shown(chart('line', { x: 'm', y: ids }, semantics, rows));
  };
  const a = [1, 2, 3, 4, 5];
  // b has 3 numbers of 5, a gap of 40%, which is under the limit of 70%, but the three are equal
  // and it goes as constant. c has 1 of 5 and goes as 80% empty. The plan and the zeros are
  // constant too and stay: a flat plan is a line to compare with, and a zero is exempt.
  expect(series({ a, b: [5, 5, null, 5], c: [7], plan_2024: [9, 9, 9, 9, 9], zero: [0, 0, 0, 0, 0] })).toMatchObject({
    enc: { y: ['a', 'plan_2024', 'zero'] },
    drawn: { shown: 3, of: 5, missing: ['b', 'c'] },
    repaired: [
      'column "b" dropped: it holds one value, 5, in every row',
      'column "c" dropped: 80% of its cells are empty',
    ],
  });
  // Both series are weak here, and dropping both would leave no chart, so both stay and nothing is
  // told.
  expect(series({ b: [5, 5, 5], c: [7] })).toMatchObject({ enc: { y: ['b', 'c'] }, repaired: [] });
  const many = Object.fromEntries(Array.from({ length: 8 }, (_, line) => [`line${line}`, [line + 1, 0]]));
  // Two steps share one tally. `rent` is dropped as constant, which leaves 8 lines; one more than
  // 7, so line0, with the smallest values, is hidden as well. `of` keeps counting from the 9 that
  // were given. The eight lines have 2 numbers of 5, a gap of 60%, and so aren't weak.
  expect(series({ ...many, rent: [5, 5, 5] }, PERCENT).drawn).toEqual({ shown: 7, of: 9, missing: ['rent', 'line0'] });
});

test('totals are no parts', () => {
  // The colon after the word must not keep the label from being seen as a total.
  const withTotal = as('pie', parts, {}, [...parts.data.rows, ['Итого:', 6]]);
  expect(shown(withTotal)).toMatchObject({
    rows: parts.data.rows,
    repaired: ['row «Итого:» dropped: a total is not a part of itself'],
  });
  // The total is the only row, and taking it away would empty the chart, so it stays.
  expect(shown(as('pie', parts, {}, [['Итого', 6]])).rows).toHaveLength(1);
  // In a stack a total can also be a column. It is dropped from `y` only while another series
  // remains.
  const stack = chart('bar_stacked', { x: 'r', y: ['a', 'Всего'] }, { r: CATEGORY, a: MONEY, Всего: MONEY }, [
    ['Юг', 1, 2],
  ]);
  expect(shown(stack)).toMatchObject({
    enc: { y: ['a'] },
    repaired: ['column «Всего» dropped from the stack: a total is not added on top of its parts'],
  });
});

test('codes of a classifier are nested, as long as their parts make the whole', () => {
  // Values go by place to 01, 01.1, 01.2 and 02; one that is not given is 1, as 02 is in both
  // calls.
  const codes = (...values: number[]) =>
    ['01', '01.1', '01.2', '02'].map((code, row): Cell[] => [code, values[row] ?? 1]);
  // The parts of 01 add up to 1004 against 1000, a gap of 0.4%, which is let pass as rounding
  // would be; the codes are then drawn as a treemap.
  expect(shown(as('donut', parts, {}, codes(1000, 600, 404)))).toMatchObject({
    type: 'treemap',
    repaired: ['categories of "r" are hierarchical codes (a.b.c); donut shown as a treemap'],
  });
  // With 1006 against 1000 the gap is 0.6% and too wide, so even a chart asked for as a treemap
  // becomes bars, and its `value` column moves to `y`.
  expect(shown(as('treemap', parts, {}, codes(1000, 600, 406)))).toMatchObject({
    type: 'bar',
    enc: { x: 'r', y: 'v' },
    repaired: ['"01" is 1000 but its parts add up to 1006; parts do not make the whole; treemap shown as bars'],
  });
});

test('only what adds up is folded into one bar', () => {
  // 30 rows: 29 down to 1, then -1. The negative value turns the donut into bars, and 30 bars are
  // more than the 25 that fit, so two mends meet in one note.
  const rows = [...many(29), ['Долг', -1]];
  const told = (fate: string) =>
    `negative values (rows[29] has -1) cannot be parts of a whole; donut shown as bars, the ${fate}`;
  const folded = shown(as('donut', parts, {}, rows));
  expect(folded.repaired).toEqual([told('6 smallest folded into «Прочее»')]);
  // 24 bars are kept and the 25th is the fold, which takes the 6 rows left over: 5, 4, 3, 2, 1 and
  // -1, together 14.
  expect(folded.rows).toHaveLength(25);
  expect(folded.rows.at(-1)).toEqual(['Прочее', 5 + 4 + 3 + 2 + 1 - 1]);
  // An empty list of sums says that the column doesn't add up. No fold is drawn then, so its place
  // goes to one more real bar: 25 are kept and 5 hidden.
  const averages = shown(counted(as('donut', parts, {}, rows), []));
  expect(averages.repaired).toEqual([told('5 smallest hidden (their values do not add up)')]);
  expect(averages.rows).toEqual(rows.slice(0, 25));
  // Here the column does add up, but the slice is cut: rows are missing from it, and a sum of the
  // rest would be too low or too high without a sign of it.
  const cut = shown(counted(as('donut', parts, {}, rows), ['v'], { cut: true }));
  expect(cut.repaired).toEqual([told('5 smallest hidden (the slice is cut, so their sum is not known)')]);
  // The value of 1 holds that of 1.1 already.
  const nested = [...many(26), ['1', 0.5], ['1.1', 0.5], ['Долг', -1]];
  // 29 rows with 25 kept leave 4, namely 1, 0.5, 0.5 and -1. They are hidden rather than added, as
  // a sum would count the nested code twice.
  expect(shown(as('donut', parts, {}, nested)).repaired[0]).toContain('the 4 smallest hidden');
});

test('only lines that add up are folded into one', () => {
  const ids = ['a', 'b', 'c', 'd', 'e', 'f', 'g', 'h'];
  // The `other` column takes the id the fold would use. Line values fall from a to h: 10 down to 3
  // in the first month. `last` replaces the semantic of h alone, in its place among the columns.
  const lines = (semantic: Semantic, last = semantic) =>
    chart(
      'line',
      { x: 'm', y: ids },
      { m: MONTH, ...Object.fromEntries(ids.map((id) => [id, semantic])), other: COUNT, h: last },
      months.map((month, row) => [month, ...ids.map((_, index) => 10 + row - index), 0]),
    );
  const note = (fate: string) => [`8 lines, more than 7; the ${fate}`];
  // Hiding needs no line for the rest, so seven real lines stay and only h goes; folding keeps six
  // and adds one.
  const hidden = { enc: { y: ids.slice(0, 7) }, repaired: note('1 smallest hidden (their values do not add up)') };
  const { chart: folded, repaired } = applyChartRules(lines(MONEY));
  expect(repaired).toEqual(note('2 smallest folded into «Прочее»'));
  // "other" is taken, so the new column gets a free id instead of overwriting the data of that
  // one.
  expect(folded.enc.y).toEqual([...ids.slice(0, 6), 'other_2']);
  expect(folded.data.columns.at(-1)).toEqual({ id: 'other_2', title: 'Прочее', semantic: MONEY });
  // The sums of g and h by month: 4 + 3, 5 + 4, 6 + 5.
  expect(folded.data.rows.map((row) => row.at(-1))).toEqual([7, 9, 11]);
  // Three ways not to add up, all ending in the same hidden line: percentages, a slice in which g
  // and h are not listed as sums, and a last line whose unit differs from that of its neighbour.
  expect(shown(lines(PERCENT))).toMatchObject(hidden);
  expect(shown(counted(lines(MONEY), ['a', 'b']))).toMatchObject(hidden);
  expect(shown(lines(MONEY, COUNT))).toMatchObject(hidden);
});

test('lines split by colour are folded month by month', () => {
  const cities = ['A', 'B', 'C', 'D', 'E', 'F', 'G', 'H', 'Другие'];
  // Cities fall from 20 to 12. In the second month the last three have no value, the very ones
  // that get folded.
  const rows = ['2025-01', '2025-02'].flatMap((month, row) =>
    cities.map((city, index): Cell[] => [month, city, row === 1 && index > 5 ? null : 20 - index]),
  );
  const lines = chart('line', { x: 'm', y: 'v', color: 'c' }, { m: MONTH, c: CATEGORY, v: COUNT }, rows);
  const { rows: folded, repaired } = shown(lines);
  expect(repaired).toEqual(['9 lines, more than 7; the 3 smallest folded into «Прочее»']);
  // Six cities and the fold make 7 lines over 2 months.
  expect(folded).toHaveLength(14);
  // A month in which none of the folded lines has a value stays null. A zero there would draw a
  // drop that the data doesn't hold.
  expect(folded.slice(-2)).toEqual([
    ['2025-01', 'Прочее', 14 + 13 + 12],
    ['2025-02', 'Прочее', null],
  ]);
  const averages = shown(counted(lines, []));
  expect(averages.repaired).toEqual(['9 lines, more than 7; the 2 smallest hidden (their values do not add up)']);
  // Sets compare the cities without regard to row order or repeats by month.
  expect(new Set(averages.rows.map(([, city]) => city))).toEqual(new Set(cities.slice(0, 7)));
});

test('bars go by size unless their categories have an order; the rest comes last', () => {
  // Values rise with the place of a label, so sorting by size reverses the input, and labels that
  // keep their places show that their own order has won.
  const sorted = (type: ChartType, ...labels: string[]) => {
    const { rows, repaired } = shown(
      as(
        type,
        regions,
        {},
        labels.map((label, index): Cell[] => [label, index + 1]),
      ),
    );
    return [rows.map(([label]) => label).join(' '), ...repaired];
  };
  const note = 'bars sorted by value, descending';
  expect(sorted('bar', 'Прочее', 'Юг', 'Север')).toEqual(['Север Юг Прочее', note]);
  expect(sorted('bar', 'пн', 'вт', 'ср')).toEqual(['пн вт ср']);
  expect(sorted('bar', 'до 10', '10-20', '20+')).toEqual(['до 10 10-20 20+']);
  // The months come in the wrong order and are put right, but without a note: only sorting by
  // value is told.
  expect(sorted('circular_bar', 'мар', 'янв', 'фев')).toEqual(['янв фев мар']);
  // `reverse` works in place, so the shared rows are copied first. The path has to come back in
  // weekday order.
  const path = as('connected_scatter', points, { order: 'd' }, [...points.data.rows].reverse());
  expect(shown(path).rows).toEqual(points.data.rows);
});
