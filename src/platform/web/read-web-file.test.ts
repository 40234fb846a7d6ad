import { once } from 'node:events';
import { type AddressInfo, connect, createServer } from 'node:net';
import { setTimeout as wait } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { readWebFile } from './read-web-file.ts';

test('a site that breaks the connection off while the browser is busy costs the file alone', async () => {
  const server = createServer((socket) => socket.once('data', () => socket.destroy())).listen(0, '127.0.0.1');
  await once(server, 'listening');
  const { port } = server.address() as AddressInfo;
  const reading = readWebFile(`https://127.0.0.1:${port}/`, {
    maxBytes: 1000,
    timeoutMs: 5000,
    languages: ['ru'],
    guard: { refusalOf: async () => null },
    process: { userAgent: '', cookiesFor: () => wait(200, '') },
    proxy: {
      async connect(host) {
        const socket = connect(port, host);
        await once(socket, 'connect');
        return socket;
      },
    },
  });
  await expect(reading).rejects.toThrow();
  server.close();
});
