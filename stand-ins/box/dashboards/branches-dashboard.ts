/*
 * Makes up monthly reports of four branches and describes a dashboard over a table put together
 * from them. The figures are computed from month, week and branch, so they are the same on every
 * run. The slices name the report's columns by their titles, and the blocks refer to slices and
 * measures by id, so these names must change together.
 */
import type { Row, Table } from './table.ts';

const BRANCHES = ['Казань', 'Самара', 'Тула', 'Уфа'];
/**
 * Each row below gives its cells in this order.
 */
const COLUMNS: Table['columns'] = [
  { name: 'Дата', type: 'date' },
  { name: 'Филиал', type: 'string' },
  { name: 'Договоров', type: 'integer' },
  { name: 'Сумма', type: 'number' },
];

/** What the branches report of a month, week by week. */
export const branchReport = (month: number): Table => ({
  columns: COLUMNS,
  rows: [1, 8, 15, 22].flatMap((day, week) =>
    BRANCHES.map((branch, place): Row => {
      // Gives 3 to 11 contracts. April, first week, first branch: 4 * 5 % 9 is 2, so 5 contracts,
      // and at 46,000 each a sum of 230,000.
      const contracts = 3 + ((month * 5 + week * 3 + place * 7) % 9);
      const date = `2025-${String(month).padStart(2, '0')}-${String(day).padStart(2, '0')}`;
      // Each further branch earns 3,500 more per contract, up to 56,500 for the fourth.
      return [date, branch, contracts, contracts * (46_000 + place * 3_500)];
    }),
  ),
});

/**
 * The id is what 'total.sum', the chart's y and the order of the branches refer to.
 */
const sum = { id: 'sum', agg: 'sum', column: 'Сумма', title: 'Сумма', semantic: { t: 'money', currency: 'RUB' } };
const contracts = {
  ...{ id: 'contracts', agg: 'sum', column: 'Договоров', title: 'Договоров', semantic: { t: 'count', unit: 'шт.' } },
};

/** Counts on a table that was put together from the reports of several months. */
export const branchesDashboard = (dataset: string, title: string) => ({
  version: 2,
  title: 'Филиалы, второй квартал',
  sources: [{ id: 'reports', kind: 'file', title, grade: 'file_exact' }],
  datasets: [{ id: dataset, version: 1, title, sources: ['reports'] }],
  slices: {
    total: { dataset, measures: [sum, contracts] },
    months: {
      dataset,
      group_by: [
        { column: 'Дата', grain: 'month', as: 'month', title: 'Месяц' },
        { column: 'Филиал', as: 'branch' },
      ],
      measures: [sum],
    },
    branches: {
      dataset,
      group_by: [{ column: 'Филиал', as: 'branch' }],
      measures: [contracts, sum],
      order: [{ by: 'sum', dir: 'desc' }],
    },
  },
  blocks: [
    { id: 'sum', kind: 'number', title: 'Сумма договоров', value: 'total.sum' },
    { id: 'contracts', kind: 'number', title: 'Договоров', value: 'total.contracts' },
    {
      id: 'months',
      kind: 'chart',
      chart: {
        ...{ type: 'column_time', title: 'Суммы по месяцам', slice: 'months' },
        enc: { x: 'month', y: 'sum', color: 'branch' },
      },
    },
    { id: 'branches', kind: 'table', title: 'Филиалы', slice: 'branches' },
  ],
  rows: [
    ['sum', 'contracts'],
    ['months', 'branches'],
  ].map((ids) => ({
    blocks: ids.map((id) => ({ id, width: '1/2' })),
  })),
});
