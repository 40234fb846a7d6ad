/*
 * Writes a short Markdown page for each chart type except `line` and `bar`, telling when to choose
 * it, what data it needs and how that data is encoded. `chartCards` turns each entry of `CARDS`
 * into a path and a text, and the key serves as both file name and heading: `donut` becomes
 * `references/catalog/charts/donut.md`, headed `# donut`. Because the record is typed over
 * `ChartType`, a new chart type without a card fails the type check. The texts are Russian and go
 * into the page as they stand.
 */
import type { SkillReference } from '../../../../../src/contract/skill-bundle.ts';
import type { ChartType } from '../../../../../src/dashboard-spec/charts/chart-types.ts';

/**
 * The four parts of a page, in the order in which they appear on it. Nothing is escaped or wrapped
 * on the way, so backticks in a text work as Markdown code. Some texts name other chart types,
 * such as `bar` in the card of `pie`; the type check doesn't see those names, so renaming a type
 * means searching the texts as well.
 */
interface ChartCard {
  /**
   * Stands as a paragraph of its own right under the heading. It is the part that tells similar
   * charts apart: `pie` is described through `donut`, and `lollipop` through `bar`.
   */
  readonly when: string;
  /**
   * Follows `Срез:` in the first list item, so it has to stay on one line. It says how many
   * groupings and measures the query needs, and these should agree with the encoding below:
   * `bubble` asks for one grouping and three measures, and its example fills `x`, `y` and `size`.
   */
  readonly slice: string;
  /**
   * Printed with `JSON.stringify` after `"enc":`, with its keys in the order written here; for
   * `donut` that gives `{"x":"region","value":"revenue"}`. The keys are channels of the chart and
   * the values are example column names. The type is just `object`, so a misspelt channel passes
   * the type check and ends up on the page. Where `y` is a list its order can matter, as in
   * `boxplot`, whose five measures run from lowest to highest.
   */
  readonly encoding: object;
  /**
   * The last list item, without a label before it. It holds the limits and the usual mistakes,
   * often with a better choice for such a case, as `sunburst` points to `treemap` for data without
   * nesting. The numbers in it are plain text: changing one here changes the advice, not any
   * check.
   */
  readonly care: string;
}

