/**
 * Builds one dashboard spec that shows a wide range of blocks and charts over three stored
 * datasets and a few small tables of its own. Small helpers write measures, groupings and blocks;
 * slicesOf uses them to describe the queries, and ROWS lays out the blocks that show the results.
 * The two halves meet only through strings: a chart names a slice, and its `enc` names that
 * slice's groupings and measures. galleryDashboard joins them, putting in the ids of the caller's
 * datasets and splitting the layout from the blocks. Nothing is counted here.
 */
const RUB = { t: 'money', currency: 'RUB' };
const COUNT = { t: 'count' };
const PERCENT = { t: 'percent' };

/**
 * The id is the name by which `enc`, `order` and value paths find the measure; the column is the
 * header in the data. Money is the default meaning, so other columns have to pass their own.
 * Percentages and ratings are summed as well, which is right only where a group holds a single
 * row: in `market` each year has one row, so 8.1 stays 8.1. Where several rows meet in a group, as
 * in `formats`, the average is used instead.
 */
const sum = (id: string, column: string, title: string, semantic: object = RUB) => ({
  ...{ id, agg: 'sum', column, title, semantic },
});
/**
 * Counts rows, so it names no column. Slices share this one object, and its id `orders` is what
 * charts such as the histogram and the heatmap put in `enc`.
 */
const orders = { id: 'orders', agg: 'count', title: 'Заказов', semantic: { t: 'count', unit: 'заказов' } };
/**
 * The column is looked up in the data, while `as` is the name that charts, ordering and texts use
 * for the group. The title falls back to the column's header: `by('Канал', 'channel')` is titled
 * `Канал`.
 */
const by = (column: string, as: string, title = column) => ({ column, as, title });
/**
 * Groups the dates of single orders by month, so 4 March and 28 March fall together. The monthly
 * dataset has a column `Месяц` instead and spells out its own grouping.
 */
const byMonth = { ...by('Дата', 'month', 'Месяц'), grain: 'month' };
/**
 * Gives a list, since `order` can hold several keys. Where neither size nor alphabet suits, a
 * slice adds a helper measure `place`, the minimum of a numbering column, and orders by that:
 * `busy_hours` does so for weekdays, and `costs` to keep the steps of the waterfall in sequence
 * with `Итого` at the end.
 */
const descending = (id: string) => [{ by: id, dir: 'desc' }];
/**
 * Slices of orders share this measure under the id `total`. `districts` also spreads it into a
 * second one with `share: true`; that copy needs its own id, because both stand in the same slice
 * and texts address them apart, as in `districts.share[0]`.
 */
const total = sum('total', 'Сумма', 'Сумма заказов');
/**
 * Has no default meaning, unlike `sum`, because the averaged columns are of different kinds: days,
 * ratings, percentages and money.
 */
const average = (id: string, column: string, title: string, semantic: object) => ({
  ...{ id, agg: 'avg', column, title, semantic },
});

/** The datasets of a person that the gallery counts on. */
export interface GalleryDatasets {
  /**
   * Each field holds the id of a stored dataset. The field names carry meaning too:
   * galleryDashboard uses them as keys into TITLES and as ids of SOURCES, so a new field needs an
   * entry in both.
   */
  readonly orders: string;
  readonly salons: string;
  readonly months: string;
}

/**
 * Keyed by the field names of GalleryDatasets. The loose key type means that the compiler won't
 * notice a missing entry; the dataset would just get an undefined title.
 */
const TITLES: Readonly<Record<string, string>> = { orders: 'Заказы', salons: 'Салоны', months: 'Итоги по месяцам' };

/**
 * The dataset id `orders` is renamed to `sales`, as it would otherwise hide the measure `orders`
 * that many slices use. The keys of the result are the slice names that blocks and texts refer to.
 * A slice without `group_by` is addressed by measure, as in `year.revenue`; a grouped one also by
 * position, as in `products.product[0]`. With a single measure the slice name alone will do, as in
 * `returns` and `late_orders`. Four slices name tables of OWN_TABLES by fixed ids, so those ids
 * have to stay the same in both places.
 */
