import { createSocket } from 'node:dgram';
import { once } from 'node:events';
import { request as ask, createServer } from 'node:http';
import { type AddressInfo, connect, createServer as createSocketServer } from 'node:net';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { Site } from '../stand-ins/site/site.ts';
import { startSite } from '../stand-ins/site/start-site.ts';
import { browserPanel } from './browser-panel.ts';
import { launchApp, type RunningApp } from './launch-app.ts';

let site: Site;
let systemProxy: Awaited<ReturnType<typeof startSystemProxy>>;
let app: RunningApp;
let browser: ReturnType<typeof browserPanel>;
let connections = 0;
/**
 * A connection counts as soon as it is accepted, whatever it would have sent, and is dropped at
 * once.
 */
const privateServer = createSocketServer((socket) => {
  connections += 1;
  socket.destroy();
});

beforeAll(async () => {
  [site, systemProxy] = await Promise.all([startSite(), startSystemProxy()]);
  // Under the site's own port, for its pages try that.
  await once(privateServer.listen(site.port, '127.0.0.1'), 'listening');
  // Loopback is exempt from the proxy, so a request that slipped through could go straight to the
  // counting server. The last entry gives that same address an ordinary host name.
  const { address } = systemProxy;
  app = await launchApp({
    env: {
      http_proxy: address,
      https_proxy: address,
      no_proxy: '127.0.0.1,localhost',
      ORVANTA_WEB_HOSTS: 'home.example=127.0.0.1',
    },
  });
  await app.signIn();
  browser = browserPanel(app, site);
  await browser.open();
});
afterAll(async () => {
  await app.quit();
  await site.close();
  systemProxy.close();
  privateServer.close();
});

/** Such as a company has: it notes where it is sent. */
async function startSystemProxy() {
  const asked: string[] = [];
  const server = createServer((request, response) => {
    asked.push(`${request.method} ${request.url}`);
    // A client that talks to a proxy sends the full address in the request line, so `url` can be
    // asked for as it is.
    const { method = 'GET', headers, url = '' } = request;
    const onward = ask(url, { method, headers }, (answer) => {
      response.writeHead(answer.statusCode ?? 502, answer.headers);
      answer.pipe(response);
    });
    // Without a listener, an error of the onward request would end the whole test process.
    onward.on('error', () => response.destroy());
    request.pipe(onward);
  });
  server.on('connect', ({ url = '' }, client) => {
    asked.push(`CONNECT ${url}`);
    // The scheme is there only so that `URL` can split host and port. It drops port 80 as the
    // default of http, hence the fallback, and keeps the brackets of `[::1]`, which `connect`
    // doesn't take.
    const { hostname, port } = new URL(`http://${url}`);
    const target = connect(Number(port || 80), hostname.replace(/[[\]]/g, ''), () => {
      client.write('HTTP/1.1 200 OK\r\n\r\n');
      client.pipe(target).pipe(client);
    });
    for (const [one, other] of [
      [client, target],
      [target, client],
    ] as const) {
      // Either side takes the other down with it, so no half of a tunnel stays open.
      one.on('error', () => other.destroy()).on('close', () => other.destroy());
    }
  });
  await once(server.listen(0, '127.0.0.1'), 'listening');
  return {
    asked,
    address: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    close() {
      server.close();
      // `close` alone only stops new connections and would wait for those kept alive.
      server.closeAllConnections();
    },
  };
}

