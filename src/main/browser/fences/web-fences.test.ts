import { once } from 'node:events';
import { type ClientRequest, createServer, type IncomingMessage, request } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { NO_PROXY } from '../../../platform/system/proxy-settings.ts';
import { createWebNetwork } from '../../../platform/web/network/web-network.ts';
import { startWebProxy, type WebProxy } from '../../../platform/web/network/web-proxy.ts';
import type { WebReach } from '../../../platform/web/web-pages.ts';
import type { Logger } from '../../log/logger.ts';
import { createTestLog } from '../../server/test-log.ts';
import { createWebFences } from './web-fences.ts';

const NAMES: Readonly<Record<string, readonly string[]>> = {
  'site.test': ['203.0.113.7'],
  'office.test': ['10.0.0.1'],
  'half-closed.test': ['203.0.113.7', '127.0.0.1'],
};

const noRequest = { method: 'GET', type: 'Document', mainFrame: true, page: null };

function fencesWith(reach: Partial<WebReach> = {}, log: Logger = createTestLog().logger) {
  return createWebFences({
    log,
    reach: async (address) => ({ addresses: NAMES[new URL(address).hostname] ?? [], byProxy: false, ...reach }),
  });
}

test.each([
  ['https://site.test/', null],
  ['http://office.test/', null],
  ['http://192.168.1.1/', null],
  ['http://127.0.0.2/', 'closed'],
  ['http://[::1]/', 'closed'],
  ['http://0.0.0.0/', 'closed'],
  ['http://169.254.169.254/latest/meta-data', 'closed'],
  ['http://[fe80::1]/', 'closed'],
  ['http://[::ffff:127.0.0.1]/', 'closed'],
  ['http://localhost./', 'closed'],
  ['http://a.localhost/', 'closed'],
  ['http://half-closed.test/', 'closed'],
  ['ftp://site.test/', 'closed'],
  ['file:///etc/passwd', 'closed'],
  ['https://', 'closed'],
  ['http://gone.test/', 'unresolved'],
])('%s: %s', async (address, refusal) => {
  expect(await fencesWith().refusalOf({ ...noRequest, address })).toBe(refusal);
});

test('what only a proxy may know is left to it; what can’t be checked is closed', async () => {
  const address = 'http://gone.test/';
  expect(await fencesWith({ byProxy: true }).refusalOf({ ...noRequest, address })).toBe(null);
  const fences = createWebFences({ reach: () => Promise.reject(new Error('broken')), log: createTestLog().logger });
  expect(await fences.refusalOf({ ...noRequest, address })).toBe('closed');
});

test('a page that asks without end fills no log, which never holds an address', async () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  const warn = vi.fn();
  const { refusalOf } = fencesWith({}, { info: warn, warn, error: warn });
  const page = {} as never;
  const ask = () =>
    refusalOf({ ...noRequest, type: 'XHR', mainFrame: false, page, address: 'http://127.0.0.1/?token=x' });
  for (let times = 0; times < 5; times++) await ask();
  vi.advanceTimersByTime(60_000);
  await ask();
  vi.useRealTimers();
  const line = { protocol: 'http:', type: 'XHR', reason: 'closed' };
  expect(warn.mock.calls.map(([, fields]) => fields)).toEqual([
    { ...line, heldBack: 0 },
    { ...line, heldBack: 4 },
  ]);
});

/** A server of this computer, which no page may reach: it counts who tries. */
const server = createServer((_, answer) => void answer.end('secret'));
let connections = 0;
server.on('connection', () => {
  connections += 1;
});
let port = 0;
const proxies: WebProxy[] = [];
beforeEach(async () => {
  connections = 0;
  if (!server.listening) await once(server.listen(0, '127.0.0.1'), 'listening');
  port = (server.address() as AddressInfo).port;
});
afterEach(() => {
  for (const proxy of proxies.splice(0)) proxy.end();
  server.close();
});

const system = { proxySettings: async () => NO_PROXY };

async function startFencedProxy(lookUp: () => Promise<readonly string[]>, environment: NodeJS.ProcessEnv = {}) {
  const network = createWebNetwork({ system, environment, lookUp, log: () => {} });
  const fences = createWebFences({ reach: network.reach, log: createTestLog().logger });
  const proxy = await startWebProxy({
    network,
    mayConnect: fences.mayConnect,
    onRefused: fences.onConnectionRefused,
  });
  proxies.push(proxy);
  return { ...proxy, ...fences };
}

const told = ({ port, user, password }: WebProxy) => ({
  port,
  headers: { 'Proxy-Authorization': `Basic ${Buffer.from(`${user}:${password}`).toString('base64')}` },
});
const answerTo = async (asking: ClientRequest, event: 'response' | 'connect') => {
  const [{ statusCode }] = (await once(asking.end(), event)) as [IncomingMessage];
  return statusCode;
};
const ask = (proxy: WebProxy, host: string) =>
  answerTo(request({ ...told(proxy), path: `http://${host}:${port}/` }), 'response');
/** As a WebSocket does. */
const openTunnel = (proxy: WebProxy, host: string) =>
  answerTo(request({ ...told(proxy), method: 'CONNECT', path: `${host}:${port}` }), 'connect');

test('nothing that a page sends arrives at this computer, whatever name it takes', async () => {
  const proxy = await startFencedProxy(async () => ['127.0.0.1']);
  for (const host of ['127.0.0.1', '127.1', '[::ffff:127.0.0.1]', 'localhost', 'a.localhost', 'site.test']) {
    await expect(ask(proxy, host), host).rejects.toThrow('socket hang up');
    expect(await openTunnel(proxy, host), host).toBe(502);
  }
  expect(connections).toBe(0);
});

test('a name that leads here only once it has been checked is closed from then on', async () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  const answers = [['203.0.113.7'], ['127.0.0.1'], ['203.0.113.7']];
  const proxy = await startFencedProxy(async () => answers.shift() ?? []);
  const address = `http://rebound.test:${port}/`;
  expect(await proxy.refusalOf({ ...noRequest, address })).toBe(null);
  vi.advanceTimersByTime(60_000);
  await expect(ask(proxy, 'rebound.test')).rejects.toThrow('socket hang up');
  vi.useRealTimers();
  expect(connections).toBe(0);
  expect(await proxy.refusalOf({ ...noRequest, address })).toBe('closed');
});

test('the system’s own proxy is no way round', async () => {
  let passed = 0;
  const open = createWebNetwork({ system, environment: {}, lookUp: async () => ['127.0.0.1'], log: () => {} });
  const careless = await startWebProxy({
    network: open,
    mayConnect: () => {
      passed += 1;
      return true;
    },
    onRefused: () => {},
  });
  proxies.push(careless);
  const http_proxy = `http://${careless.user}:${careless.password}@127.0.0.1:${careless.port}`;
  const proxy = await startFencedProxy(async () => ['127.0.0.1'], { http_proxy, https_proxy: http_proxy });
  for (const host of ['127.0.0.1', 'a.localhost', 'site.test']) {
    await expect(ask(proxy, host)).rejects.toThrow('socket hang up');
    expect(await openTunnel(proxy, host)).toBe(502);
  }
  expect([passed, connections]).toEqual([0, 0]);
});
