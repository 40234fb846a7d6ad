import { type Slice, sliceSchema } from '../slices/slice.ts';
import type { Cell, SliceResult } from '../slices/slice-results.ts';
import type { Semantic } from '../spec-fields.ts';
import type { ChartV2 } from '../version-2/spec-v2.ts';
import { type ChartType, TIME_CHART_TYPES } from './chart-types.ts';

/** Rows as a server has counted them, a chart of them, and what must stand in the picture. */
export interface FiguresCase {
  readonly name: string;
  readonly slice: Slice;
  readonly result: SliceResult;
  readonly chart: ChartV2;
  /** The type in which it is drawn, or the note that stands in its place. */
  readonly drawn: ChartType | { readonly note: string };
  /** As a tooltip writes them, with plain blanks. */
  readonly figures: readonly string[];
  /** What must not. */
  readonly absent?: readonly string[];
  /** What the model reads of it. */
  readonly told?: string;
}

const ROUBLES: Semantic = { t: 'money', currency: 'RUB' };
const CATEGORY: Semantic = { t: 'category' };
const MONTH: Semantic = { t: 'date', grain: 'month' };

/** Of types whose encoding isn't `x` and `y`. */
const ENCODINGS: Partial<Record<ChartType, ChartV2['enc']>> = {
  donut: { x: 'x', value: 'm' },
  pie: { x: 'x', value: 'm' },
  treemap: { x: 'x', value: 'm' },
  sunburst: { x: 'x', color: 'g', value: 'm' },
  funnel: { x: 'x', value: 'm' },
  heatmap: { x: 'x', y: 'g', value: 'm' },
  streamgraph: { x: 'x', y: ['m', 'n'] },
  bullet: { x: 'x', y: 'm', target: 'n' },
};

const AMOUNT_TYPES: readonly ChartType[] = [
  ...(['bar', 'bar_stacked', 'lollipop', 'circular_bar', 'bullet', 'waterfall', 'funnel', 'heatmap'] as const),
  ...(['donut', 'pie', 'treemap', 'sunburst'] as const),
  ...(['column_time', 'line', 'area', 'area_stacked', 'streamgraph'] as const),
];

interface Counting {
  readonly agg?: string;
  readonly share?: boolean;
  readonly semantic?: Semantic;
  readonly limit?: number;
  readonly order?: object[];
}

/** A chart of the amounts beside each region (or month) and product. The slice goes by what the rows or the chart tell apart. */
function amounts(type: ChartType, rows: readonly Cell[][], counting: Counting = {}, enc = ENCODINGS[type]) {
  const { agg = 'sum', share, semantic = ROUBLES, limit, order } = counting;
  const isTime = TIME_CHART_TYPES.has(type);
  const areProductsApart = new Set(rows.map(([, product]) => product)).size > 1;
  const groups = [
    isTime
      ? { id: 'x', column: 'Дата', grain: 'month', semantic: MONTH }
      : { id: 'x', column: 'Регион', semantic: CATEGORY },
    ...(areProductsApart ? [{ id: 't', column: 'Товар', semantic: CATEGORY }] : []),
    ...(Object.values(enc ?? {}).includes('g') ? [{ id: 'g', column: 'Группа', semantic: CATEGORY }] : []),
  ];
  const slice = sliceSchema.parse({
    dataset: 'ds',
    group_by: groups.map(({ id, ...group }) => ({ ...group, as: id })),
    // Some charts take two; the second is the same.
    measures: ['m', 'n'].map((id) => ({ id, agg, column: 'Сумма', share, semantic })),
    ...{ limit, order },
  });
  const result: SliceResult = {
    dataset: { id: 'ds', version: 1 },
    columns: [
      ...groups.map(({ id, column, semantic: meaning }) => ({
        ...{ id, title: column, role: 'group' as const, semantic: meaning },
      })),
      ...['m', 'n'].map((id) => ({ id, title: id, role: 'measure' as const, semantic })),
    ],
    rows: rows.map(([place = null, product = null, amount = null]) => {
      const cells: Record<string, Cell> = {
        x: isTime ? (MONTHS[String(place)] ?? place) : place,
        t: product,
        g: 'Все',
      };
      return [...groups.map(({ id }) => cells[id] ?? null), amount, amount];
    }),
    truncated: limit !== undefined,
  };
  return { slice, result, chart: { type, title: 'График', slice: 's', enc: enc ?? { x: 'x', y: 'm' } } };
}

const MONTHS: Readonly<Record<string, string>> = { Юг: '2025-01-01', Север: '2025-02-01', Урал: '2025-03-01' };

const FINER: readonly Cell[][] = [
  ['Юг', 'Стол', 1000],
  ['Юг', 'Стул', 2000],
  ['Север', 'Стол', 4000],
  ['Север', 'Стул', 5000],
  ['Урал', 'Стол', 86_000],
  ['Урал', 'Стул', 172_000],
];
const PRICES: readonly Cell[][] = [
  ['Юг', 'Стол', 5000],
  ['Север', 'Стол', 5500],
  ['Урал', 'Стол', 6000],
];
const NEAR_ZERO: readonly Cell[][] = [
  ['Юг', 'Стол', 0.0042],
  ['Север', 'Стол', 0.153],
  ['Урал', 'Стол', 92.4567],
];