test('what this computer serves is closed to pages, however it is named, and never hears of them', async () => {
  const { panel, type, visit, press, said } = browser;
  const loopback = `http://127.0.0.1:${site.port}`;
  // The same address four ways: plain, as IPv4 inside IPv6, behind a host name, and as the target
  // of a redirect from a site that is open to pages.
  for (const closed of [
    `${loopback}/`,
    `http://[::ffff:127.0.0.1]:${site.port}/`,
    `http://home.example:${site.port}/`,
    `${site.origin}/redirect?to=${loopback}/`,
  ]) {
    // Leaves the refusal of the round before, so that the heading awaited below belongs to this
    // address.
    await visit('/radio');
    await type(closed);
    await panel.getByRole('heading', { name: 'Адрес закрыт' }).waitFor();
  }
  await visit('/radio');
  await press('/radio', '#loopback');
  await expect.poll(() => said('/radio')).toContain('Связи нет');
  expect(connections).toBe(0);
  // The mapped address is looked for as `[::ffff:7f`, since URLs write 127 in hex there. The
  // pattern is tied to the start of the target, so the redirect's own address, with loopback only
  // in its query, doesn't count.
  expect(systemProxy.asked.filter((asked) => /^\S+ (http:\/\/)?(127|home|\[::ffff:7f)/.test(asked))).toEqual([]);
});

test('no road that Chromium opens to pages leads to this computer, or tells where it is', async () => {
  // STUN goes over UDP, which the TCP server can't hear, so datagrams add to the same counter.
  const datagrams = createSocket('udp4').on('message', () => {
    connections += 1;
  });
  await new Promise<void>((bound) => datagrams.bind(site.port, '127.0.0.1', bound));
  await browser.visit('/journal');
  // The function runs in the page, out of reach of this module's variables, so the address is
  // passed as an argument.
  const told = await site.ask('/journal', tryEveryRoad, `127.0.0.1:${site.port}`);
  datagrams.close();
  expect(told).toBe(false);
  expect(connections).toBe(0);
});

/** Gives whether the page learns an address of this computer. */
async function tryEveryRoad(here: string): Promise<boolean> {
  const address = `http://${here}/`;
  const add = (tag: string, properties: object) =>
    document.body.append(Object.assign(document.createElement(tag), properties));
  for (const rel of ['preconnect', 'prefetch', 'stylesheet']) add('link', { rel, href: address });
  add('iframe', { src: address });
  navigator.sendBeacon(address, 'x');
  new EventSource(address);
  // A worker makes requests of its own, so WebSocket and `fetch` are tried from there too.
  new Worker(URL.createObjectURL(new Blob([`new WebSocket('ws://${here}/'); fetch('${address}')`])));
  const relay = { urls: `turn:${here}?transport=tcp`, username: 'guest', credential: 'guest' };
  // The two servers cover both transports: STUN over UDP and a relay over TCP.
  const peer = new RTCPeerConnection({ iceServers: [{ urls: `stun:${here}` }, relay] });
  // An offer with no channel or media has nothing to connect, and no addresses would be gathered
  // for it.
  peer.createDataChannel('road');
  await peer.setLocalDescription(await peer.createOffer());
  // Candidates join the description one by one, so reading it before the end could miss some.
  while (peer.iceGatheringState !== 'complete') await new Promise((waited) => setTimeout(waited, 50));
  // Each `a=candidate` line carries an address under which the page could be reached.
  return peer.localDescription?.sdp.includes('a=candidate') ?? false;
}

test('pages, secure ones and WebSockets go through the proxy of the system', async () => {
  const { visit, press, said } = browser;
  await visit('/radio');
  await press('/radio', '#other');
  await expect.poll(() => said('/radio')).toContain('Слышим: Приём');
  // Whether the request succeeds doesn't matter, only that the proxy is asked for a tunnel to the
  // host.
  await site.ask('/radio', (address) => void fetch(address).catch(() => {}), site.secure);
  // Plain pages show up with their full address, while secure ones and the WebSocket show only the
  // host they tunnel to.
  const hosts = [
    `GET ${site.origin}/radio`,
    `CONNECT ${new URL(site.other).host}`,
    `CONNECT ${new URL(site.secure).host}`,
  ];
  await expect.poll(() => systemProxy.asked).toEqual(expect.arrayContaining(hosts));
});

test('a certificate that nobody vouches for is taken once the person says so, and no other of that host', async () => {
  const { panel, type } = browser;
  await type(`${site.secure}/certificate`);
  const refusal = panel.getByRole('heading', { name: 'Сертификат сайта не удалось проверить' });
  await refusal.waitFor();
  // The refusal comes before any request, so the site hasn't learnt which page was wanted.
  expect(site.asked).not.toContain('GET /certificate');
  await panel.getByRole('button', { name: 'Всё равно открыть' }).click();
  await site.ask('/certificate', () => document.title);
  // The host stays the same and only its certificate changes, so consent kept by host alone would
  // let the reload through.
  site.renewCertificate();
  await panel.getByRole('button', { name: 'Обновить' }).click();
  await refusal.waitFor();
});
