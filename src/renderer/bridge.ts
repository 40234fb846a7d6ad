/*
 * Gives the renderer the bridge that hangs on the global object, and throws at once where there is
 * none.
 */
import type { Bridge } from '../bridge/bridge.ts';

declare global {
  var orvanta: Bridge | undefined;
}

export function bridgeAvailable(): boolean {
  return globalThis.orvanta !== undefined;
}

export function bridge(): Bridge {
  if (globalThis.orvanta === undefined) throw new Error('The bridge to the main process is missing');
  return globalThis.orvanta;
}
