const revenue = {
  id: 'revenue',
  agg: 'sum',
  column: 'Выручка',
  title: 'Выручка',
  semantic: { t: 'money', currency: 'RUB' },
};
const pieces = { id: 'pieces', agg: 'sum', column: 'Штук', title: 'Штук', semantic: { t: 'count', unit: 'шт.' } };

/** What came in, by a table of sales: in all, by month and by region. */
export const salesSlices = (dataset: string) => ({
  total: { dataset, measures: [revenue] },
  by_month: {
    dataset,
    group_by: [{ column: 'Дата', grain: 'month', as: 'month', title: 'Месяц' }],
    measures: [revenue],
  },
  by_region: {
    dataset,
    group_by: [{ column: 'Регион', as: 'region', title: 'Регион' }],
    measures: [revenue, pieces],
    order: [{ by: 'revenue', dir: 'desc' }],
  },
});
