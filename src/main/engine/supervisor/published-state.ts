import { createListeners, type Dispose } from '../../../platform/listeners.ts';
import type { EngineStatus, PublicEngineState } from '../../../shared/engine-state.ts';

export interface EngineState extends PublicEngineState {
  /** Counts the attempts to start this account's engine. */
  readonly generation: number;
  /** Engines of earlier runs that are alive and can't be proved to be ours. */
  readonly unverifiedOrphans: number;
}

/** Where the engine stands, for everybody who wants to know. */
export interface PublishedState {
  current(): EngineState;
  publish(status: EngineStatus, reason?: string): void;
  /** Another attempt to start begins; gives its number. */
  publishAttempt(): number;
  onChange(listener: (state: EngineState) => void): Dispose;
}

export function createPublishedState(
  unverifiedOrphans: () => number,
  onListenerFault: (error: unknown) => void,
): PublishedState {
  const listeners = createListeners<EngineState>(onListenerFault);
  let state: EngineState = { status: 'idle', generation: 0, reason: null, unverifiedOrphans: 0 };
  const publish = (status: EngineStatus, reason: string | null = null, { generation } = state) => {
    state = { status, generation, reason, unverifiedOrphans: unverifiedOrphans() };
    listeners.tell(state);
  };
  return {
    current: () => state,
    publish: (status, reason) => publish(status, reason),
    publishAttempt() {
      const generation = state.generation + 1;
      publish('starting', null, { ...state, generation });
      return generation;
    },
    onChange: listeners.add,
  };
}
