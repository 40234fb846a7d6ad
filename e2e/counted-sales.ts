// A table of sales, questions about it, and their answers counted here: nothing of the program is used for them.

interface Sale {
  readonly day: string;
  readonly region: string | null;
  readonly product: string;
  readonly buyer: string | null;
  /** Returned goods are less than nothing. */
  readonly kopecks: number | null;
}

const SEED = 34;
const SALES = 400;
const REGIONS = ['Север', 'Юг', 'Урал', null];
const PRODUCTS = ['Стол', 'Стул', 'Лампа'];
const BUYERS = ['Иванов', 'Петрова', 'Ким', 'Иванова', 'Иванов А.', 'Ли', null];

/** The same numbers from 0 to 1 in each run. */
function createChance(seed: number): () => number {
  let state = seed;
  return () => {
    state = (state * 48_271) % 2_147_483_647;
    return state / 2_147_483_647;
  };
}

const chance = createChance(SEED);
const oneOf = <Item>(items: readonly Item[]): Item => items[Math.floor(chance() * items.length)]!;
const sales: readonly Sale[] = Array.from({ length: SALES }, () => ({
  day: `${2024 + Math.floor(chance() * 2)}-${String(1 + Math.floor(chance() * 12)).padStart(2, '0')}-15`,
  region: oneOf(REGIONS),
  product: oneOf(PRODUCTS),
  buyer: oneOf(BUYERS),
  kopecks: chance() < 0.05 ? null : Math.round((chance() - 0.1) * 4_000_000),
}));

const amounts = (some: readonly Sale[]) => some.flatMap(({ kopecks }) => kopecks ?? []);
const sum = (some: readonly Sale[]) => amounts(some).reduce((total, kopecks) => total + kopecks, 0);
const inYear = (year: string) => sales.filter(({ day }) => day.startsWith(year));

const written = (value: number, decimals: number, least = 0) =>
  new Intl.NumberFormat('ru', { maximumFractionDigits: decimals, minimumFractionDigits: least })
    .format(value)
    .replace('-', '−');
const inFull = (kopecks: number) => `${written(kopecks / 100, 2, kopecks % 100 === 0 ? 0 : 2)} ₽`;
const short = (kopecks: number) => {
  const roubles = kopecks / 100;
  return Math.abs(roubles) < 1e6 ? `${written(roubles, 0)} ₽` : `${written(roubles / 1e6, 1)} млн ₽`;
};
const signed = (value: number, text: string) => (value > 0 ? `+${text}` : text);

const average = (values: readonly number[]) => values.reduce((total, value) => total + value, 0) / values.length;

function median(values: readonly number[]): number {
  const sorted = [...values].sort((one, other) => one - other);
  const middle = sorted.length / 2;
  return average(sorted.slice(Math.ceil(middle) - 1, Math.floor(middle) + 1));
}

/** Each group with its sales, the one that sold most first. */
function groups(keyOf: (sale: Sale) => string | null) {
  const keys = [...new Set(sales.map(keyOf))];
  return keys
    .map((key) => ({ key, some: sales.filter((sale) => keyOf(sale) === key) }))
    .sort((one, other) => sum(other.some) - sum(one.some));
}

const ROUBLES = { t: 'money', currency: 'RUB' };
const measure = (agg: string, title: string = agg) => ({ id: agg, agg, column: 'Сумма', title, semantic: ROUBLES });
const SUM = measure('sum', 'Выручка');
const COUNT = { id: 'count', agg: 'count', title: 'Продаж' };
const BUYERS_COUNT = { id: 'buyers', agg: 'count_distinct', column: 'Покупатель' };
const SHARE = { id: 'share', agg: 'sum', column: 'Сумма', share: true, title: 'Доля', semantic: { t: 'percent' } };
const REGION = { column: 'Регион', as: 'region', title: 'Регион' };
const PRODUCT = { column: 'Товар', as: 'product', title: 'Товар' };
const MONTH = { column: 'Дата', as: 'month', title: 'Месяц', grain: 'month' };
const QUARTER = { column: 'Дата', as: 'quarter', title: 'Квартал', grain: 'quarter' };
const MOST_FIRST = [{ by: 'sum', dir: 'desc' }];
const ofYear = (year: string) => [{ column: 'Дата', op: 'between', values: [`${year}-01-01`, `${year}-12-31`] }];

interface Question {
  readonly slices: Readonly<Record<string, object>>;
  readonly block: object;
  /** What stands in the picture, each in one piece. */
  readonly answers: readonly string[];
}

const figure = (title: string, slice: string, content: object, answer: string): Question => ({
  slices: { [slice]: content },
  block: { kind: 'number', title, value: slice },
  answers: [title + answer],
});

