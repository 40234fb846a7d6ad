/**
 * Holds one finished dashboard as plain data, in a form where the numbers are stored and not
 * counted from slices. Blocks name entries of VALUES by key, in `value`, in `compare` and inside
 * double braces in texts, while charts and tables carry their own rows. The same totals therefore
 * stand in several places, and nothing here keeps them in step. Whoever changes a number has to
 * change the monthly arrays, VALUES, the table with its total row, and the texts together.
 */
const RUB = { t: 'money' };
const COUNT = { t: 'count', unit: 'шт.' };
const PERCENT = { t: 'percent' };
/**
 * Cells of such a column are written as year and month, for example `2023-01`.
 */
const MONTH = { t: 'date', grain: 'month' };

/**
 * Matched with REPAIRS and COSTS by position, so the three arrays need the same length and order.
 * A seventh number without a seventh name would give a spark point whose label is undefined.
 */
const MONTHS = ['янв', 'фев', 'мар', 'апр', 'май', 'июн'];
/**
 * Adds up to 1460, which is also the `repairs` value, the row count of the dataset and the total
 * in the table of kinds: 684 + 391 + 205 + 97 + 83.
 */
const REPAIRS = [212, 198, 241, 266, 254, 289];
/**
 * Adds up to 11_850_000, the `costs` value and the total of the table's cost column. The array
 * feeds both the spark of the costs block and the monthly chart. The chart builds its month as
 * `2023-0` plus the position and one, so position 5 gives `2023-06`; from a tenth month on that
 * pattern would give `2023-010`.
 */
const COSTS = [1_840_000, 1_655_000, 2_010_000, 2_120_000, 1_985_000, 2_240_000];

/**
 * The keys are what blocks and texts refer to, so renaming one means changing each `value`,
 * `compare` and double-brace mention of it. Percentages are written as 91.4, not 0.914. The object
 * goes into the dashboard as a JSON string, unlike the datasets, metrics and blocks around it, so
 * a reader has to parse `values` separately before looking up a key.
 */
const VALUES = {
  repairs: { value: 1460, semantic: COUNT, metric: 'repairs', grade: 'file_exact' },
  repairs_before: { value: 1312, semantic: COUNT, metric: 'repairs', filter: 'Полугодие: 2022-2', grade: 'file_exact' },
  costs: { value: 11_850_000, semantic: RUB, metric: 'costs', grade: 'file_extracted' },
  costs_before: { value: 11_870_000, semantic: RUB, metric: 'costs', grade: 'file_extracted' },
  in_time: { value: 91.4, semantic: PERCENT, grade: 'model_interpretation' },
  in_time_goal: { value: 95, semantic: PERCENT, grade: 'user_words' },
};

