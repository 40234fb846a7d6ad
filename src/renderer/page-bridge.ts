import type { Bridge } from '../bridge/bridge.ts';
import { messageOf } from '../shared/message-of.ts';
import { type Refusal, refusal } from '../shared/result.ts';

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

/** The main process answers with refusals; this makes one of a call that failed outright. */
export function refusalOf(error: unknown): Refusal {
  return refusal(messageOf(error));
}
