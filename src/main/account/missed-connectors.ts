import type { OpencodeSupervisor } from '../engine/supervisor/opencode-supervisor.ts';
import { askBox, isPassingRefusal } from '../server/box-fetch.ts';
import { type Clock, pause } from '../time/clock.ts';
import type { AccountGate } from './account-gate.ts';

/** Where the organisation's server offers the person's connectors. */
export const GATEWAY_PATH = '/v1/mcp';

const PATIENCE_MS = 2000;

interface MissedConnectorsDeps {
  readonly gate: AccountGate;
  readonly engine: Pick<OpencodeSupervisor, 'resyncGateway'>;
  readonly clock: Clock;
}

/** The engine asks for the connectors once, when it starts. Where the server didn't serve it then, it has none. */
export interface MissedConnectors {
  /** Whether the server has served the engine what it asked the gateway for last. */
  note(isServed: boolean): void;
  /** Before a turn: has the engine ask again if it may lack them. The turn waits for it, but not for long. */
  fetch(): Promise<void>;
}

export function createMissedConnectors({ gate, engine, clock }: MissedConnectorsDeps): MissedConnectors {
  let isMissed = false;
  const askAgain = async () => {
    // While the gateway is away, the engine would drop the connectors that it has. Without a conversation this is refused.
    const answer = await askBox(gate, {
      method: 'POST',
      path: GATEWAY_PATH,
      headers: { accept: 'application/json, text/event-stream' },
      json: { jsonrpc: '2.0', id: 0, method: 'ping' },
      timeoutMs: PATIENCE_MS,
    });
    if (answer.outcome === 'response' && !isPassingRefusal(answer.status)) await engine.resyncGateway();
  };
  return {
    note(isServed) {
      isMissed = !isServed;
    },
    async fetch() {
      if (isMissed) await Promise.race([askAgain(), pause(PATIENCE_MS, gate.over, clock)]);
    },
  };
}