/** Lines and bars have none: anybody can draw them at once. */
const CARDS: Readonly<Record<Exclude<ChartType, 'line' | 'bar'>, ChartCard>> = {
  bar_stacked: {
    when: 'Из чего складывается каждая категория.',
    slice: 'Две группировки и одна сумма; или одна группировка и несколько сумм в одной единице.',
    encoding: { x: 'region', color: 'product', y: 'revenue' },
    care: 'Не больше 25 категорий. Отрицательные значения не складываются в целое.',
  },
  column_time: {
    when: 'Сколько было в каждом периоде, когда периоды сравнивают между собой.',
    slice: 'Группировка по дате с `grain` и одна мера.',
    encoding: { x: 'month', y: 'revenue' },
    care: 'На `x` только дата. Для хода за долгое время лучше `line`.',
  },
  donut: {
    when: 'Доли немногих частей, когда одна из них заметно больше.',
    slice: 'Одна группировка и сумма или количество.',
    encoding: { x: 'region', value: 'revenue' },
    care: 'Не больше 6 частей, остальное сложи в «Прочее». Средние складывать нельзя.',
  },
  pie: {
    when: 'То же, что `donut`, когда частей две или три.',
    slice: 'Одна группировка и сумма или количество.',
    encoding: { x: 'region', value: 'revenue' },
    care: 'Не больше 6 частей. Близкие доли на глаз не различить: тогда `bar`.',
  },
  scatter: {
    when: 'Связаны ли два показателя.',
    slice: 'Группировка по тому, что станет точкой, и две меры.',
    encoding: { x: 'pieces', y: 'revenue' },
    care: 'На `x` число, а не категория.',
  },
  bubble: {
    when: 'Связь двух показателей, когда важен и размер третьего.',
    slice: 'Группировка по тому, что станет кругом, и три меры.',
    encoding: { x: 'pieces', y: 'revenue', size: 'orders' },
    care: 'Размер не бывает отрицательным.',
  },
  connected_scatter: {
    when: 'Как два показателя вместе менялись со временем.',
    slice: 'Группировка по дате с `grain` и две меры.',
    encoding: { x: 'pieces', y: 'revenue', order: 'month' },
    care: 'Каждый шаг из `order` встречается один раз.',
  },
  histogram: {
    when: 'Как часто встречаются значения.',
    slice: 'Группировка по числовой колонке с `"semantic": {"t": "number"}` и количество.',
    encoding: { x: 'price', y: 'orders' },
    care: 'В `y` не больше одной меры.',
  },
  boxplot: {
    when: 'Разброс значений в нескольких группах.',
    slice: 'Одна группировка и пять мер по одной колонке: min, p25, median, p75, max.',
    encoding: { x: 'region', y: ['low', 'q1', 'mid', 'q3', 'high'] },
    care: 'Пять мер стоят именно в этом порядке.',
  },
  heatmap: {
    when: 'Где на пересечении двух признаков густо, а где пусто.',
    slice: 'Две группировки и одна мера.',
    encoding: { x: 'month', y: 'region', value: 'revenue' },
    care: 'Число стоит в `value`, а не в `y`.',
  },
  correlogram: {
    when: 'Какие из многих показателей связаны.',
    slice: '`"correlation": {"columns": [...]}` и ничего больше; от 2 до 12 числовых колонок.',
    encoding: { x: 'x', y: 'y', value: 'rho' },
    care: 'Паре нужно хотя бы 10 строк, где заполнены обе колонки.',
  },
  treemap: {
    when: 'Доли многих частей.',
    slice: 'Одна группировка и сумма или количество.',
    encoding: { x: 'product', value: 'revenue' },
    care: 'Отрицательные значения площадью не показать.',
  },
  sunburst: {
    when: 'Доли частей, у которых есть свои части.',
    slice: 'Две группировки, крупная и мелкая, и сумма или количество.',
    encoding: { x: 'product', color: 'region', value: 'revenue' },
    care: 'Без вложенности бери `treemap`. Средние складывать нельзя.',
  },
  area: {
    when: 'Ход одного показателя, когда важен и его объём.',
    slice: 'Группировка по дате с `grain` и одна мера.',
    encoding: { x: 'month', y: 'revenue' },
    care: 'Для нескольких рядов бери `line` или `area_stacked`.',
  },
  area_stacked: {
    when: 'Как со временем менялось целое и его части.',
    slice: 'Группировки по дате и по части, одна сумма.',
    encoding: { x: 'month', color: 'region', y: 'revenue' },
    care: 'Больше семи частей складываются в «Прочее».',
  },
  streamgraph: {
    when: 'Какие части со временем росли, а какие сходили на нет; точные числа не важны.',
    slice: 'Группировки по дате и по части, одна сумма.',
    encoding: { x: 'month', color: 'region', y: 'revenue' },
    care: 'Хотя бы 2 ряда и 3 точки. Мера — сумма, количество или их доля.',
  },
  funnel: {
    when: 'Сколько остаётся на каждом шаге.',
    slice: 'Группировка по шагу и количество, по убыванию.',
    encoding: { x: 'stage', value: 'clients' },
    care: 'Отрицательных шагов не бывает.',
  },
  waterfall: {
    when: 'Из каких прибавок и убавок сложился итог.',
    slice: 'Группировка по причине и сумма со знаком.',
    encoding: { x: 'reason', y: 'change' },
    care: 'Ровно одна мера.',
  },
  bullet: {
    when: 'Насколько факт близок к плану.',
    slice: 'Одна группировка и две меры: факт и план.',
    encoding: { x: 'region', y: 'fact', target: 'plan' },
    care: 'Без `target` рисовать нечего. Не больше 25 строк.',
  },
  lollipop: {
    when: 'То же, что `bar`, когда столбцов много и они близки по высоте.',
    slice: 'Одна группировка и одна мера.',
    encoding: { x: 'product', y: 'revenue' },
    care: 'Только один ряд, без `color`.',
  },
  circular_bar: {
    when: 'Сравнение по кругу: месяцы года, часы дня.',
    slice: 'Одна группировка и одна мера.',
    encoding: { x: 'hour', y: 'orders' },
    care: 'От 3 до 25 категорий, без отрицательных значений. Точнее читается `bar`.',
  },
  radar: {
    when: 'Чем похожи и чем отличаются немногие объекты.',
    slice: 'Группировка по объекту и от 3 до 8 мер.',
    encoding: { x: 'region', y: ['revenue', 'orders', 'clients'] },
    care: 'Не больше 7 объектов, у каждого заполнены все меры.',
  },
  parallel: {
    when: 'Как ведут себя многие объекты сразу по нескольким показателям.',
    slice: 'Группировка по объекту и от 3 до 10 мер.',
    encoding: { x: 'product', y: ['price', 'pieces', 'revenue'] },
    care: 'Не больше 100 объектов.',
  },
};

/** Each where the application looks for it. */
export const chartCards = (): SkillReference[] =>
  Object.entries(CARDS).map(([type, { when, slice, encoding, care }]) => ({
    path: `references/catalog/charts/${type}.md`,
    content: `# ${type}\n\n${when}\n\n- Срез: ${slice}\n- Кодировка: \`"enc": ${JSON.stringify(encoding)}\`\n- ${care}\n`,
  }));
