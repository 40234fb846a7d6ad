import { createListeners, type Dispose } from '../../../platform/listeners.ts';
import type { EngineEvent } from '../../../shared/engine-event.ts';

/** Events are being missed: the subscription broke, or the engine ended. */
export interface EngineGap {
  readonly reason: 'stream' | 'process';
  readonly generation: number;
}

/** Passes on what the engine says, in its order; listeners of one kind are called in the order in which they came. */
export interface EngineEvents {
  tell(event: EngineEvent): void;
  tellGap(gap: EngineGap): void;
  /** Events flow: whoever has missed some hears of it. */
  tellFlowing(): void;
  onEvent(listener: (event: EngineEvent) => void): Dispose;
  onGap(listener: (gap: EngineGap) => void): Dispose;
  onResumed(listener: () => void): Dispose;
}

export function createEngineEvents(onListenerFault: (error: unknown) => void): EngineEvents {
  const events = createListeners<EngineEvent>(onListenerFault);
  const gaps = createListeners<EngineGap>(onListenerFault);
  const resumptions = createListeners(onListenerFault);
  let hasMissed = false;
  return {
    tell: events.tell,
    tellGap(gap) {
      hasMissed = true;
      gaps.tell(gap);
    },
    tellFlowing() {
      if (!hasMissed) return;
      hasMissed = false;
      resumptions.tell();
    },
    onEvent: events.add,
    onGap: gaps.add,
    onResumed: resumptions.add,
  };
}
