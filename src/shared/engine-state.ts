export type EngineStatus = 'idle' | 'starting' | 'ready' | 'restarting' | 'fatal';

/** The reason of an engine that can't start because its disk is full. */
export const NO_DISK_SPACE = 'no-disk-space';

/** What the interface learns of the agent engine. */
export interface PublicEngineState {
  readonly status: EngineStatus;
  readonly reason: string | null;
}
