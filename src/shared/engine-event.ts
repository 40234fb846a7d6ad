/** One event of the agent engine, as every process passes it on. */
export interface EngineEvent {
  readonly id: string | null;
  readonly type: string;
  readonly sessionID: string | null;
  readonly directory: string | null;
  readonly project: string | null;
  readonly properties: Readonly<Record<string, unknown>>;
}

/** What the interface learns of one. */
export type RelayedEvent = Pick<EngineEvent, 'type' | 'sessionID' | 'directory' | 'properties'>;
