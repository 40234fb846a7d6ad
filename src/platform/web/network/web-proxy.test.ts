import { once } from 'node:events';
import { rmSync } from 'node:fs';
import { mkdtemp, writeFile } from 'node:fs/promises';
import { createServer, type IncomingMessage, request } from 'node:http';
import {
  type AddressInfo,
  createConnection,
  createServer as createSocketServer,
  type Server,
  type Socket,
} from 'node:net';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { text } from 'node:stream/consumers';
import { pathToFileURL } from 'node:url';
import { afterEach, expect, test, vi } from 'vitest';
import { NO_PROXY, type ProxySettings } from '../../system/proxy-settings.ts';
import type { LookUp } from './names.ts';
import { createWebNetwork } from './web-network.ts';
import { startWebProxy, type WebProxy } from './web-proxy.ts';

const ends: (() => void)[] = [];
afterEach(() => {
  for (const end of ends.splice(0)) end();
});

async function listen(server: Server): Promise<number> {
  server.listen(0, '127.0.0.1');
  await once(server, 'listening');
  ends.push(() => server.close());
  return (server.address() as AddressInfo).port;
}

const toThisMachine: LookUp = async () => ['127.0.0.1'];

interface Circumstances {
  readonly environment?: NodeJS.ProcessEnv;
  readonly settings?: Partial<ProxySettings>;
  readonly lookUp?: LookUp;
  readonly mayConnect?: (ip: string) => boolean;
}

async function startProxy(circumstances: Circumstances = {}) {
  const { environment = {}, settings = {}, lookUp = toThisMachine, mayConnect = () => true } = circumstances;
  const system = { proxySettings: async () => ({ ...NO_PROXY, ...settings }) };
  const refused: string[] = [];
  const network = createWebNetwork({ system, environment, lookUp, log: () => {} });
  const proxy = await startWebProxy({ network, mayConnect, onRefused: (host) => refused.push(host) });
  ends.push(proxy.end);
  return { ...proxy, refused, address: `http://${proxy.user}:${proxy.password}@127.0.0.1:${proxy.port}` };
}

const secretOf = ({ user, password }: WebProxy) => `Basic ${Buffer.from(`${user}:${password}`).toString('base64')}`;

async function ask(proxy: WebProxy, address: string, { method = 'GET', body = '', secret = secretOf(proxy) } = {}) {
  const headers = { Host: new URL(address).host, 'Proxy-Authorization': secret, 'X-Kept': 'Ja' };
  const asking = request({ port: proxy.port, method, path: address, headers });
  asking.end(body);
  const [answer] = (await once(asking, 'response')) as [IncomingMessage];
  return { status: answer.statusCode, headers: answer.headers, body: await text(answer) };
}

/** What Chromium opens for https and for every WebSocket. */
async function openTunnel(proxy: WebProxy, place: string, secret = secretOf(proxy)) {
  const asking = request({
    port: proxy.port,
    method: 'CONNECT',
    path: place,
    headers: { 'Proxy-Authorization': secret },
  });
  asking.end();
  const [answer, socket] = (await once(asking, 'connect')) as [IncomingMessage, Socket];
  ends.push(() => socket.destroy());
  return { status: answer.statusCode, socket };
}

/** Says back what it is told. */
const startEcho = () => listen(createSocketServer((socket) => socket.pipe(socket)));

async function echoThrough(proxy: WebProxy, place: string): Promise<string> {
  const { socket } = await openTunnel(proxy, place);
  socket.write('Hallo');
  const [said] = (await once(socket, 'data')) as [Buffer];
  return String(said);
}

test('a request arrives as it was sent, without the secret, and so does its answer', async () => {
  const port = await listen(
    createServer(({ method, url, headers }, answer) => {
      answer.writeHead(201, 'Made', { 'Set-Cookie': ['a=1', 'b=2'] });
      answer.end(JSON.stringify({ method, url, headers }));
    }),
  );
  const proxy = await startProxy();
  const answer = await ask(proxy, `http://site.test:${port}/path?x=1`, { method: 'POST', body: 'text' });
  expect(answer).toMatchObject({ status: 201, headers: { 'set-cookie': ['a=1', 'b=2'] } });
  const arrived = JSON.parse(answer.body);
  expect(arrived).toMatchObject({
    method: 'POST',
    url: '/path?x=1',
    headers: { host: `site.test:${port}`, 'x-kept': 'Ja' },
  });
  expect(arrived.headers).not.toHaveProperty('proxy-authorization');
});