const SHARES: readonly Cell[][] = [
  ['Юг', 'Стол', 90],
  ['Север', 'Стол', 70],
];

/** The second of its measures isn't money. */
function withCount({ result, ...counted }: ReturnType<typeof amounts>) {
  const columns = result.columns.map((column): typeof column =>
    column.id === 'n' ? { ...column, semantic: { t: 'count' } } : column,
  );
  return { ...counted, result: { ...result, columns } };
}

const SHOWN_PRICES = ['5 000 ₽', '5 500 ₽', '6 000 ₽'];
const SEVERAL_ROWS = 'График: график не построен — на одну точку приходится несколько строк';
const NO_SUM = 'values of "m" do not add up';
const CUT = 'the slice is cut, so its rows are not all parts of the whole';

const PARTS: readonly ChartType[] = ['donut', 'pie', 'treemap', 'sunburst'];
/** What takes the place of a chart whose values have no sum. */
const WITHOUT_SUM: Partial<Record<ChartType, ChartType>> = {
  ...{ donut: 'bar', pie: 'bar', treemap: 'bar', bar_stacked: 'bar', waterfall: 'bar' },
  area_stacked: 'column_time',
};

/** Each type of chart that draws amounts, with what has made its figures wrong. */
export const FIGURES_CASES: readonly FiguresCase[] = [
  ...AMOUNT_TYPES.map((type) => ({
    name: `${type} of a slice that is finer`,
    ...amounts(type, FINER),
    ...{ drawn: type, figures: ['3 000 ₽', '9 000 ₽', '258 000 ₽'] },
  })),
  // A sunburst or a streamgraph of averages is never saved.
  ...AMOUNT_TYPES.filter((type) => type !== 'sunburst' && type !== 'streamgraph').map((type) => ({
    name: `${type} of averages`,
    ...amounts(type, PRICES, { agg: 'avg' }),
    ...{
      drawn: WITHOUT_SUM[type] ?? type,
      figures: SHOWN_PRICES,
      absent: ['16 500 ₽'],
      ...(WITHOUT_SUM[type] && { told: NO_SUM }),
    },
  })),
  ...AMOUNT_TYPES.map((type) => ({
    name: `${type} of a slice with a limit`,
    ...amounts(type, PRICES, { limit: 3 }),
    ...{
      drawn: PARTS.includes(type) ? 'bar' : type,
      figures: SHOWN_PRICES,
      ...(PARTS.includes(type) && { told: CUT }),
      ...(type === 'heatmap' && { told: 'a pair of "x" and "g" beyond its limit looks as if there were none' }),
    },
  })),
  ...AMOUNT_TYPES.map((type) => ({
    name: `${type} of values near zero`,
    ...amounts(type, NEAR_ZERO, { semantic: { t: 'number' } }),
    ...{ drawn: type, figures: ['0,0042', '0,15', '92,46'] },
  })),
  ...AMOUNT_TYPES.filter((type) => TIME_CHART_TYPES.has(type)).map((type) => ({
    name: `${type} with a gap in time`,
    ...amounts(type, [...PRICES, ['2025-11-01', 'Стол', 3000]]),
    ...{ drawn: type, figures: [...SHOWN_PRICES, 'нет данных', '3 000 ₽'] },
  })),
  {
    name: 'averages of a slice that is finer',
    ...amounts('bar', FINER, { agg: 'avg' }, { x: 'x', y: 'm' }),
    ...{ drawn: { note: SEVERAL_ROWS }, figures: [] },
    told: 'slice "s" has several rows for one "x", and avg can\'t be put together; group it by "x" alone, or set enc.color to "t"',
  },
  {
    name: 'the largest of a slice that is finer',
    ...amounts('bar', FINER, { agg: 'max' }),
    ...{ drawn: 'bar', figures: ['2 000 ₽', '5 000 ₽', '172 000 ₽'] },
  },
  {
    name: 'a finer slice with a limit',
    ...amounts('bar', FINER, { limit: 6 }),
    ...{ drawn: { note: SEVERAL_ROWS }, figures: [] },
    told: 'slice "s" has several rows for one "x", and what its limit has cut off is missing',
  },
  {
    name: 'one product of each region, and others that a limit has cut off',
    ...amounts('bar', [...PRICES.slice(1), ['Юг', 'Стул', 4000]], { limit: 3 }),
    ...{ drawn: 'bar', figures: ['6 000 ₽', '5 500 ₽', '4 000 ₽'] },
    told: 'slice "s" is cut and goes by "t", too',
  },
  {
    name: 'the best months',
    ...amounts('column_time', PRICES.with(2, ['2025-11-01', 'Стол', 6000]), {
      ...{ limit: 3, order: [{ by: 'm', dir: 'desc' }] },
    }),
    ...{ drawn: 'column_time', figures: SHOWN_PRICES, absent: ['нет данных', 'к пред. месяцу'] },
  },
  ...(['donut', 'pie', 'treemap'] as const).map((type) => ({
    name: `${type} of the largest shares`,
    ...amounts(
      type,
      [
        ['Юг', 'Стол', 30],
        ['Север', 'Стол', 20],
      ],
      { share: true, semantic: { t: 'percent' }, limit: 2 },
    ),
    ...{ drawn: type, figures: ['30%', '20%', '50%'] },
  })),
  {
    name: 'a donut of shares that are more than the whole, as returns were cut off',
    ...amounts('donut', SHARES, { share: true, semantic: { t: 'percent' }, limit: 2 }),
    ...{ drawn: 'bar', figures: ['90,0%', '70,0%'], told: CUT },
  },
  {
    name: 'a treemap of shares, one of which gathers others',
    ...amounts('treemap', SHARES.with(0, ['Прочее', 'Стол', 10]), {
      ...{ share: true, semantic: { t: 'percent' }, limit: 2 },
    }),
    ...{ drawn: 'treemap', figures: ['70,0%', '30,0%'], absent: ['10,0%', '20,0%'] },
  },
  {
    name: 'a stack of roubles and of what they were paid for',
    ...withCount(amounts('bar_stacked', PRICES, {}, { x: 'x', y: ['m', 'n'] })),
    ...{
      drawn: 'bar',
      figures: ['5 000 ₽', '5 000'],
      absent: ['10 000 ₽'],
      told: '"m" and "n" count different things',
    },
  },
  {
    name: 'averages of places whose names look alike',
    ...amounts(
      'bar',
      [null, '', 'пусто', 'null', 'Старый\nОскол', 'Старый Оскол'].map((name, place) => [name, 'Стол', 100 + place]),
      { agg: 'avg' },
    ),
    ...{ drawn: 'bar', figures: ['100 ₽', '101 ₽', '102 ₽', '103 ₽', '104 ₽', '105 ₽'] },
  },
  {
    name: 'a waterfall whose total comes first by the alphabet',
    ...amounts('waterfall', [
      ['Итого', 'Стол', 3000],
      ['Север', 'Стол', 1000],
      ['Юг', 'Стол', 2000],
    ]),
    ...{ drawn: 'waterfall', figures: ['1 000 ₽', '3 000 ₽'], absent: ['4 000 ₽', '6 000 ₽'] },
  },
  {
    name: 'rows without a date',
    ...amounts('line', [...PRICES, [null, 'Стол', 100]]),
    ...{
      drawn: { note: 'График: график не построен — у части строк нет даты' },
      figures: [],
      told: '"op": "not_null"',
    },
  },
  {
    name: 'groups without any value',
    ...amounts('donut', [
      ['Юг', 'Стол', null],
      ['Север', 'Стол', null],
    ]),
    ...{ drawn: { note: 'График: график не построен — нет ни одного значения' }, figures: [] },
    told: 'slice "s" has no value in "m"',
  },
  {
    name: 'more averages than fit, the largest of those that have no name of their own',
    ...amounts(
      'treemap',
      Array.from({ length: 26 }, (_, place) => [place === 25 ? 'Прочее' : `Город ${place}`, 'Стол', 1 + place]),
      { agg: 'avg' },
    ),
    ...{ drawn: 'bar', figures: ['26 ₽', '2 ₽'], absent: ['1 ₽'], told: 'not shown: "Город 0"' },
  },
  {
    name: 'a donut of more parts than fit',
    ...amounts(
      'donut',
      ['А', 'Б', 'В', 'Г', 'Д', 'Е', 'Ж'].map((name, place) => [name, 'Стол', 70 - 10 * place]),
    ),
    ...{ drawn: 'donut', figures: ['70 ₽', '60 ₽', '50 ₽', '40 ₽', '30 ₽'] },
    told: '7 parts, more than 6; the 2 smallest folded into «Прочее»',
  },
  {
    name: 'more lines of averages than fit',
    ...amounts(
      'line',
      [...'АБВГДЕЖЗИ'].flatMap((name, place) => [
        ['Юг', name, 900 - 100 * place],
        ['Север', name, 905 - 100 * place],
      ]),
      { agg: 'avg' },
      { x: 'x', y: 'm', color: 't' },
    ),
    ...{ drawn: 'line', figures: ['900 ₽', '905 ₽', '300 ₽', '305 ₽'] },
    told: 'the 2 smallest hidden (their values do not add up); not shown: "З", "И"',
  },
  {
    name: 'more bars than fit',
    ...amounts(
      'bar',
      Array.from({ length: 26 }, (_, place) => [`Город ${place}`, 'Стол', 1 + place]),
    ),
    drawn: { note: 'График: график не построен — столбцов 26, а помещается не больше 25' },
    figures: [],
    told: '26 categories, more than 25; order the slice by the measure and give it "limit": 25',
  },
];
