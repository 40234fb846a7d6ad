import { isIP, type Socket } from 'node:net';
import { type ConnectionOptions, connect, type TLSSocket } from 'node:tls';
import { hostOf, portOf } from './network/way.ts';
import type { WebProxy } from './network/web-proxy.ts';

type Proxy = Pick<WebProxy, 'connect'>;

/** A connection of the program's own to the server of an address, by the same way as the pages'. */
export function connectToSite(address: URL, proxy: Proxy): Promise<Socket> {
  return address.protocol === 'http:' ? proxy.connect(hostOf(address), portOf(address)) : connectSafely(address, proxy);
}

export async function connectSafely(address: URL, proxy: Proxy, options: ConnectionOptions = {}): Promise<TLSSocket> {
  const host = hostOf(address);
  const socket = await proxy.connect(host, Number(address.port) || 443);
  return connect({ ...options, socket, host, ...(!isIP(host) && { servername: host }) });
}
