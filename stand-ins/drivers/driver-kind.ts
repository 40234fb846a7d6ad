import type { DriverProfile } from '../../src/contract/document-driver.ts';

/** An application that the drivers stand in for. */
export interface DriverKind {
  /** As the hub names it: "Word". */
  readonly type: string;
  readonly profile: DriverProfile;
  readonly capabilities: readonly string[];
  /** The ending of its files, with the dot. */
  readonly extension: string;
  /** Rejects with words for the person when the file is none that it can hold open. */
  open(path: string): Promise<OpenDocument>;
}

/** One open file. */
export interface OpenDocument {
  readonly metrics?: Readonly<Record<string, number>>;
  /** Answers the hub's request by its method; throws a `RpcError` to answer with an error. Requests come one at a time. */
  answer(method: string, params: unknown): Promise<unknown>;
  /** What the person can do with it at the console, by the command's name. */
  readonly person: Readonly<Record<string, PersonsCommand>>;
}

export interface PersonsCommand {
  /** What follows the command's name, such as "TEXT" or "SHEET!RANGE". */
  readonly takes: string;
  /** Says what has happened. */
  run(text: string): Promise<string>;
}