/** As servers stored dashboards at first: with their numbers in them, and no way back to the rows. */
export const FIRST_VERSION_DASHBOARD = {
  title: 'Ремонт техники, первое полугодие 2023',
  label: 'Полугодие',
  sources: [
    { id: 'journal', kind: 'file', title: 'Журнал ремонтов', grade: 'file_exact', file: 'Журнал ремонтов 2023.xlsx' },
    { id: 'acts', kind: 'file', title: 'Акты', grade: 'file_extracted', detail: 'Суммы взяты из 48 актов' },
    {
      ...{ id: 'goal', kind: 'user_words', title: 'Цель по срокам', grade: 'user_words' },
      quote: 'В срок надо делать хотя бы 95 процентов.',
    },
    { id: 'norm', kind: 'web', title: 'Нормы сроков', grade: 'external', unconfirmed: true },
  ],
  datasets: [
    {
      ...{ id: 'repairs', title: 'Ремонты', sources: ['journal', 'acts'], grade: 'file_extracted', rows: 1460 },
      recipe: ['Лист «Журнал», строки 2023 года', 'К каждому ремонту добавлена сумма из акта'],
      columns: [
        { id: 'month', title: 'Месяц', semantic: MONTH },
        { id: 'kind', title: 'Техника', semantic: { t: 'category' } },
        { id: 'costs', title: 'Сумма', semantic: RUB },
      ],
    },
  ],
  metrics: [
    {
      ...{ id: 'repairs', title: 'Ремонтов', semantic: COUNT, formula: 'число строк журнала', dataset: 'repairs' },
      grade: 'file_exact',
    },
    {
      ...{ id: 'costs', title: 'Затраты', semantic: RUB, formula: 'сумма «Сумма»', dataset: 'repairs' },
      grade: 'file_extracted',
    },
  ],
  values: JSON.stringify(VALUES),
  blocks: [
    {
      ...{ id: 'repairs', kind: 'number', title: 'Ремонтов', value: 'repairs' },
      compare: { label: 'полугодием раньше', value: 'repairs_before', good: 'none' },
      spark: { semantic: COUNT, points: REPAIRS.map((count, month) => [MONTHS[month], count]) },
    },
    {
      ...{ id: 'costs', kind: 'number', title: 'Затраты', value: 'costs' },
      compare: { label: 'полугодием раньше', value: 'costs_before', good: 'down' },
      spark: { semantic: RUB, points: COSTS.map((sum, month) => [MONTHS[month], sum]) },
    },
    {
      ...{ id: 'in_time', kind: 'number', title: 'Сделано в срок', value: 'in_time' },
      compare: { label: 'цель', value: 'in_time_goal', good: 'up' },
    },
    {
      id: 'months',
      kind: 'chart',
      chart: {
        type: 'column_time',
        title: 'Затраты по месяцам',
        data: {
          columns: [
            { id: 'month', title: 'Месяц', semantic: MONTH },
            { id: 'costs', title: 'Затраты', semantic: RUB },
          ],
          rows: COSTS.map((sum, month) => [`2023-0${month + 1}`, sum]),
        },
        enc: { x: 'month', y: 'costs' },
        provenance: { dataset: 'repairs', metrics: ['costs'] },
      },
    },
    {
      ...{ id: 'kinds', kind: 'table', title: 'Что ломается' },
      columns: [
        { id: 'kind', title: 'Техника', semantic: { t: 'category' } },
        { id: 'repairs', title: 'Ремонтов', semantic: COUNT },
        { id: 'costs', title: 'Затраты', semantic: RUB },
        { id: 'in_time', title: 'В срок', semantic: PERCENT },
      ],
      rows: [
        ['Принтеры и МФУ', 684, 3_120_000, 96.2],
        ['Ноутбуки', 391, 5_240_000, 84.7],
        ['Мониторы', 205, 1_470_000, 93.1],
        ['Кофемашины', 97, 1_180_000, 88.9],
        ['Телефоны', 83, 840_000, null],
      ],
      total: ['Всего', 1460, 11_850_000, 91.4],
      highlight: { column: 'kind', values: ['Ноутбуки'] },
      provenance: { dataset: 'repairs', metrics: ['repairs', 'costs'], note: 'По телефонам сроков в журнале нет' },
    },
    {
      ...{ id: 'laptops', kind: 'anomaly', type: 'gap', severity: 'medium', status: 'changed' },
      title: 'Ноутбуки ремонтируют дольше всего',
      body: 'В срок готовы только **84,7%**: запчасти везут под заказ. Цель — {{in_time_goal}}.',
      condition: 'Доля ремонтов в срок меньше цели',
      evidence: ['kinds'],
    },
    { id: 'told', kind: 'note', text: 'Всего за полугодие — {{repairs}} на {{costs}}.' },
  ],
  rows: [
    { blocks: ['repairs', 'costs', 'in_time'].map((id) => ({ id, width: '1/3' })) },
    {
      blocks: [
        { id: 'months', width: '1/2' },
        { id: 'kinds', width: '1/2' },
      ],
    },
    {
      blocks: [
        { id: 'laptops', width: '2/3' },
        { id: 'told', width: '1/3' },
      ],
    },
  ],
};
