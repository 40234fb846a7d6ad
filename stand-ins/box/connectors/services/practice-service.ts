import type { ConnectorToolGroup } from '../../../../src/contract/connectors.ts';
import { type Result, refusal, success } from '../../../../src/shared/result.ts';
import type { BoxDatabase } from '../../storage/box-database.ts';

export interface Caller {
  readonly database: BoxDatabase;
  readonly personId: string;
}

export interface ServiceTool {
  readonly name: string;
  readonly description: string;
  readonly inputSchema: object;
  /** What the service says of itself; an administrator may see it otherwise. */
  readonly group: ConnectorToolGroup;
  /** The arguments are all there and are texts; a refusal is a sentence for the model. */
  run(args: Readonly<Record<string, string>>, caller: Caller): Result<unknown>;
}

export interface OutsideService {
  readonly tools: readonly ServiceTool[];
  /** Whether people can sign in there, and whether the organisation must have registered a client for that. */
  readonly signIn: 'none' | 'open' | 'for registered clients';
}

/** The schema of arguments that are texts, from what the service says of each. */
export const textInputs = (properties: Readonly<Record<string, string>>) => ({
  type: 'object',
  properties: Object.fromEntries(
    Object.entries(properties).map(([name, description]) => [name, { type: 'string', description }]),
  ),
  required: Object.keys(properties),
});

export function readDay(text: string): Result<Date> {
  const day = new Date(`${text}T00:00:00Z`);
  const isDay = !Number.isNaN(day.getTime()) && day.toISOString().startsWith(text) && text.length === 10;
  return isDay ? success(day) : refusal('date must be a day such as 2026-03-05.');
}

type Stored<Fields> = Fields & { readonly id: string };

/** What a service keeps. */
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
