/*
 * Pins the Russian wording that describeSlice and sliceCaption give for parsed slices. Every slice
 * goes through sliceSchema first, so the functions see the defaults that the schema fills in. The
 * expected lines are compared whole and in order, so a change of wording, punctuation or sequence
 * shows up here.
 */
import { expect, test } from 'vitest';
import { describeSlice, sliceCaption } from './describe-slice.ts';
import { sliceSchema } from './slice.ts';

/**
 * Supplies the one dataset that the cases share, so each names just the fields it is about.
 */
const slice = (fields: object) => sliceSchema.parse({ dataset: 'd', ...fields });
const sum = { id: 'total', agg: 'sum', column: 'Сумма' };

test('a slice is told as people count', () => {
  const months = { group_by: [{ column: 'Дата', grain: 'month' }], measures: [sum] };
  // There is no filter and no order: the first still gets a line, the second gets none.
  expect(describeSlice(slice({ ...months, limit: 21 }))).toEqual([
    'Отбор: все строки набора',
    'Группировка: «Дата» по месяцам',
    'Считается: сумма «Сумма»',
    'Не больше 21 строки',
  ]);
  // The limits are chosen for the Russian plural: 21 and 101 end in one and take «строки», while
  // 11 is an exception and takes «строк» like 5.
  expect([11, 5, 101].map((limit) => describeSlice(slice({ ...months, limit })).at(-1))).toEqual([
    'Не больше 11 строк',
    'Не больше 5 строк',
    'Не больше 101 строки',
  ]);
});

/**
 * Covers plain conditions beside an «any» group, groups written as a string and as an object, and
 * an order by a titled measure, a titled group, an untitled measure and a name that is no output.
 */
const FULL = slice({
  filter: [
    { op: 'between', column: 'Год', values: [2024, 2025] },
    {
      any: [
        { op: 'not_in', column: 'Тип', values: ['а', true] },
        { op: 'is_null', column: 'Тип' },
      ],
    },
    { op: 'contains', column: 'Имя', value: 'ООО' },
  ],
  group_by: ['Город', { column: 'Регион', as: 'region', title: 'Край' }],
  measures: [
    { ...sum, title: 'Выручка', share: true },
    { id: 'n', agg: 'count' },
  ],
  order: [{ by: 'total', dir: 'desc' }, { by: 'region' }, { by: 'n' }, { by: 'other' }],
});

test('everything that makes a slice is told, or one of its measures', () => {
  // The third line, about measures, is skipped because it is the one that changes when a single
  // output is asked for.
  const [filters, groups, , order] = describeSlice(FULL);
  // The grouping line names the column «Регион», while the order line uses the title «Край» that
  // the reader sees on the result.
  const counted = 'Считается: сумма «Сумма», доля от итога в % — «Выручка»';
  expect(describeSlice(FULL)).toEqual([
    'Отбор: «Год» от 2024 до 2025; («Тип» ни одно из а, true или «Тип» пусто); «Имя» содержит ООО',
    'Группировка: «Город», «Регион»',
    `${counted}; число записей`,
    'Порядок: «Выручка» по убыванию, «Край» по возрастанию, «n» по возрастанию, «other» по возрастанию',
  ]);
  // Asking for total leaves out the count of records but keeps the filter, the groups and the
  // order, since these shape the measure too.
  expect(describeSlice(FULL, 'total')).toEqual([filters, groups, counted, order]);
  // region is a group, so no measure matches and the line about measures disappears.
  expect(describeSlice(FULL, 'region')).toEqual([filters, groups, order]);
});

test('a correlation says which rows it stands on', () => {
  const correlation = slice({ correlation: { columns: ['a', 'b'] } });
  // The first line tells the filter, which is not what this test is about.
  expect(describeSlice(correlation).slice(1)).toEqual([
    'Корреляция Спирмена между колонками: «a», «b»',
    'Пропуски: каждая пара считается по строкам, где заполнены обе колонки; пара меньше чем из 10 строк остаётся пустой',
  ]);
  expect(sliceCaption(correlation, 'Продажи')).toBe(
    'Корреляции Спирмена «a», «b» по строкам, где заполнены обе колонки — набор «Продажи»',
  );
});

test('a slice has a caption', () => {
  const measures = [
    { id: 'a', agg: 'sum', column: 'revenue' },
    { id: 'b', agg: 'count' },
  ];
  // A measure without a title is named by its aggregate, and a count has no column to add.
  expect(sliceCaption(slice({ group_by: ['region'], measures }), 'Продажи')).toBe(
    'Сумма «revenue», Количество по «region» — набор «Продажи»',
  );
  // With groups but no measures the caption speaks of rows.
  expect(sliceCaption(slice({ group_by: ['region'] }), 'Продажи')).toBe('Строки по «region» — набор «Продажи»');
});