const slicesOf = ({ orders: sales, salons, months }: GalleryDatasets) => {
  // Both bounds are first days of months, which suits data with one row a month dated on the 1st.
  // A row dated 2025-12-15 would fall outside the range that ends at 2025-12-01.
  const year = (from: string, to: string) => [{ column: 'Месяц', op: 'between', values: [from, to] }];
  // Shared by `year` and `chair_path`, so the headline numbers and the price chart cover the same
  // months. `year_before` repeats the measures of `year` under the same ids, which lets the number
  // blocks compare `year.revenue` with `year_before.revenue`.
  const thisYear = year('2025-01-01', '2025-12-01');
  return {
    year: {
      dataset: months,
      filter: thisYear,
      measures: [sum('revenue', 'Выручка', 'Выручка'), sum('profit', 'Прибыль', 'Прибыль')],
    },
    year_before: {
      dataset: months,
      filter: year('2024-01-01', '2024-12-01'),
      measures: [sum('revenue', 'Выручка', 'Выручка'), sum('profit', 'Прибыль', 'Прибыль')],
    },
    all_orders: {
      dataset: sales,
      measures: [orders, total, average('days', 'Дней в пути', 'Дней в пути', { t: 'number', digits: 1, unit: 'дн.' })],
    },
    far_orders: {
      dataset: sales,
      filter: [{ column: 'Округ', op: 'eq', value: 'Дальневосточный' }],
      measures: [orders, average('days', 'Дней в пути', 'Дней в пути', { t: 'number', digits: 1, unit: 'дн.' })],
    },
    late_orders: {
      dataset: sales,
      filter: [{ column: 'Дней в пути', op: 'gt', value: 14 }],
      measures: [orders],
    },
    returns: { dataset: salons, measures: [average('returns', 'Возвраты, %', 'Возвраты', PERCENT)] },

    products: { dataset: sales, group_by: [by('Товар', 'product')], measures: [total], order: descending('total') },
    salon_sales: {
      dataset: salons,
      group_by: [by('Салон', 'salon')],
      measures: [
        sum('furniture', 'Мебель', 'Мебель'),
        sum('light', 'Свет', 'Свет'),
        sum('service', 'Сборка и доставка', 'Сборка и доставка'),
        sum('revenue', 'Выручка', 'Выручка'),
      ],
      order: descending('revenue'),
      limit: 10,
    },
    salon_plans: {
      dataset: salons,
      group_by: [by('Салон', 'salon')],
      measures: [sum('revenue', 'Выручка', 'Выручка'), sum('plan', 'План', 'План')],
      order: descending('revenue'),
      limit: 8,
    },
    months: {
      dataset: months,
      group_by: [{ ...by('Месяц', 'month'), grain: 'month' }],
      measures: [
        sum('salons', 'Салоны', 'Салоны'),
        sum('online', 'Интернет', 'Интернет-магазин'),
        sum('markets', 'Маркетплейсы', 'Маркетплейсы'),
        sum('profit', 'Прибыль', 'Прибыль'),
      ],
    },
    chair_path: {
      dataset: months,
      filter: thisYear,
      group_by: [{ ...by('Месяц', 'month'), grain: 'month' }],
      measures: [
        sum('price', 'Цена кресла', 'Цена'),
        sum('sold', 'Продано кресел', 'Продано', { t: 'count', unit: 'шт.' }),
      ],
    },
    channels: { dataset: sales, group_by: [by('Канал', 'channel')], measures: [total], order: descending('total') },
    payments: { dataset: sales, group_by: [by('Оплата', 'payment')], measures: [orders], order: descending('orders') },
    checks: {
      dataset: sales,
      filter: [{ column: 'Сумма', op: 'lte', value: 150_000 }],
      group_by: [{ ...by('Сумма', 'check', 'Сумма заказа'), semantic: RUB }],
      measures: [orders],
    },
    delivery: {
      dataset: sales,
      filter: [{ column: 'Дней в пути', op: 'not_null' }],
      group_by: [by('Округ', 'district')],
      measures: ['min', 'p25', 'median', 'p75', 'max'].map((agg) => ({
        ...{ id: agg, agg, column: 'Дней в пути', semantic: { t: 'number', unit: 'дн.' } },
      })),
      order: [{ by: 'median' }, { by: 'max' }],
    },
    busy_hours: {
      dataset: sales,
      group_by: [by('День недели', 'weekday'), by('Время', 'hour')],
      measures: [orders, { id: 'place', agg: 'min', column: 'Номер дня' }],
      order: [{ by: 'place' }, { by: 'hour' }],
    },
    relations: {
      dataset: salons,
      correlation: {
        columns: ['Площадь, м²', 'Посетителей', 'Купили, %', 'Средний чек', 'Выручка', 'Возвраты, %', 'Аренда'],
      },
    },
    goods: {
      dataset: sales,
      group_by: [by('Категория', 'category'), by('Товар', 'product')],
      measures: [total],
      order: descending('total'),
    },
    weeks: { dataset: sales, group_by: [{ ...by('Дата', 'week', 'Неделя'), grain: 'week' }], measures: [orders] },
    channel_months: { dataset: sales, group_by: [byMonth, by('Канал', 'channel')], measures: [total] },
    category_months: { dataset: sales, group_by: [byMonth, by('Категория', 'category')], measures: [total] },
    cities: {
      dataset: sales,
      group_by: [by('Округ', 'district'), by('Город', 'city')],
      measures: [total],
      order: descending('total'),
    },
    stages: {
      dataset: 'site',
      group_by: [by('Шаг', 'stage')],
      measures: [sum('people', 'Человек', 'Человек', { t: 'count', unit: 'чел.' })],
      order: descending('people'),
    },
    costs: {
      dataset: 'result',
      group_by: [by('Статья', 'item')],
      measures: [sum('amount', 'Сумма', 'Сумма'), { id: 'place', agg: 'min', column: 'Место' }],
      order: [{ by: 'place' }],
    },
    growth: {
      dataset: salons,
      group_by: [by('Салон', 'salon')],
      measures: [sum('growth', 'К прошлому году, %', 'К прошлому году', PERCENT)],
      order: descending('growth'),
    },
    salons: {
      dataset: salons,
      group_by: [by('Салон', 'salon'), by('Формат', 'format')],
      measures: [
        sum('area', 'Площадь, м²', 'Площадь', { t: 'number', unit: 'м²' }),
        sum('visitors', 'Посетителей', 'Посетителей', COUNT),
        sum('bought', 'Купили, %', 'Купили', PERCENT),
        sum('check', 'Средний чек', 'Средний чек'),
        sum('rating', 'Оценка', 'Оценка', { t: 'number', digits: 1 }),
        sum('revenue', 'Выручка', 'Выручка'),
      ],
      order: descending('revenue'),
    },
    formats: {
      dataset: salons,
      group_by: [by('Формат', 'format')],
      measures: [
        average('visitors', 'Посетителей', 'Посетителей', COUNT),
        average('bought', 'Купили, %', 'Купили', PERCENT),
        average('check', 'Средний чек', 'Средний чек', RUB),
        average('rating', 'Оценка', 'Оценка', { t: 'number', digits: 1 }),
        average('returns', 'Возвраты, %', 'Возвраты', PERCENT),
      ],
    },
    districts: {
      dataset: sales,
      group_by: [by('Округ', 'district')],
      measures: [
        orders,
        total,
        { ...total, id: 'share', title: 'Доля', share: true, semantic: PERCENT },
        average('days', 'Дней в пути', 'Дней в пути', { t: 'number', digits: 1 }),
        average('rating', 'Оценка', 'Оценка', { t: 'number', digits: 1 }),
      ],
      order: descending('total'),
    },
    year_circle: { dataset: sales, group_by: [byMonth], measures: [orders] },
    market: {
      dataset: 'market',
      group_by: [by('Год', 'year')],
      measures: [sum('size', 'Рынок, ₽', 'Рынок офисной мебели'), sum('growth', 'Рост, %', 'К прошлому году', PERCENT)],
    },
    archive: { dataset: 'archive', measures: [sum('rows', 'Строк', 'Строк', COUNT)] },
  };
};

