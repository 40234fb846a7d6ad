import type { Socket } from 'node:net';
import type { Log } from '../../log.ts';
import type { System } from '../../system/system.ts';
import type { WebReach } from '../web-pages.ts';
import { connectToAny } from './connect-to-any.ts';
import { ADDRESS_CLOSED, ConnectionFault } from './connection-fault.ts';
import { createNames, type LookUp, lookUpBySystem } from './names.ts';
import { createProxyChoice } from './proxy-choice.ts';
import { connectThrough, connectToProxy, hostOf, isSocks, portOf } from './way.ts';

const PATIENCE_MS = 15_000;
/** Where a proxy leads into the internet, this machine's name servers often don't answer for it at all. */
const PATIENCE_BEFORE_PROXY_MS = 1_000;

interface WebNetworkNeeds {
  readonly system: Pick<System, 'proxySettings'>;
  readonly environment?: NodeJS.ProcessEnv;
  readonly lookUp?: LookUp;
  readonly log: Log;
}

export interface Connection {
  readonly socket: Socket;
  /** Given where the connection ends at a proxy, which wants to be told the whole address. */
  readonly proxy: URL | null;
}

/** The network as this machine sees it: its names, and the proxies through which the person has it go. */
export interface WebNetwork {
  /** Where connections to the host of the address would go. */
  reach(address: string): Promise<WebReach>;
  /**
   * Connects to the host of the address when each of its IP addresses may be connected to, and to these alone. Fails
   * with a `ConnectionFault`.
   */
  connect(address: URL, mayConnect: (ip: string) => boolean): Promise<Socket>;
  /** For one request over HTTP without encryption. */
  connectForRequest(address: URL, mayConnect: (ip: string) => boolean): Promise<Connection>;
}

export function createWebNetwork(needs: WebNetworkNeeds): WebNetwork {
  const { system, environment = process.env, lookUp = lookUpBySystem, log } = needs;
  const names = createNames({ lookUp });
  const chooseProxy = createProxyChoice({ environment, systemSettings: system.proxySettings, names, log });

  const look = async (address: URL) => {
    // Nobody has such a name, and no name server or proxy needs to hear of it.
    if (address.hostname.endsWith('.invalid')) return { addresses: [], ways: [null], byProxy: false };
    const ways = await chooseProxy(address);
    const byProxy = ways.some((way) => way !== null);
    const addresses = await names.addressesOf(hostOf(address), byProxy ? PATIENCE_BEFORE_PROXY_MS : PATIENCE_MS);
    return { addresses, ways, byProxy };
  };

  async function connect(
    address: URL,
    mayConnect: (ip: string) => boolean,
    connectBy: (proxy: URL) => Promise<Connection>,
  ): Promise<Connection> {
    const { addresses: ips, ways } = await look(address);
    if (!ips.every(mayConnect)) throw new ConnectionFault(ADDRESS_CLOSED);
    let fault: unknown;
    for (const way of ways) {
      try {
        return way ? await connectBy(way) : { socket: await connectToAny(ips, portOf(address)), proxy: null };
      } catch (error) {
        fault = error;
      }
    }
    names.forget(hostOf(address));
    throw fault;
  }

  const through = (address: URL) => async (proxy: URL) => ({
    socket: await connectThrough(proxy, address, names),
    proxy: null,
  });
  return {
    async reach(address) {
      const url = new URL(address);
      const { addresses, byProxy } = await look(url);
      // The person may have joined a network by the next time.
      if (addresses.length === 0 && !byProxy) names.forget(hostOf(url));
      return { addresses, byProxy };
    },
    connect: async (address, mayConnect) => (await connect(address, mayConnect, through(address))).socket,
    connectForRequest: (address, mayConnect) =>
      connect(address, mayConnect, async (proxy) =>
        isSocks(proxy) ? through(address)(proxy) : { socket: await connectToProxy(proxy, names), proxy },
      ),
  };
}
