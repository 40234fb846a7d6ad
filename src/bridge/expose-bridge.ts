import type { PageTransport } from '../platform/page/page-transport.ts';
import { BRIDGE_GLOBAL, createBridge } from './bridge.ts';

/** Gives the page its bridge, which no script of the page can add to or replace. */
export function exposeBridge(transport: PageTransport): void {
  const bridge = createBridge(transport);
  for (const group of Object.values(bridge)) Object.freeze(group);
  Object.defineProperty(globalThis, BRIDGE_GLOBAL, { value: Object.freeze(bridge), enumerable: true });
}
