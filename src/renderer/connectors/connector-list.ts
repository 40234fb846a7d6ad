import { bridge } from '../bridge.ts';
import { createObservable, type Observable } from '../state/observable.ts';
import type { ConnectorView } from './connector-view.ts';
import { readConnectors } from './read-connectors.ts';

/** The connectors that the person may use, as far as they could be read. */
export interface ConnectorList extends Observable<{ readonly views: readonly ConnectorView[] }> {
  reread(): Promise<void>;
}

export function createConnectorList(): ConnectorList {
  const list = createObservable<{ readonly views: readonly ConnectorView[] }>({ views: [] });
  let asked = 0;
  let shown = 0;
  return Object.assign(list, {
    async reread() {
      asked += 1;
      const mine = asked;
      const reply = await bridge().api.request('connectors');
      const views = reply.outcome === 'response' && reply.status === 200 ? readConnectors(reply.body) : null;
      // Of several readings the one that began last holds, whichever answers first.
      if (views === null || mine < shown) return;
      shown = mine;
      list.set({ views });
    },
  });
}
