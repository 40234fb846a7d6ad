/*
 * Checks that an answer which is finished only after its connection was lost doesn't go out on the
 * next connection. A small server plays the hub: it greets each connection and sends it a request
 * with the same id. The test holds both answers back, drops the first connection, and then
 * finishes the answers in the order of their requests.
 */
import { mkdir, mkdtemp, writeFile } from 'node:fs/promises';
import { createServer, type Socket } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import {
  DRIVER_PROTOCOL,
  ENDPOINT_FILE_NAME,
  type HelloResult,
  HUB_FOLDER_NAME,
} from '../../../src/contract/document-driver.ts';
import { keepConnected } from './hub-connection.ts';

const GREETING: HelloResult = {
  protocol: DRIVER_PROTOCOL,
  hubVersion: '',
  driverId: 'one',
  policy: { version: 1, forbidden: [] },
  documents: [],
};

test('what a lost connection has asked is not answered to the next one, which counts its requests anew', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'hub-'));
  const address = join(folder, 'hub.sock');
  await mkdir(join(folder, HUB_FOLDER_NAME));
  const endpoint = JSON.stringify({ protocol: DRIVER_PROTOCOL, address, hubVersion: '' });
  await writeFile(join(folder, HUB_FOLDER_NAME, ENDPOINT_FILE_NAME), endpoint);

  const finish = new Map<string, () => void>();
  const connections: Socket[] = [];
  const answered = new Promise((resolve) => {
    const server = createServer((socket) => {
      const method = `request ${connections.push(socket)}`;
      socket.once('data', (hello) => {
        const { id } = JSON.parse(String(hello));
        // Both connections use id 1, so only the result tells which request was answered.
        socket.write(`${JSON.stringify({ id, result: GREETING })}\n${JSON.stringify({ id: 1, method })}\n`);
        // Takes just the first data after the hello: a late answer to the first request would
        // arrive here and fail the test.
        socket.once('data', (answer) => resolve(JSON.parse(String(answer)).result));
      });
    });
    server.listen(address).unref();
  });
  const hub = keepConnected({
    folder,
    hello: () => ({}) as never,
    onGreeted() {},
    onRefused() {},
    onLost() {},
    // Leaves each answer pending until the test calls its entry in finish.
    answer: (method) => new Promise((resolve) => finish.set(method, () => resolve(method))),
  });
  await expect.poll(() => finish.has('request 1')).toBe(true);
  connections[0]?.destroy();
  await expect.poll(() => finish.has('request 2')).toBe(true);
  finish.get('request 1')?.();
  // Gives a wrongly sent first answer time to go out before the right one.
  await new Promise(setImmediate);
  finish.get('request 2')?.();
  expect(await answered).toBe('request 2');
  hub.end();
});
