import { lookup } from 'node:dns/promises';
import { isIP } from 'node:net';
import { setTimeout as pause } from 'node:timers/promises';

/** Every address of a name; fails or is empty for one that nobody knows. */
export type LookUp = (name: string) => Promise<readonly string[]>;

const KNOWN_FOR_MS = 30_000;
const MAX_KNOWN = 1_000;

export const lookUpBySystem: LookUp = async (name) =>
  (await lookup(name, { all: true, verbatim: true })).map(({ address }) => address);

export interface Names {
  /** Empty when nobody knows the host, or hasn't said so in time. Never fails. */
  addressesOf(host: string, patienceMs: number): Promise<readonly string[]>;
  /** What was known of it has turned out to be of no use. */
  forget(host: string): void;
}

/** Remembers names for a moment, since each page asks for the same ones many times. */
export function createNames({ lookUp }: { readonly lookUp: LookUp }): Names {
  const known = new Map<string, { readonly addresses: Promise<readonly string[]>; readonly askedAt: number }>();
  const ask = (host: string) => {
    const asked = { addresses: lookUp(host).catch(() => []), askedAt: Date.now() };
    if (known.size >= MAX_KNOWN) known.clear();
    known.set(host, asked);
    return asked;
  };
  return {
    async addressesOf(host, patienceMs) {
      if (isIP(host)) return [host];
      // Some name servers know nothing of these, and a proxy on this machine would.
      if (/(^|\.)localhost\.?$/i.test(host)) return ['127.0.0.1'];
      const before = known.get(host);
      const { addresses, askedAt } = before && Date.now() - before.askedAt < KNOWN_FOR_MS ? before : ask(host);
      const patience = new AbortController();
      const tooLate = pause(Math.max(askedAt + patienceMs - Date.now(), 0), [], {
        signal: patience.signal,
        ref: false,
      });
      try {
        return await Promise.race([addresses, tooLate]);
      } finally {
        tooLate.catch(() => {});
        patience.abort();
      }
    },
    forget: (host) => void known.delete(host),
  };
}
