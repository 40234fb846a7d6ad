import { createSocket } from 'node:dgram';
import { isIPv4 } from 'node:net';

const MEMORY_LIMIT_BYTES = 64 * 1024 * 1024;
/** The program stands still meanwhile. */
const RUN_LIMIT_MS = 500;
/** Each asks for names that the one before led to. */
const MAX_RUNS = 10;

/** Names the proxies for an address, such as "PROXY proxy.office:3128; DIRECT". */
export type FindProxy = (address: string) => Promise<string>;

/**
 * Runs a script of the kind that names proxies, in a machine of its own. Such a script looks names up while it runs, which
 * takes time: it is told that they are unknown, and runs again once they have been looked up.
 */
export async function runProxyScript(
  script: string,
  addressesOf: (name: string) => Promise<readonly string[]>,
): Promise<FindProxy> {
  const [{ QuickJS }, { sandbox }, { default: wasm }] = await Promise.all([
    import('quickjs-wasi'),
    import('pac-resolver'),
    import('quickjs-wasi/quickjs.wasm?url&inline'),
  ]);
  let startedAt = 0;
  const machine = await QuickJS.create({
    wasm: Buffer.from(wasm.slice(wasm.indexOf(',') + 1), 'base64'),
    memoryLimit: MEMORY_LIMIT_BYTES,
    interruptHandler: () => performance.now() - startedAt > RUN_LIMIT_MS,
  });
  let known: ReadonlyMap<string, string | null> = new Map();
  const missing = new Set<string>();
  const dnsResolve = (host: unknown) => {
    const name = String(host);
    if (isIPv4(name)) return name;
    if (!known.has(name)) missing.add(name);
    return known.get(name) ?? null;
  };
  const ownAddress = await myIpAddress();
  const offered = {
    ...sandbox,
    dnsResolve,
    isResolvable: (host: unknown) => dnsResolve(host) !== null,
    isInNet: (host: unknown, network: unknown, mask: unknown) =>
      liesIn(dnsResolve(host), String(network), String(mask)),
    myIpAddress: () => ownAddress,
    alert() {},
  };
  for (const [name, work] of Object.entries(offered)) {
    const call = work as (...given: unknown[]) => unknown;
    const answer = machine.newFunction(name, (...given) =>
      machine.hostToHandle(call(...given.map((handle) => machine.dump(handle)))),
    );
    machine.setProp(machine.global, name, answer);
  }
  startedAt = performance.now();
  machine.evalCode(script).dispose();
  const find = machine.evalCode('(url, host) => String(FindProxyForURL(url, host))');

  const run = (address: string): string | Error => {
    startedAt = performance.now();
    missing.clear();
    const given = [address, new URL(address).hostname.replace(/^\[|\]$/g, '')].map((text) => machine.newString(text));
    try {
      return String(machine.callFunction(find, machine.undefined, ...given).consume((answer) => machine.dump(answer)));
    } catch (error) {
      return error as Error;
    } finally {
      for (const handle of given) handle.dispose();
    }
  };
  return async (address) => {
    const found = new Map<string, string | null>();
    const lookUp = async (name: string) => found.set(name, (await addressesOf(name)).find((ip) => isIPv4(ip)) ?? null);
    for (let runs = 0; runs < MAX_RUNS; runs += 1) {
      known = found;
      const answer = run(address);
      if (missing.size > 0) await Promise.all([...missing].map(lookUp));
      else if (typeof answer === 'string') return answer;
      else throw answer;
    }
    throw new Error('The script asks for ever more names');
  };
}

/** That by which the internet is reached. Nothing is sent for it, for many networks would let it vanish. */
async function myIpAddress(): Promise<string> {
  const socket = createSocket('udp4');
  // Its types don't know of the fault that it tells on a machine without a network.
  const fault = await new Promise<unknown>((settle) => {
    socket.connect(53, '8.8.8.8', (unreachable?: unknown) => settle(unreachable));
  });
  const { address } = socket.address();
  socket.close();
  return fault ? '127.0.0.1' : address;
}

function liesIn(address: string | null, network: string, mask: string): boolean {
  if (address === null || !isIPv4(network) || !isIPv4(mask)) return false;
  const [own, other, relevant] = [address, network, mask].map((text) => text.split('.').map(Number));
  return relevant!.every((bits, place) => (own![place]! & bits) === (other![place]! & bits));
}
