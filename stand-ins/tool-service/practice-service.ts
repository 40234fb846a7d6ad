import type { ConnectorToolGroup } from '../../src/contract/connectors.ts';
import { type Result, refusal, success } from '../../src/shared/result.ts';

export interface ServiceTool {
  readonly name: string;
  readonly description: string;
  readonly inputSchema: { readonly type: 'object'; readonly properties: Readonly<Record<string, object>> };
  /** What the service says of itself; an administrator may see it otherwise. */
  readonly group: ConnectorToolGroup;
  /** The arguments are all there and are texts; a refusal is a sentence for the model. */
  run(args: Readonly<Record<string, string>>, caller: Caller): Result<unknown>;
}

export interface Caller {
  readonly recordsOf: RecordsOf;
  /** Whose data it is about, as the service knows them. */
  readonly account: string;
}

export interface PracticeService {
  readonly name: string;
  readonly tools: readonly ServiceTool[];
  /** Whether people can sign in there, and whether the organisation must have registered a client for that. */
  readonly signIn: 'none' | 'open' | 'for registered clients';
}

type Stored<Fields> = Fields & { readonly id: string };

/** What a service keeps over a restart, by kind. */
export type RecordsOf = <Fields extends object>(kind: string) => ServiceRecords<Fields>;

export interface ServiceRecords<Fields> {
  all(): readonly Stored<Fields>[];
  find(id: string): Stored<Fields> | null;
  save(record: Stored<Fields>): void;
  /** Whether it was there. */
  remove(id: string): boolean;
}

/** The schema of arguments that are texts, from what the service says of each. */
export const textInputs = (properties: Readonly<Record<string, string>>) => ({
  type: 'object' as const,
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
