/** Ends what the call that returned it has begun. */
export type Dispose = () => void;

/** Given to listeners that may stop what is about to happen. */
export interface Preventable {
  prevent(): void;
}

/** Asks everybody, and tells whether nobody has prevented it. */
export function isAllowed(ask: (request: Preventable) => void): boolean {
  let allowed = true;
  ask({
    prevent() {
      allowed = false;
    },
  });
  return allowed;
}

/** Who hears of one kind of event. */
export interface Listeners<Event = void> {
  add(listener: (event: Event) => void): Dispose;
  tell(event: Event): void;
}

/** A listener's fault reaches whoever tells; with `onFault` it is taken there, and the others hear of the event too. */
export function createListeners<Event = void>(onFault?: (error: unknown) => void): Listeners<Event> {
  const listeners = new Set<{ readonly listener: (event: Event) => void }>();
  return {
    add(listener) {
      const entry = { listener };
      listeners.add(entry);
      return () => listeners.delete(entry);
    },
    tell(event) {
      for (const { listener } of [...listeners]) {
        try {
          listener(event);
        } catch (error) {
          if (!onFault) throw error;
          onFault(error);
        }
      }
    },
  };
}

/** An `onFault` without a log: the fault is reported as any other that nobody has caught. */
export function throwApart(error: unknown): void {
  queueMicrotask(() => {
    throw error;
  });
}
