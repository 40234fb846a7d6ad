import { request } from 'node:http';
import { isIP, type Socket } from 'node:net';
import { connect as connectSafely } from 'node:tls';
import { connectBySocks } from './connect-by-socks.ts';
import { connectToAny } from './connect-to-any.ts';
import { ConnectionFault, faultOf } from './connection-fault.ts';
import type { Names } from './names.ts';

const NAME_LIMIT_MS = 15_000;
const ANSWER_LIMIT_MS = 30_000;

/** A proxy that the system names, or null for the straight way. */
export type Way = URL | null;

const DEFAULT_PORTS: Readonly<Record<string, number>> = { 'http:': 80, 'https:': 443, 'socks5:': 1080, 'socks:': 1080 };

export const portOf = ({ protocol, port }: URL) => Number(port) || (DEFAULT_PORTS[protocol] ?? 80);
export const hostOf = ({ hostname }: URL) => hostname.replace(/^\[|\]$/g, '');
export const isSocks = ({ protocol }: URL) => protocol.startsWith('socks');

/** As a proxy of the HTTP kind wants it, when its address names a person. */
export function credentialsFor({ username, password }: URL): { readonly 'Proxy-Authorization'?: string } {
  if (!username && !password) return {};
  const text = `${decodeURIComponent(username)}:${decodeURIComponent(password)}`;
  return { 'Proxy-Authorization': `Basic ${Buffer.from(text).toString('base64')}` };
}

/** Of what a proxy is asked at the beginning: one that takes a connection may never say a word on it. */
async function inTime(socket: Socket, answer: Promise<Socket>): Promise<Socket> {
  let limit: NodeJS.Timeout | undefined;
  const silence = new Promise<never>((_settle, fail) => {
    limit = setTimeout(() => fail(new ConnectionFault('ERR_CONNECTION_TIMED_OUT')), ANSWER_LIMIT_MS);
  });
  try {
    return await Promise.race([answer, silence]);
  } catch (error) {
    socket.destroy();
    throw error;
  } finally {
    clearTimeout(limit);
  }
}

/** A connection that ends at the proxy itself. */
export async function connectToProxy(proxy: URL, names: Names): Promise<Socket> {
  const host = hostOf(proxy);
  try {
    const socket = await connectToAny(await names.addressesOf(host, NAME_LIMIT_MS), portOf(proxy));
    return proxy.protocol === 'https:' ? await inTime(socket, secured(socket, host)) : socket;
  } catch {
    throw new ConnectionFault('ERR_PROXY_CONNECTION_FAILED');
  }
}

function secured(socket: Socket, host: string): Promise<Socket> {
  return new Promise((settle, fail) => {
    const safe = connectSafely({ socket, ...(!isIP(host) && { servername: host }) }, () => settle(safe));
    safe.once('error', fail);
  });
}

/** A connection that ends at the target; the proxy looks its name up. */
export async function connectThrough(proxy: URL, target: URL, names: Names): Promise<Socket> {
  const socket = await connectToProxy(proxy, names);
  const place = { host: hostOf(target), port: portOf(target) };
  return inTime(socket, isSocks(proxy) ? connectBySocks(socket, proxy, place) : openTunnel(socket, proxy, target));
}

function openTunnel(socket: Socket, proxy: URL, target: URL): Promise<Socket> {
  const place = `${target.hostname}:${portOf(target)}`;
  return new Promise((settle, fail) => {
    const asking = request({
      method: 'CONNECT',
      path: place,
      headers: { Host: place, ...credentialsFor(proxy) },
      createConnection: () => socket,
    });
    asking.once('connect', (answer, _socket, head: Buffer) => {
      if (answer.statusCode !== 200) return fail(new ConnectionFault('ERR_TUNNEL_CONNECTION_FAILED'));
      if (head.length > 0) socket.unshift(head);
      settle(socket);
    });
    asking.once('error', (error) => fail(faultOf(error)));
    asking.end();
  });
}
