/*
 * Gives each kind of service its own set of JSON records within one shared table.
 */
import type { RecordsOf } from '../../tool-service/practice-service.ts';
import type { BoxDatabase } from './box-database.ts';

/** What the practice services keep: outside parties, whose data don't go with a connector. */
export function serviceRecords(database: BoxDatabase): RecordsOf {
  return (kind) => {
    // The condition becomes part of the SQL, so it must be a fixed fragment; values are bound
    // apart from it.
    const read = (where = '', ...values: string[]) =>
      database
        .all<{ id: string; record: string }>(
          `SELECT id, record FROM service_records WHERE service = ? ${where} ORDER BY rowid`,
          kind,
          ...values,
        )
        .map(({ id, record }) => ({ ...JSON.parse(record), id }));
    return {
      all: () => read(),
      find: (id) => read('AND id = ?', id)[0] ?? null,
      // The id lives in its own column and is put back on reading. Saving a known id replaces the
      // whole record but keeps its place in the order.
      save: ({ id, ...fields }) =>
        void database.run(
          `INSERT INTO service_records VALUES (?, ?, ?) ON CONFLICT DO UPDATE SET record = excluded.record`,
          kind,
          id,
          JSON.stringify(fields),
        ),
      remove: (id) => database.run('DELETE FROM service_records WHERE service = ? AND id = ?', kind, id) > 0,
    };
  };
}
