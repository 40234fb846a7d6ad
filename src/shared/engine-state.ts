export type EngineStatus = 'idle' | 'starting' | 'ready' | 'restarting' | 'fatal';

/** What the interface learns of the agent engine. */
export interface PublicEngineState {
  readonly status: EngineStatus;
  readonly reason: string | null;
}
