import type { ConnectorToolGroup } from '../../../../src/contract/connectors.ts';
import type { Result } from '../../../../src/shared/result.ts';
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