/** Tables that stand in the dashboard itself: told in the chat, found on the web, or known by a file's description. */
const OWN_TABLES = [
  {
    id: 'site',
    title: 'Посещения сайта',
    origin: 'conversation',
    sources: ['words'],
    columns: [{ name: 'Шаг' }, { name: 'Человек' }],
    rows: [
      ['Открыли сайт', 48_300],
      ['Посмотрели товар', 21_750],
      ['Положили в корзину', 4_480],
      ['Начали оформлять', 1_260],
      ['Заказали', 567],
    ],
  },
  {
    id: 'result',
    title: 'Результат года',
    origin: 'conversation',
    sources: ['words'],
    columns: [{ name: 'Место' }, { name: 'Статья' }, { name: 'Сумма' }],
    rows: [
      [1, 'Выручка', 70_520_000],
      [2, 'Закупка товара', -38_700_000],
      [3, 'Зарплаты', -11_400_000],
      [4, 'Аренда', -6_150_000],
      [5, 'Реклама', -4_100_000],
      [6, 'Возмещение от страховой', 750_000],
      [7, 'Итого', 10_920_000],
    ],
  },
  {
    id: 'market',
    title: 'Рынок офисной мебели',
    origin: 'web',
    sources: ['review'],
    columns: [{ name: 'Год' }, { name: 'Рынок, ₽' }, { name: 'Рост, %' }],
    rows: [
      ['2023', 61_400_000_000, 8.1],
      ['2024', 66_900_000_000, 9],
      ['2025', 64_200_000_000, -4],
    ],
  },
  {
    id: 'archive',
    title: 'Заказы 2015–2024 годов',
    origin: 'passport',
    sources: ['archive'],
    columns: [{ name: 'Строк' }],
    rows: [[1_234_567]],
  },
];

