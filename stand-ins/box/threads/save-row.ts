import type { BoxDatabase, SqlValue } from '../storage/box-database.ts';

type Columns = Readonly<Record<string, SqlValue>>;

/** Adds the row with this key or brings it up to date; what is the same already isn't written again. */
export function saveRow(database: BoxDatabase, table: string, key: Columns, values: Columns): void {
  const row = { ...key, ...values };
  const names = Object.keys(values);
  database.run(
    `INSERT INTO ${table} (${Object.keys(row)}) VALUES (${Object.keys(row).map(() => '?')})
     ON CONFLICT (${Object.keys(key)}) DO UPDATE SET ${names.map((name) => `${name} = excluded.${name}`)}
     WHERE ${names.map((name) => `${table}.${name} IS NOT excluded.${name}`).join(' OR ')}`,
    ...Object.values(row),
  );
}
