import type { EngineEvent } from '../../shared/engine-event.ts';

export interface EngineRequest {
  readonly method: 'GET' | 'POST' | 'PATCH' | 'DELETE';
  readonly path: string;
  readonly query?: Readonly<Record<string, string>>;
  readonly body?: unknown;
  readonly timeoutMs?: number;
}

export interface EngineReply {
  readonly status: number;
  /** Undefined for an empty body, the parsed value where it is JSON, else the text as it came. */
  readonly body: unknown;
}

export interface EngineHealth {
  readonly healthy: boolean;
  readonly version: string;
}

export interface EngineEventCallbacks {
  /** Called in the engine's order, one event at a time; must not block. */
  onEvent(event: EngineEvent): void;
  /** The subscription broke: events until `onResumed` are lost. */
  onGap(): void;
  onResumed?(): void;
}
