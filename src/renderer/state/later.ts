import { useSyncExternalStore } from 'react';
import { createObservable } from './observable.ts';

/** A large part of the page that is fetched when the first component asks for it. */
export interface Later<T> {
  /** Null until it is there. */
  readonly current: () => T | null;
  readonly subscribe: (listener: () => void) => () => void;
  /** For whoever knows that it will be needed soon. */
  readonly prepare: () => void;
}

export function createLater<T extends object>(load: () => Promise<T>): Later<T> {
  const store = createObservable<{ readonly value: T | null }>({ value: null });
  let asked = false;

  async function fetch() {
    store.set({ value: await load() });
  }
  const prepare = () => {
    if (!asked) void fetch();
    asked = true;
  };

  return {
    prepare,
    current: () => store.state.value,
    subscribe(listener) {
      prepare();
      return store.subscribe(listener);
    },
  };
}

const nothing = () => {};
const NEVER: Later<never> = { current: () => null, subscribe: () => nothing, prepare: nothing };

export function useLater<T>(later: Later<T> | null): T | null {
  const { subscribe, current } = later ?? NEVER;
  return useSyncExternalStore(subscribe, current);
}
