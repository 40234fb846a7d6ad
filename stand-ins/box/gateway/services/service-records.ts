import type { Result } from '../../../../src/shared/result.ts';
import type { BoxDatabase } from '../../storage/box-database.ts';

export interface Caller {
  readonly database: BoxDatabase;
  readonly personId: string;
}

/** What a tool of a service does. Its arguments are there and are texts; a refusal is a sentence for the model. */
export type ServiceTool = (args: Readonly<Record<string, string>>, caller: Caller) => Result<unknown>;

export type Stored<Fields> = Fields & { readonly id: string };

export function recordsOf<Fields extends object>(database: BoxDatabase, service: string) {
  return {
    all: (): readonly Stored<Fields>[] =>
      database
        .all<{ id: string; record: string }>(
          'SELECT id, record FROM service_records WHERE service = ? ORDER BY rowid',
          service,
        )
        .map(({ id, record }) => ({ ...JSON.parse(record), id })),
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
