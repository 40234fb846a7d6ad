/**
 * Defines the table for the service records and fills it with a few example deals when its SQL
 * runs. Each deal becomes a JSON text under the service 'crm'.
 */
const DEALS = [
  { client: 'Северный лес', subject: 'Мебель для нового офиса', stage: 'Переговоры', amount: 1_480_000 },
  { client: 'Аптеки «Здравник»', subject: 'Обслуживание касс на год', stage: 'Договор', amount: 960_000 },
  { client: 'Школа № 12', subject: 'Проекторы и доски', stage: 'Оплата', amount: 412_500 },
  { client: 'Пекарня Орловой', subject: 'Вывеска и меню', stage: 'Первая встреча', amount: 85_000 },
  { client: 'Северный лес', subject: 'Перевозка архива', stage: 'Закрыта', amount: 64_000 },
];
/**
 * Ids count from 101, so the fifth deal gets 105. The JSON stands between single quotes in the
 * SQL, so no deal may contain an apostrophe.
 */
const ROWS = DEALS.map((deal, index) => `('crm', '${101 + index}', '${JSON.stringify({ ...deal, notes: [] })}')`);

/** What the example services keep. They are outside parties: their data don't go with a connector. */
export const SERVICE_TABLES = {
  name: 'service records',
  sql: `
    CREATE TABLE service_records (
      service TEXT NOT NULL,
      id TEXT NOT NULL,
      record TEXT NOT NULL,
      PRIMARY KEY (service, id)
    );
    INSERT INTO service_records VALUES ${ROWS.join(', ')};
  `,
};