const [before, now] = [sum(inYear('2024')), sum(inYear('2025'))];
const growth = written(((now - before) / Math.abs(before)) * 100, 1);

const QUESTIONS: readonly Question[] = [
  figure('Выручка', 'total', { measures: [SUM] }, short(sum(sales))),
  figure('Продаж', 'sold', { measures: [COUNT] }, written(SALES, 0)),
  figure('Средний чек', 'mean', { measures: [measure('avg')] }, short(average(amounts(sales)))),
  figure('Обычный чек', 'middle', { measures: [measure('median')] }, short(median(amounts(sales)))),
  figure(
    'Покупателей',
    'people',
    { measures: [BUYERS_COUNT] },
    written(new Set(sales.flatMap(({ buyer }) => buyer ?? [])).size, 0),
  ),
  figure(
    'Возвраты',
    'returned',
    { measures: [SUM], filter: [{ column: 'Сумма', op: 'lt', value: 0 }] },
    short(sum(sales.filter(({ kopecks }) => Number(kopecks) < 0))),
  ),
  {
    slices: { now: { measures: [SUM], filter: ofYear('2025') }, before: { measures: [SUM], filter: ofYear('2024') } },
    block: {
      kind: 'number',
      title: 'За год',
      value: 'now',
      compare: { label: 'год назад', value: 'before', good: 'up' },
    },
    answers: [
      `За год${short(now)}${now > before ? '▲' : '▼'}${signed(now - before, short(now - before))} (${signed(now - before, growth)}%) год назад: ${short(before)}`,
    ],
  },
  {
    slices: { ends: { measures: [measure('min'), measure('max')] } },
    block: { kind: 'note', text: 'Чеки от {{ends.min}} до {{ends.max}} ₽.' },
    answers: [`Чеки от ${short(Math.min(...amounts(sales)))} до ${short(Math.max(...amounts(sales)))}.`],
  },
  {
    slices: { regions: { group_by: [REGION], measures: [SUM, COUNT, measure('avg', 'Чек')], order: MOST_FIRST } },
    block: { kind: 'table', title: 'По регионам', slice: 'regions' },
    answers: [
      `РегионВыручкаПродажЧек${groups(({ region }) => region)
        .map(({ key, some }) =>
          [key, inFull(sum(some)), some.length, inFull(Math.round(average(amounts(some))))].join(''),
        )
        .join('')}`,
    ],
  },
  {
    slices: { months: { group_by: [MONTH], measures: [SUM, SHARE], order: MOST_FIRST } },
    block: { kind: 'table', title: 'По месяцам', slice: 'months' },
    answers: groups(({ day }) => `${day.slice(5, 7)}.${day.slice(0, 4)}`).map(
      ({ key, some }) => `${key}${inFull(sum(some))}${written((sum(some) / sum(sales)) * 100, 1)}%`,
    ),
  },
  {
    // Finer than the chart.
    slices: { parts: { group_by: [PRODUCT, REGION], measures: [SUM] } },
    block: { kind: 'chart', chart: { type: 'bar', title: 'Товары', slice: 'parts', enc: { x: 'product', y: 'sum' } } },
    answers: groups(({ product }) => product).map(({ some }) => short(sum(some))),
  },
  {
    slices: { quarters: { group_by: [QUARTER], measures: [SUM] } },
    block: {
      kind: 'chart',
      chart: { type: 'line', title: 'Кварталы', slice: 'quarters', enc: { x: 'quarter', y: 'sum' }, labels: 'all' },
    },
    answers: groups(({ day }) => `${day.slice(0, 4)} ${Math.ceil(Number(day.slice(5, 7)) / 3)}`).map(({ some }) =>
      short(sum(some)),
    ),
  },
];

const columns = { Дата: 'date', Регион: 'string', Товар: 'string', Покупатель: 'string', Сумма: 'number' };

/** Asks all of it at once. */
export const salesDashboard = {
  version: 2,
  title: 'Двенадцать вопросов',
  datasets: [
    {
      ...{ id: 'sales', title: 'Продажи', origin: 'conversation' },
      columns: Object.entries(columns).map(([name, type]) => ({ name, type })),
      rows: sales.map(({ day, region, product, buyer, kopecks }) => [
        ...[day, region, product, buyer],
        kopecks === null ? null : kopecks / 100,
      ]),
    },
  ],
  slices: Object.fromEntries(
    QUESTIONS.flatMap(({ slices }) =>
      Object.entries(slices).map(([name, slice]) => [name, { dataset: 'sales', ...slice }]),
    ),
  ),
  blocks: QUESTIONS.map(({ block }, index) => ({ id: `q${index}`, ...block })),
};

export const salesAnswers = QUESTIONS.flatMap(({ answers }) => answers);
