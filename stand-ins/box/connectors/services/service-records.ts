/*
 * Keeps the records of several services as JSON in one table, in which the service's name tells
 * them apart.
 */
import type { BoxDatabase } from '../../storage/box-database.ts';

export type Stored<Fields> = Fields & { readonly id: string };

/** What a service keeps. */
export function recordsOf<Fields extends object>(database: BoxDatabase, service: string) {
  // Both the id and the service are needed to find a record, as two services may use the same id.
  return {
    // The id comes last in the spread, so the column wins over an id inside the JSON.
    all: (): readonly Stored<Fields>[] =>
      database
        .all<{ id: string; record: string }>(
          'SELECT id, record FROM service_records WHERE service = ? ORDER BY rowid',
          service,
        )
        .map(({ id, record }) => ({ ...JSON.parse(record), id })),
    // Saving under a known id replaces the whole record but keeps its row, and so its place in the
    // list.
    save: ({ id, ...fields }: Stored<Fields>) =>
      void database.run(
        `INSERT INTO service_records VALUES (?, ?, ?) ON CONFLICT DO UPDATE SET record = excluded.record`,
        service,
        id,
        JSON.stringify(fields),
      ),
    /** Whether it was there. */
    remove: (id: string) => database.run('DELETE FROM service_records WHERE service = ? AND id = ?', service, id) > 0,
  };
}