test('an answer that breaks off does not look whole', async () => {
  const port = await listen(
    createServer((_, answer) => {
      answer.write('half', () => answer.destroy());
    }),
  );
  await expect(ask(await startProxy(), `http://site.test:${port}/`)).rejects.toThrow('aborted');
});

test('an answer that Node reads but can’t write costs its request alone', async () => {
  const port = await listen(
    createSocketServer((socket) => void socket.once('data', () => socket.end('HTTP/1.1 042 Odd\r\n\r\n'))),
  );
  await expect(ask(await startProxy(), `http://site.test:${port}/`)).rejects.toThrow('socket hang up');
});

test('an upload that is answered before its end holds up nothing, also when it is given up', async () => {
  const port = await listen(createServer((_, answer) => void answer.end('enough')));
  const proxy = await startProxy();
  const half = Buffer.alloc(10_000_000);
  const client = createConnection(proxy.port, '127.0.0.1');
  let said = '';
  client.on('data', (data) => {
    said += data;
  });
  const begin = (method: string, length: number) =>
    client.write(
      `${method} http://site.test:${port}/ HTTP/1.1\r\nHost: site.test:${port}\r\n` +
        `Proxy-Authorization: ${secretOf(proxy)}\r\nContent-Length: ${length}\r\n\r\n`,
    );
  const answers = (count: number) => expect.poll(() => said.split('enough').length - 1).toBe(count);
  begin('POST', 2 * half.length);
  client.write(half);
  await answers(1);
  client.write(half);
  begin('GET', 0);
  await answers(2);
  begin('POST', 2 * half.length);
  client.write(half);
  await answers(3);
  client.destroy();
});

test('nobody without the secret gets anywhere', async () => {
  const port = await startEcho();
  const proxy = await startProxy();
  expect(await ask(proxy, `http://127.0.0.1:${port}/`, { secret: 'Basic cGFnZXM6' })).toMatchObject({ status: 407 });
  expect(await openTunnel(proxy, `127.0.0.1:${port}`, '')).toMatchObject({ status: 407 });
});

test('a tunnel is gone with the page, also where the server would go on', async () => {
  const opened: Socket[] = [];
  const port = await listen(
    createSocketServer({ allowHalfOpen: true }, (socket) => {
      opened.push(socket.resume());
      socket.on('error', () => {});
      const talk = setInterval(() => socket.write('still here'), 10);
      socket.once('close', () => clearInterval(talk));
    }),
  );
  const { socket } = await openTunnel(await startProxy(), `site.test:${port}`);
  await expect.poll(() => opened.length).toBe(1);
  socket.end();
  await expect.poll(() => opened[0]?.destroyed).toBe(true);
});

test('why nothing answers is told by name', async () => {
  const free = await startEcho();
  ends.pop()?.();
  const proxy = await startProxy({ lookUp: async (name) => (name === 'gone.test' ? [] : ['127.0.0.1']) });
  await expect(ask(proxy, `http://site.test:${free}/`)).rejects.toThrow('socket hang up');
  expect(proxy.reasonOfFailure(`http://site.test:${free}/other`)).toBe('ERR_CONNECTION_REFUSED');
  expect(await openTunnel(proxy, 'gone.test:443')).toMatchObject({ status: 502 });
  expect(proxy.reasonOfFailure('https://gone.test/')).toBe('ERR_NAME_NOT_RESOLVED');
  expect(proxy.refused).toEqual([]);
});

test('the first address that answers is taken', async () => {
  const port = await startEcho();
  // The first is kept free for examples: nobody answers there.
  const proxy = await startProxy({ lookUp: async () => ['198.51.100.1', '127.0.0.1'] });
  expect(await echoThrough(proxy, `site.test:${port}`)).toBe('Hallo');
});

