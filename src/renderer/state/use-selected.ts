import { useSyncExternalStore } from 'react';
import type { Observable } from './observable.ts';

/** The component redraws only when what it selected changes. */
export function useSelected<State, Selected>(
  source: Observable<State>,
  selector: (state: State) => Selected,
): Selected {
  return useSyncExternalStore(source.subscribe, () => selector(source.state));
}
