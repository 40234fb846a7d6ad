import type { IncomingMessage } from 'node:http';
import type { Duplex } from 'node:stream';
import { setTimeout as pause } from 'node:timers/promises';
import { acceptWebSocket } from './web-socket.ts';

export const WITNESS_PATH = '/witness';
const LONGEST_WAIT_MS = 15_000;
const RETRY_MS = 50;

/** Runs in each page of the site, frames included: it answers what a test asks, and shows nothing. */
export const WITNESS_SCRIPT = `
  const socket = new WebSocket(location.origin.replace('http', 'ws') + '${WITNESS_PATH}' + location.pathname);
  socket.onmessage = async ({ data }) => {
    const { id, code } = JSON.parse(data);
    // It may be asked before the rest of the page is there.
    if (document.readyState === 'loading') await new Promise((parsed) => addEventListener('DOMContentLoaded', parsed));
    const answer = await Promise.resolve().then(() => (0, eval)(code)).then(
      (value) => ({ id, value }),
      (error) => ({ id, error: String(error) }),
    );
    socket.send(JSON.stringify(answer));
  };`;

interface Witness {
  /** Such as "http://192.0.2.2:80/fields". */
  readonly address: string;
  ask(code: string): Promise<unknown>;
}

/** What tests learn of pages that are open in a browser which they can't look into. */
export interface Witnesses {
  /**
   * Runs the function in the page opened last whose address ends so, once there is one. What it gives must be short.
   */
  ask<Given extends readonly unknown[], Answer>(
    address: string,
    work: (...given: Given) => Answer | Promise<Answer>,
    ...given: Given
  ): Promise<Answer>;
  /** Settles when the next page with such an address opens. */
  arrival(address: string): Promise<void>;
  /** The addresses of all pages that are open now. */
  open(): string[];
}

export function createWitnesses() {
  const present = new Set<Witness>();
  const awaited = new Set<(witness: Witness) => void>();

  function call(request: IncomingMessage, socket: Duplex): void {
    const waiting = new Map<number, PromiseWithResolvers>();
    const send = acceptWebSocket(request, socket, (text) => {
      const { id, value, error } = JSON.parse(text) as { id: number; value?: unknown; error?: string };
      if (error) waiting.get(id)?.reject(new Error(error));
      else waiting.get(id)?.resolve(value);
      waiting.delete(id);
    });
    const witness: Witness = {
      address: `${'encrypted' in socket ? 'https' : 'http'}://${request.headers.host}${request.url?.slice(WITNESS_PATH.length)}`,
      ask(code) {
        const id = waiting.size + Math.random();
        send(JSON.stringify({ id, code }));
        return new Promise((resolve, reject) => waiting.set(id, { resolve, reject }));
      },
    };
    present.add(witness);
    for (const tell of awaited) tell(witness);
    socket.on('close', () => {
      present.delete(witness);
      for (const { reject } of waiting.values()) reject(new Error(`${witness.address} has gone`));
    });
  }

  const witnesses: Witnesses = {
    async ask<Answer>(
      address: string,
      work: (...given: never) => Answer | Promise<Answer>,
      ...given: readonly unknown[]
    ) {
      const code = `(${work})(...${JSON.stringify(given)})`;
      for (const end = Date.now() + LONGEST_WAIT_MS; Date.now() < end; await pause(RETRY_MS)) {
        const witness = [...present].findLast((one) => one.address.endsWith(address));
        if (witness) return (await witness.ask(code)) as Answer;
      }
      throw new Error(`No page ${address} is open, but ${witnesses.open().join(', ') || 'none'}`);
    },
    arrival: (address) =>
      new Promise((arrived) => {
        const tell = (witness: Witness) => {
          if (!witness.address.endsWith(address)) return;
          awaited.delete(tell);
          arrived();
        };
        awaited.add(tell);
      }),
    open: () => [...present].map(({ address }) => address),
  };
  return { witnesses, call };
}

interface PromiseWithResolvers {
  resolve(value: unknown): void;
  reject(error: Error): void;
}
