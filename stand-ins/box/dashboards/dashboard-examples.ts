/*
 * Fills the box with made-up sales and a dashboard over them. The sales are worked out from month,
 * region and product without any chance, so they are the same 108 rows each time, and tests count
 * on them. The table is added before the two versions of the dashboard, which refer to it by
 * DATASET_ID.
 */
import type { ArtifactRecordColumn } from '../../../src/contract/artifacts.ts';
import type { BoxParts, ExamplePeople } from '../box-parts.ts';
import { addDashboard, addTable } from './example-data.ts';
import { salesSlices } from './sales-slices.ts';
import type { Row } from './table.ts';

const FILE_NAME = 'Продажи 2025.csv';
const DATASET_ID = 'ds_sales_2025';

/**
 * The rows made below have to keep this order of cells.
 */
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
      // The remainder keeps days between 1 and 28, which each month has. For month 3, place 1 and
      // kind 1 it is 1 + (21 + 11 + 5) % 28 = 10, so 10 April.
      const day = 1 + ((month * 7 + place * 11 + kind * 5) % 28);
      // Months count from 0, so 3 is April and those above 9 are November and December. The same
      // sale has 20 - 5 + 8 + 18 % 7 + 12 = 39 pieces.
      const pieces = 20 - place * 5 + kind * 8 + ((month * 5 + place * 3) % 7) + (month === 3 || month > 9 ? 12 : 0);
      const date = new Date(Date.UTC(2025, month, day)).toISOString().slice(0, 10);
      return [date, region, product, pieces, pieces * price];
    }),
  ),
).flat();

/**
 * Taken out so that only the second version has this slice, together with the block that shows it.
 */
const { by_region, ...slices } = salesSlices(DATASET_ID);

const FIRST = {
  version: 2,
  title: 'Продажи 2025 года',
  sources: [{ id: 'sales', kind: 'file', title: FILE_NAME, file: FILE_NAME, grade: 'file_exact' }],
  datasets: [{ id: DATASET_ID, version: 1, title: 'Продажи', sources: ['sales'] }],
  slices,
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
  slices: { ...slices, by_region },
  blocks: [...FIRST.blocks, { id: 'regions', kind: 'table', title: 'Регионы', slice: 'by_region' }],
};

/** Two versions of a dashboard over a year's sales. */
export function addDashboardExamples(parts: BoxParts, { member }: ExamplePeople): void {
  addSales(parts, member.id, DATASET_ID, FILE_NAME, SALES);
  addDashboard(parts, member.id, FIRST, SECOND);
}

/** The administrator has a copy to make dashboards of. */
export function addAdministratorSales(parts: BoxParts, { administrator }: ExamplePeople): void {
  // The id of a dataset is the primary key across all people, so a copy needs an id of its own.
  addSales(parts, administrator.id, `${DATASET_ID}_copy`, FILE_NAME, SALES);
}

/** Three years of sales, so many in all. */
export function addManySales(parts: BoxParts, { member, administrator }: ExamplePeople, count: number): void {
  const prices = Object.entries(PRICES);
  const sales = Array.from({ length: count }, (_, number): Row => {
    // 2023 to 2025 have 365 + 366 + 365 = 1096 days. Steps of 7 share no factor with that, so each
    // day comes once before one comes again. Date.UTC carries day numbers beyond January into
    // later months.
    const date = new Date(Date.UTC(2023, 0, 1 + ((number * 7) % 1096))).toISOString().slice(0, 10);
    // The part with 11 shifts the cycle of products every 11 rows: row 22 takes (110 + 2) % 3 = 1,
    // the second product.
    const [product, price] = prices[(number * 5 + Math.floor(number / 11)) % prices.length]!;
    const pieces = 1 + ((number * 7919) % 40);
    return [date, REGIONS[Math.floor(number / 3) % REGIONS.length]!, product, pieces, pieces * price];
  });
  // The id holds the count, so tables of different lengths can stand side by side.
  const id = `ds_sales_${count}`;
  addSales(parts, member.id, id, `Продажи, ${count} строк.csv`, sales);
  addSales(parts, administrator.id, `${id}_copy`, `Продажи, ${count} строк.csv`, sales);
}

const addSales = (parts: BoxParts, personId: string, id: string, fileName: string, rows: Row[]) =>
  addTable(parts, personId, { id, title: 'Продажи', fileName, table: { columns: COLUMNS, rows } });