/**
 * The ids are what datasets list in `sources`. The first three have to equal the field names of
 * GalleryDatasets, since galleryDashboard writes those names as sources; `words`, `review` and
 * `archive` are named by OWN_TABLES, and `words` serves two of its tables. An id changed here
 * alone would leave a dataset pointing at nothing.
 */
const SOURCES = [
  { id: 'orders', kind: 'file', title: 'Заказы 2025.csv', file: 'Заказы 2025.csv', grade: 'file_exact' },
  { id: 'salons', kind: 'file', title: 'Салоны 2025.csv', file: 'Салоны 2025.csv', grade: 'file_exact' },
  { id: 'months', kind: 'file', title: 'Итоги по месяцам.csv', file: 'Итоги по месяцам.csv', grade: 'file_exact' },
  { id: 'archive', kind: 'file', title: 'Архив заказов', grade: 'file_extracted', detail: 'Прочитано только описание' },
  {
    ...{ id: 'words', kind: 'user_words', title: 'Из разговора', grade: 'user_words' },
    quote: 'Сайт за год открыли 48 300 человек, заказали 567.',
  },
  {
    ...{ id: 'review', kind: 'web', title: 'Обзор рынка мебели', grade: 'external' },
    links: [
      { url: 'https://example.org/furniture/2025', title: 'Рынок офисной мебели в 2025 году' },
      { url: 'https://example.com/review' },
    ],
  },
];

/**
 * Fractions of a row, kept as text. In ROWS the widths of each row that has them add up to a
 * whole, for example `2/3` beside `1/3`; the type cannot check that.
 */
type Width = '1/3' | '1/2' | '2/3' | '1';
/**
 * A block together with its place. The width is written beside the content for easy reading, but
 * leaves the block in galleryDashboard and goes into the layout.
 */
type PlacedBlock = {
  readonly id: string;
  readonly kind: string;
  readonly width?: Width;
  /**
   * Lets each kind carry its own fields, such as `slice`, `chart` or `evidence`. The price is that
   * a misspelt field name, even of `width`, passes the compiler.
   */
  readonly [more: string]: unknown;
};

/**
 * The chart type doubles as the block id, so a type can appear only once in ROWS; a second `bar`
 * would repeat an id. Insights rely on these ids when they give `boxplot` or `sunburst` as
 * evidence. `more` is spread inside the inner chart object, next to `enc`, and not onto the block.
 * The names in `enc` have to match groupings or measures of the slice; the correlogram's `x`, `y`
 * and `rho` are the exception, as its slice declares a correlation and no measures.
 */
const chart = (
  type: string,
  width: Width,
  title: string,
  slice: string,
  enc: object,
  more: object = {},
): PlacedBlock => ({
  ...{ id: type, kind: 'chart', width, chart: { type, title, slice, enc, ...more } },
});
/**
 * `value` is a path into the slices, such as `far_orders.days`, and so is the value in `compare`.
 * `good` depends on the measure: more revenue is `up`, fewer days on the road is `down`. Three of
 * these fill a row, and since `more` is spread last, it could set another width.
 */
const number = (id: string, title: string, value: string, more: object = {}): PlacedBlock => ({
  ...{ id, kind: 'number', width: '1/3', title, value, ...more },
});
/**
 * Has no width, and galleryDashboard leaves its row out of the layout because of that. The block
 * itself still stands among the blocks, between its neighbours in ROWS.
 */
const section = (id: string, title: string): PlacedBlock => ({ id, kind: 'section', title });
/**
 * The text may use Markdown and double braces around a slice path, as the intro does with
 * `all_orders.total`.
 */
const note = (id: string, width: Width, text: string): PlacedBlock => ({ id, kind: 'note', width, text });

