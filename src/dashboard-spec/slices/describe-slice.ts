/*
 * Puts the definition of a slice into Russian, either as a list of lines on how it is computed or
 * as a one-line caption. describeSlice goes through filter, correlation, groups, measures, order
 * and limit in that sequence and leaves out the parts that are absent, except the filter. The
 * small helpers each word one condition or measure, and the lookup tables supply the terms.
 * Everything is derived from the slice alone, without its results.
 */
import { pluralRu } from '../../shared/plural-ru.ts';
import { CORRELATION_MIN_ROWS, type DATE_GRAINS, type SliceAggregate } from '../vocabulary.ts';
import {
  groupsOf,
  type Slice,
  type SliceCondition,
  type SliceFilter,
  type SliceGroup,
  type SliceMeasure,
  sliceOutputIds,
} from './slice.ts';

// How a slice is computed, as the person reads it.

const OPERATORS = {
  eq: '=',
  ne: '≠',
  lt: '<',
  lte: '≤',
  gt: '>',
  gte: '≥',
  contains: 'содержит',
  in: 'одно из',
  not_in: 'ни одно из',
  is_null: 'пусто',
  not_null: 'не пусто',
} as const;

/**
 * Typed by DATE_GRAINS, so a new grain needs its words here before the code compiles.
 */
const GRAINS: Readonly<Record<(typeof DATE_GRAINS)[number], string>> = {
  day: 'по дням',
  week: 'по неделям',
  month: 'по месяцам',
  quarter: 'по кварталам',
  year: 'по годам',
};

/** Within a sentence. */
const AGGREGATE_WORDS: Readonly<Record<SliceAggregate, string>> = {
  sum: 'сумма',
  count: 'число записей',
  count_distinct: 'число разных значений',
  avg: 'среднее',
  min: 'наименьшее',
  max: 'наибольшее',
  median: 'медиана',
  p25: 'нижняя четверть',
  p75: 'верхняя четверть',
};

/** As titles of what they give. */
export const AGG_TITLES: Readonly<Record<SliceAggregate, string>> = {
  sum: 'Сумма',
  count: 'Количество',
  count_distinct: 'Количество уникальных',
  avg: 'Среднее',
  min: 'Минимум',
  max: 'Максимум',
  median: 'Медиана',
  p25: '25-й перцентиль',
  p75: '75-й перцентиль',
};

const quoted = (name: string) => `«${name}»`;

function describeFilter(filter: SliceFilter): string {
  // Conditions inside «any» are joined by «или» and bracketed, because the filters around them are
  // joined by «;» and all have to hold.
  return 'any' in filter ? `(${filter.any.map(describeCondition).join(' или ')})` : describeCondition(filter);
}

function describeCondition(condition: SliceCondition): string {
  const column = quoted(condition.column);
  // Handled first, as between has no entry in OPERATORS: values [2024, 2025] on «Год» read «Год»
  // от 2024 до 2025.
  if (condition.op === 'between') return `${column} от ${condition.values[0]} до ${condition.values[1]}`;
  const told = `${column} ${OPERATORS[condition.op]}`;
  // The operator decides the shape: a list for in and not_in, one value for a comparison, and
  // nothing more for is_null and not_null.
  if ('values' in condition) return `${told} ${condition.values.join(', ')}`;
  return 'value' in condition ? `${told} ${condition.value}` : told;
}

/**
 * Parts that are absent are falsy and drop out before joining. A sum of «Сумма» with share and the
 * title «Выручка» becomes «сумма «Сумма», доля от итога в % — «Выручка»», and a bare count just
 * «число записей».
 */
const describeMeasure = ({ agg, column, share, title }: SliceMeasure) =>
  [AGGREGATE_WORDS[agg], column && ` ${quoted(column)}`, share && ', доля от итога в %', title && ` — ${quoted(title)}`]
    .filter(Boolean)
    .join('');

/**
 * An empty title counts as none, hence || and not ??.
 */
const groupTitle = ({ title, column }: SliceGroup) => title || column;

/** How a slice is computed, or one measure of it. */
export function describeSlice(slice: Slice, output?: string): readonly string[] {
  const { filter, correlation, order, limit } = slice;
  const groups = groupsOf(slice);
  // Without an output every measure is told. With the id of a group none is left, so the line
  // about measures is omitted.
  const measures = slice.measures.filter(({ id }) => output === undefined || id === output);
  // Joining no filters gives an empty string, which falls through to the words for all rows. This
  // line is therefore always present and always first.
  const lines = [`Отбор: ${filter.map(describeFilter).join('; ') || 'все строки набора'}`];
  if (correlation) {
    lines.push(
      `Корреляция Спирмена между колонками: ${correlation.columns.map(quoted).join(', ')}`,
      `Пропуски: каждая пара считается по строкам, где заполнены обе колонки; пара меньше чем из ${CORRELATION_MIN_ROWS} строк остаётся пустой`,
    );
  }
  if (groups.length > 0) {
    // The grouping is told by source column and grain, not by title, since it says what the rows
    // are grouped on.
    const told = groups.map(({ column, grain }) => `${quoted(column)}${grain ? ` ${GRAINS[grain]}` : ''}`);
    lines.push(`Группировка: ${told.join(', ')}`);
  }
  if (measures.length > 0) lines.push(`Считается: ${measures.map(describeMeasure).join('; ')}`);
  if (order.length > 0) {
    // An order names output ids, so they are turned into the titles a reader knows. An id that
    // matches no output is shown as it stands.
    const titles = outputTitles(slice);
    const told = order.map(
      ({ by, dir }) => `${quoted(titles.get(by) ?? by)} ${dir === 'desc' ? 'по убыванию' : 'по возрастанию'}`,
    );
    lines.push(`Порядок: ${told.join(', ')}`);
  }
  // A limit of 0 is still told, because only undefined means there is none. «Не больше» takes the
  // genitive, so the second and third plural forms are the same word.
  if (limit !== undefined) lines.push(`Не больше ${limit} ${pluralRu(limit, ['строки', 'строк', 'строк'])}`);
  return lines;
}

/**
 * Relies on sliceOutputIds listing the group ids in the same order as groupsOf. Measures are
 * entered after groups, so a measure would win if both had one id.
 */
function outputTitles(slice: Slice): ReadonlyMap<string, string> {
  const { groups } = sliceOutputIds(slice);
  return new Map([
    ...groupsOf(slice).map((group, index) => [groups[index]!, groupTitle(group)] as const),
    ...slice.measures.map(({ id, title }) => [id, title || id] as const),
  ]);
}

/** What a slice holds, in one line. */
export function sliceCaption(slice: Slice, datasetTitle: string | undefined): string {
  // When the dataset's title is unknown, the caption simply ends without naming a source.
  const source = datasetTitle ? ` — набор ${quoted(datasetTitle)}` : '';
  if (slice.correlation) {
    const columns = slice.correlation.columns.map(quoted).join(', ');
    return `Корреляции Спирмена ${columns} по строкам, где заполнены обе колонки${source}`;
  }
  // The title replaces the name of the aggregate but not the column: a sum of «revenue» titled
  // «Выручка» reads «Выручка «revenue»».
  const measures = slice.measures.map(
    ({ title, agg, column }) => `${title || AGG_TITLES[agg]}${column ? ` ${quoted(column)}` : ''}`,
  );
  const groups = groupsOf(slice).map((group) => quoted(groupTitle(group)));
  // With neither measures nor groups, the caption is «Строки» and the source.
  return `${measures.join(', ') || 'Строки'}${groups.length > 0 ? ` по ${groups.join(', ')}` : ''}${source}`;
}
