import { useSyncExternalStore } from 'react';

export interface Observable<State> {
  /** Replaced as a whole at each change, never changed in place. */
  readonly state: State;
  subscribe(listener: () => void): () => void;
}

export interface Settable<State> extends Observable<State> {
  set(change: Partial<State>): void;
}

export function createObservable<State extends object>(initial: State): Settable<State> {
  let state = initial;
  const listeners = new Set<() => void>();
  return {
    get state() {
      return state;
    },
    subscribe(listener) {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
    set(change) {
      state = { ...state, ...change };
      for (const listener of listeners) listener();
    },
  };
}

/** The component redraws only when what it selected changes. */
export function useSelected<State, Selected>(
  source: Observable<State>,
  selector: (state: State) => Selected,
): Selected {
  return useSyncExternalStore(source.subscribe, () => selector(source.state));
}
