/*
 * Tries readWebFile against real servers on the loopback address, with a plain TCP connection in
 * the place of the proxy. Each test starts a server that behaves in its own way, reads from it
 * with needs spread from one shared set, and checks how the reading ends or what the server heard.
 */
import { once } from 'node:events';
import { type AddressInfo, connect, createServer, type Socket } from 'node:net';
import { setTimeout as wait } from 'node:timers/promises';
import { expect, onTestFinished, test } from 'vitest';
import { readWebFile } from './read-web-file.ts';

/**
 * Port 0 lets the system choose a free port, so the number is known only once the server listens.
 */
async function startServer(onConnection: (socket: Socket) => void) {
  const server = createServer(onConnection).listen(0, '127.0.0.1');
  onTestFinished(() => void server.close());
  await once(server, 'listening');
  return (server.address() as AddressInfo).port;
}

const NEEDS = {
  maxBytes: 1000,
  timeoutMs: 5000,
  languages: ['ru'],
  guard: { refusalOf: async () => null },
  process: { userAgent: '', cookiesFor: async () => '' },
};

async function open(host: string, port: number): Promise<Socket> {
  const socket = connect(port, host);
  await once(socket, 'connect');
  return socket;
}

test('a site that breaks the connection off while the browser is busy costs the file alone', async () => {
  const port = await startServer((socket) => socket.once('data', () => socket.destroy()));
  // The cookies take 200 ms and are asked for before connecting. Were the connection opened first,
  // it would break while nobody listens for its error. Over https the first data is the TLS
  // greeting, so it breaks before any request.
  const reading = readWebFile(`https://127.0.0.1:${port}/`, {
    ...{ ...NEEDS, signedIn: true },
    process: { userAgent: '', cookiesFor: () => wait(200, '') },
    proxy: { connect: open },
  });
  await expect(reading).rejects.toThrow();
});

test('a site learns who reads only where that is asked for', async () => {
  const heard: string[] = [];
  const port = await startServer((socket) =>
    socket.once('data', (text) => {
      heard.push(/who=\w+/.exec(String(text))?.[0] ?? 'nobody');
      socket.end('HTTP/1.1 200 OK\r\n\r\n');
    }),
  );
  const needs = { ...NEEDS, process: { userAgent: '', cookiesFor: async () => 'who=anna' }, proxy: { connect: open } };
  await readWebFile(`http://127.0.0.1:${port}/`, needs);
  await readWebFile(`http://127.0.0.1:${port}/`, { ...needs, signedIn: true });
  expect(heard).toEqual(['nobody', 'who=anna']);
});

test('nobody waits longer than asked for a site that is hard to reach, and its late connection is closed', async () => {
  const port = await startServer((socket) => socket.resume());
  let reach = () => {};
  const late = new Promise<void>((resolve) => {
    reach = resolve;
  }).then(() => open('127.0.0.1', port));
  const reading = readWebFile(`http://127.0.0.1:${port}/`, { ...NEEDS, timeoutMs: 50, proxy: { connect: () => late } });
  await expect(reading).rejects.toThrow('within 50 ms');
  // The reading has failed already. The connection made now meets a signal that is aborted, so the
  // request on it fails and destroys the socket, a moment after late resolves.
  reach();
  const socket = await late;
  await expect.poll(() => socket.destroyed).toBe(true);
});