/** Row by row; a block alone in its row has no need of a width. */
const ROWS: readonly (readonly PlacedBlock[])[] = [
  [
    note(
      'intro',
      '1',
      `Здесь есть **каждый вид блоков и графиков**. За год — {{all_orders.orders}} на {{all_orders.total}}:
- чаще всего покупают *{{products.product[0]}}*,
- в пути заказ проводит в среднем {{all_orders.days}}.`,
    ),
  ],
  [
    number('revenue', 'Выручка за год', 'year.revenue', {
      compare: { label: '2024 год', value: 'year_before.revenue', good: 'up' },
    }),
    number('profit', 'Прибыль', 'year.profit', {
      compare: { label: '2024 год', value: 'year_before.profit', good: 'up' },
    }),
    number('days', 'Дальний Восток: дней в пути', 'far_orders.days', {
      compare: { label: 'по стране', value: 'all_orders.days', good: 'down' },
    }),
  ],
  [
    number('orders', 'Заказы', 'all_orders.orders'),
    number('returns', 'Возвраты в салонах', 'returns'),
    number('archive', 'Строк в архиве', 'archive.rows'),
  ],
  [section('time', 'Как шёл год')],
  [
    chart(
      'line',
      '1',
      'Выручка по каналам',
      'months',
      { x: 'month', y: ['salons', 'online', 'markets'] },
      {
        subtitle: 'Маркетплейсы — с июля 2024 года',
      },
    ),
  ],
  [
    chart('column_time', '1/2', 'Прибыль по месяцам', 'months', { x: 'month', y: 'profit' }),
    chart('area', '1/2', 'Заказы по неделям', 'weeks', { x: 'week', y: 'orders' }),
  ],
  [
    chart('area_stacked', '1/2', 'Каналы по месяцам', 'channel_months', { x: 'month', y: 'total', color: 'channel' }),
    chart('streamgraph', '1/2', 'Категории по месяцам', 'category_months', {
      ...{ x: 'month', y: 'total', color: 'category' },
    }),
  ],
  [
    chart('circular_bar', '1/2', 'Год по кругу', 'year_circle', { x: 'month', y: 'orders' }),
    chart('connected_scatter', '1/2', 'Цена кресла и спрос', 'chair_path', { x: 'price', y: 'sold', order: 'month' }),
  ],
  [section('parts', 'Из чего складывается')],
  [
    chart(
      'bar',
      '2/3',
      'Что покупают',
      'products',
      { x: 'product', y: 'total' },
      {
        subtitle: 'Выделено то, что появилось в этом году',
        colorRole: 'highlight',
        highlight: { column: 'product', values: ['Стол с подъёмом «Высота»', 'Кофемашина'] },
      },
    ),
    chart('donut', '1/3', 'Где покупают', 'channels', { x: 'channel', value: 'total' }),
  ],
  [
    chart('treemap', '2/3', 'Товары в своих категориях', 'goods', { x: 'product', value: 'total', color: 'category' }),
    chart('pie', '1/3', 'Как платят', 'payments', { x: 'payment', value: 'orders' }),
  ],
  [
    chart('waterfall', '2/3', 'Как выручка стала прибылью', 'costs', { x: 'item', y: 'amount' }),
    chart('funnel', '1/3', 'Путь к заказу на сайте', 'stages', { x: 'stage', value: 'people' }),
  ],
  [
    chart('sunburst', '1/2', 'Округа и города', 'cities', { x: 'city', value: 'total', color: 'district' }),
    chart(
      'heatmap',
      '1/2',
      'Когда покупают',
      'busy_hours',
      { x: 'hour', y: 'weekday', value: 'orders' },
      {
        subtitle: 'По воскресеньям открываемся в 11',
      },
    ),
  ],
  [section('salons', 'Салоны')],
  [
    chart('bar_stacked', '1/2', 'Выручка салонов по видам товара', 'salon_sales', {
      ...{ x: 'salon', y: ['furniture', 'light', 'service'] },
    }),
    chart('bullet', '1/2', 'Салоны и их план', 'salon_plans', { x: 'salon', y: 'revenue', target: 'plan' }),
  ],
  [chart('lollipop', '1', 'Выручка салонов к прошлому году', 'growth', { x: 'salon', y: 'growth' })],
  [
    chart('scatter', '1/2', 'Площадь и выручка', 'salons', { x: 'area', y: 'revenue', color: 'format' }),
    chart('bubble', '1/2', 'Посетители и чек', 'salons', {
      ...{ x: 'visitors', y: 'check', size: 'revenue', color: 'format' },
    }),
  ],
  [
    chart('radar', '1/2', 'Форматы салонов', 'formats', {
      ...{ x: 'format', y: ['visitors', 'bought', 'check', 'rating', 'returns'] },
    }),
    chart('parallel', '1/2', 'Салоны по всем меркам', 'salons', {
      ...{ x: 'salon', y: ['area', 'visitors', 'bought', 'check', 'rating'], color: 'format' },
    }),
  ],
  [section('spread', 'Разброс и связи')],
  [
    chart('histogram', '1/2', 'Суммы заказов', 'checks', { x: 'check', y: 'orders' }),
    chart('boxplot', '1/2', 'Сколько дней идёт заказ', 'delivery', {
      ...{ x: 'district', y: ['min', 'p25', 'median', 'p75', 'max'] },
    }),
  ],
  [chart('correlogram', '1', 'Что с чем связано', 'relations', { x: 'x', y: 'y', value: 'rho' })],
  [section('findings', 'Таблицы и выводы')],
  [
    {
      ...{ id: 'districts', kind: 'table', width: '2/3', title: 'Округа', slice: 'districts' },
      highlight: { column: 'district', values: ['Дальневосточный'] },
    },
    { id: 'market', kind: 'table', width: '1/3', title: 'Рынок офисной мебели', slice: 'market' },
  ],
  [
    {
      ...{ id: 'leader', kind: 'insight', width: '1/2', type: 'leader' },
      title: 'Больше всего заказывает {{districts.district[0]}} округ',
      body: 'Это **{{districts.share[0]}}** всей суммы, в полтора раза больше, чем даёт {{districts.district[1]}}.',
      condition: 'districts.share[0] > 1.5 * districts.share[1]',
      evidence: ['districts', 'sunburst'],
    },
    {
      ...{ id: 'late', kind: 'insight', variant: 'anomaly', width: '1/2', type: 'outlier', severity: 'high' },
      title: 'На Дальний Восток заказы идут {{far_orders.days}}',
      body: `Дольше двух недель ехали {{late_orders}}. Возможные причины:
1. склад только в Москве,
2. перевозчик собирает машину целиком.`,
      condition: 'far_orders.days > 2 * all_orders.days',
      evidence: ['boxplot', 'late_orders'],
    },
  ],
  [
    {
      ...{ id: 'plan', kind: 'insight', variant: 'anomaly', width: '1/3', type: 'goal', severity: 'medium' },
      title: 'Не все салоны выполнили план',
      evidence: ['bullet'],
    },
    {
      ...{ id: 'rhythm', kind: 'insight', width: '1/3', type: 'rhythm' },
      title: 'Август и декабрь — самые сильные месяцы',
      evidence: ['circular_bar', 'area'],
    },
    note('closing', '1/3', 'Оценку поставили не за все заказы, поэтому среднее считается по тем, где она есть.'),
  ],
];

