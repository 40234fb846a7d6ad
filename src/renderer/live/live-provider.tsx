/*
 * Holds one live store for the tree below and gives components narrow subscriptions to it. The
 * provider creates the store and feeds it while mounted; the hooks take it from context and select
 * from its state.
 */
import { createContext, type ReactNode, useContext, useEffect, useMemo, useState } from 'react';
import { useSelected } from '../state/observable.ts';
import { type LiveView, liveViewOf } from './live-state.ts';
import { createLiveStore, feedLiveStore, type LiveStore, type LiveStoreState } from './live-store.ts';

const LiveStoreContext = createContext<LiveStore | null>(null);

/** Around all that shows what chats do: the sidebar and the workspace see the same. */
export function LiveProvider({ children }: { readonly children: ReactNode }) {
  // The initializer runs once per mounted provider, so redraws keep the same store.
  const [store] = useState(createLiveStore);
  // What `feedLiveStore` returns becomes the effect's cleanup.
  useEffect(() => feedLiveStore(store), [store]);
  return <LiveStoreContext value={store}>{children}</LiveStoreContext>;
}

export function useLiveStore(): LiveStore {
  const store = useContext(LiveStoreContext);
  if (store === null) throw new Error('useLiveStore must be used inside LiveProvider');
  return store;
}

/** The component redraws only when what it selected changes. */
export function useLive<Selected>(selector: (state: LiveStoreState) => Selected): Selected {
  return useSelected(useLiveStore(), selector);
}

export function useLiveView(threadID: string): LiveView {
  // `liveViewOf` builds a new object at each call. Returning the earlier one while its fields are
  // equal keeps unrelated events from causing a redraw.
  const selector = useMemo(() => {
    let shown: LiveView | null = null;
    return ({ live }: LiveStoreState) => {
      const view = liveViewOf(live, threadID);
      if (shown === null || !sameView(shown, view)) shown = view;
      return shown;
    };
  }, [threadID]);
  return useLive(selector);
}

/**
 * Comparing with `===` is enough, as the fields are strings, booleans or null.
 */
function sameView(one: LiveView, other: LiveView): boolean {
  const fields = Object.keys(one) as (keyof LiveView)[];
  return fields.every((field) => one[field] === other[field]);
}