/** One that knows more names than the machine does. */
const startSecondProxy = () => startProxy({ lookUp: toThisMachine });
const unknown: LookUp = async () => [];

test('what goes through the system’s proxy is asked for by name, with the secret that its address holds', async () => {
  const [page, echo, second] = await Promise.all([
    listen(createServer((_, answer) => void answer.end('page'))),
    startEcho(),
    startSecondProxy(),
  ]);
  const { address } = second;
  const proxy = await startProxy({ lookUp: unknown, environment: { http_proxy: address, HTTPS_PROXY: address } });
  expect(await ask(proxy, `http://inside.test:${page}/`)).toMatchObject({ body: 'page' });
  expect(await echoThrough(proxy, `inside.test:${echo}`)).toBe('Hallo');
  second.end();
  expect(await openTunnel(proxy, `inside.test:${echo}`)).toMatchObject({ status: 502 });
  expect(proxy.reasonOfFailure(`https://inside.test:${echo}/`)).toBe('ERR_PROXY_CONNECTION_FAILED');
});

test('a script of the system names the proxy, and the next one when that is gone', async () => {
  const [echo, second] = await Promise.all([startEcho(), startSocksProxy()]);
  const script = `function FindProxyForURL(url, host) {
    if (host === 'endless.test') for (;;);
    if (!/^[0-9.]+$/.test(myIpAddress()) || shExpMatch(dnsResolve(host) ?? '', '10.*')) return 'PROXY 127.0.0.1:1';
    return dnsDomainIs(host, '.inside.test') ? 'PROXY 127.0.0.1:1; SOCKS 127.0.0.1:${second}' : 'DIRECT';
  }`;
  const server = await listen(createServer((_, answer) => void answer.end(script)));
  const settings = { script: `http://127.0.0.1:${server}/proxy.pac` };
  const proxy = await startProxy({ settings, lookUp: async (name) => (name.includes('inside') ? [] : ['127.0.0.1']) });
  expect(await echoThrough(proxy, `crm.inside.test:${echo}`)).toBe('Hallo');
  expect(await echoThrough(proxy, `site.test:${echo}`)).toBe('Hallo');
  expect(await echoThrough(proxy, `endless.test:${echo}`)).toBe('Hallo');
  expect(await echoThrough(proxy, `erp.inside.test:${echo}`)).toBe('Hallo');
});

test('a proxy that takes a connection and stays silent gives way to the next one', async () => {
  const heard: number[] = [];
  const silent = createSocketServer((client) =>
    client.once('data', ([first]) => {
      heard.push(first!);
      vi.advanceTimersByTime(60_000);
    }),
  );
  const [echo, port] = await Promise.all([startEcho(), listen(silent)]);
  const file = join(await mkdtemp(join(tmpdir(), 'silent-')), 'proxy.pac');
  ends.push(() => rmSync(dirname(file), { recursive: true }));
  await writeFile(file, `var FindProxyForURL = () => 'PROXY 127.0.0.1:${port}; SOCKS 127.0.0.1:${port}; DIRECT';`);
  const proxy = await startProxy({ settings: { script: pathToFileURL(file).href } });
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  ends.push(vi.useRealTimers);
  expect(await echoThrough(proxy, `site.test:${echo}`)).toBe('Hallo');
  expect(heard).toEqual(['C'.charCodeAt(0), 5]);
});

/** Answers as a SOCKS5 server does, and leads wherever one wants to the port on this machine. */
const startSocksProxy = () =>
  listen(
    createSocketServer((client) => {
      client.once('data', () => {
        client.write(Uint8Array.from([5, 0]));
        client.once('data', (asked) => {
          const target = createConnection(asked.readUInt16BE(asked.length - 2), '127.0.0.1');
          client.write(Uint8Array.from([5, 0, 0, 1, 0, 0, 0, 0, 0, 0]));
          client.pipe(target).pipe(client);
        });
      });
    }),
  );
