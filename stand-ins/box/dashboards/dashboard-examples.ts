import type { ArtifactRecordColumn } from '../../../src/contract/artifacts.ts';
import type { BoxParts, ExamplePeople } from '../box-parts.ts';
import { createStoredFiles } from '../files/stored-files.ts';
import { countDashboard } from './count-dashboard.ts';
import { createStoredDashboards } from './stored-dashboards.ts';
import { addDataset } from './stored-datasets.ts';
import type { Row } from './table.ts';

const FILE_NAME = 'Продажи 2025.csv';
const DATASET_ID = 'ds_sales_2025';

const COLUMNS: ArtifactRecordColumn[] = [
  { name: 'Дата', type: 'date' },
  { name: 'Регион', type: 'string' },
  { name: 'Товар', type: 'string' },
  { name: 'Штук', type: 'integer' },
  { name: 'Выручка', type: 'number' },
];
const REGIONS = ['Москва', 'Казань', 'Урал'];
const PRICES = { Стол: 12_400, Стул: 3_900, Лампа: 1_750.5 };

/** A sale of each product a month and region, better in spring and before the new year. */
const SALES = Array.from({ length: 12 }, (_, month) =>
  REGIONS.flatMap((region, place) =>
    Object.entries(PRICES).map(([product, price], kind): Row => {
      const day = 1 + ((month * 7 + place * 11 + kind * 5) % 28);
      const pieces = 20 - place * 5 + kind * 8 + ((month * 5 + place * 3) % 7) + (month === 3 || month > 9 ? 12 : 0);
      const date = new Date(Date.UTC(2025, month, day)).toISOString().slice(0, 10);
      return [date, region, product, pieces, pieces * price];
    }),
  ),
).flat();

const revenue = {
  id: 'revenue',
  agg: 'sum',
  column: 'Выручка',
  title: 'Выручка',
  semantic: { t: 'money', currency: 'RUB' },
};
const pieces = { id: 'pieces', agg: 'sum', column: 'Штук', title: 'Штук', semantic: { t: 'count', unit: 'шт.' } };

const FIRST = {
  version: 2,
  title: 'Продажи 2025 года',
  sources: [{ id: 'sales', kind: 'file', title: FILE_NAME, file: FILE_NAME, grade: 'file_exact' }],
  datasets: [{ id: DATASET_ID, version: 1, title: 'Продажи', sources: ['sales'] }],
  slices: {
    total: { dataset: DATASET_ID, measures: [revenue] },
    by_month: {
      dataset: DATASET_ID,
      group_by: [{ column: 'Дата', grain: 'month', as: 'month', title: 'Месяц' }],
      measures: [revenue],
    },
  },
  blocks: [
    { id: 'total', kind: 'number', title: 'Выручка за год', value: 'total.revenue' },
    {
      id: 'months',
      kind: 'chart',
      chart: { type: 'line', title: 'Выручка по месяцам', slice: 'by_month', enc: { x: 'month', y: 'revenue' } },
    },
  ],
  rows: [
    {
      blocks: [
        { id: 'total', width: '1/3' },
        { id: 'months', width: '2/3' },
      ],
    },
  ],
};
const SECOND = {
  ...FIRST,
  slices: {
    ...FIRST.slices,
    by_region: {
      dataset: DATASET_ID,
      group_by: [{ column: 'Регион', as: 'region', title: 'Регион' }],
      measures: [revenue, pieces],
      order: [{ by: 'revenue', dir: 'desc' }],
    },
  },
  blocks: [...FIRST.blocks, { id: 'regions', kind: 'table', title: 'Регионы', slice: 'by_region' }],
};

export function addDashboardExamples(parts: BoxParts, { member }: ExamplePeople): void {
  const { database } = parts;
  const files = createStoredFiles(parts);
  const csv = [COLUMNS.map(({ name }) => name), ...SALES].map((row) => `${row.join(',')}\n`).join('');
  const { fileId } = files.add(member.id, FILE_NAME, Buffer.from(csv));
  files.keep(files.find(member.id, fileId)!);
  const dataset = {
    id: DATASET_ID,
    title: 'Продажи',
    origin: 'file' as const,
    columns: COLUMNS,
    rows: SALES,
    steps: [{ kind: 'step' as const, text: 'Даты и числа прочитаны как даты и числа', by: 'code' as const }],
    code: { cells: [], mappers: [], sql: null },
  };
  addDataset(database, member.id, dataset, [fileId]);

  const dashboards = createStoredDashboards(database);
  let dashboard = null;
  for (const spec of [FIRST, SECOND]) {
    const counted = countDashboard(database, member.id, spec);
    if (!counted.ok) throw new Error(JSON.stringify(counted.errors));
    dashboard = dashboards.save(member.id, dashboard, { spec, sliceResults: counted.sliceResults });
  }
}