/** Every kind of block and chart, as a model would ask for it. */
export function galleryDashboard(datasets: GalleryDatasets) {
  // Turns each field into a dataset entry: `orders: 'a1'` becomes id `a1`, title `Заказы` and
  // sources `['orders']`. The slices use the same id, so both sides agree on whatever the caller
  // passes. The version is fixed at 1, so a later version of a dataset does not change what the
  // gallery asks for.
  const files = Object.entries(datasets).map(([source, id]) => ({
    id,
    version: 1,
    title: TITLES[source],
    sources: [source],
  }));
  // ROWS is split in two: `blocks` gets the contents in reading order without widths, `rows` only
  // ids and widths. The row of `bar` and `donut` becomes two entries with `2/3` and `1/3`. Only
  // the first block decides whether a row is kept, so a width must not be left out there when
  // neighbours have one; an empty row would throw. The own tables bring their rows along, and the
  // last row of `result` is a written total: 70_520_000 less the four costs plus 750_000 is
  // 10_920_000, so it has to follow a change above it.
  return {
    version: 2,
    title: 'Все виды графиков',
    sources: SOURCES,
    datasets: [...files, ...OWN_TABLES],
    slices: slicesOf(datasets),
    blocks: ROWS.flat().map(({ width: _, ...block }) => block),
    rows: ROWS.filter((row) => row[0]!.width).map((row) => ({ blocks: row.map(({ id, width }) => ({ id, width })) })),
  };
}
