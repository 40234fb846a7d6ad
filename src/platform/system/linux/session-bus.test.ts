/*
 * Runs the real connection against a small bus of its own, a server on a Unix socket in a
 * temporary folder. The server accepts the login, then gives every call the same answer, which
 * serves as the connection's name as well. Through `peer` the test sends signals as the bus would.
 */
import { mkdtemp, rm } from 'node:fs/promises';
import { createServer, type Server, type Socket } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { decodeMessage, encodeMessage } from './bus-message.ts';
import { connectSessionBus } from './session-bus.ts';

const OBJECT = { path: '/org/example', interface: 'org.example.Things' };

let folder: string;
let bus: Server;
let peer: Socket;
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'bus-'));
  bus = createServer((socket) => {
    peer = socket;
    // The first bytes are the login line; only what comes after them may hold messages.
    socket.once('data', () => {
      socket.write('OK 0123\r\n');
      socket.on('data', (bytes) => agree(socket, bytes));
    });
  });
  await new Promise<void>((listening) => bus.listen(join(folder, 'socket'), listening));
});
afterEach(async () => {
  vi.restoreAllMocks();
  // An open connection would keep the server from closing.
  peer.destroy();
  bus.close();
  await rm(folder, { recursive: true, force: true });
});

/** Answers every call with a name. */
function agree(socket: Socket, bytes: Buffer): void {
  // `BEGIN` may arrive alone or together with the first call, so it is cut off and the rest read
  // as messages.
  let rest = bytes.subarray(bytes.indexOf('BEGIN\r\n') === 0 ? 'BEGIN\r\n'.length : 0);
  for (let next = decodeMessage(rest); next; next = decodeMessage(rest)) {
    rest = rest.subarray(next.length);
    const { serial } = next.message;
    socket.write(encodeMessage({ kind: 'answer', serial, answers: serial, signature: 's', body: [':1.7'] }));
  }
}

test.skipIf(process.platform === 'win32')(
  'a listener that fails is reported, and costs neither the others nor the connection',
  async () => {
    const faults: unknown[] = [];
    // A task that throws in a real microtask would be an uncaught exception and fail the run. Here
    // each runs inside a promise, and what it throws is collected for comparison.
    vi.spyOn(globalThis, 'queueMicrotask').mockImplementation((task) => {
      Promise.resolve()
        .then(task)
        .catch((fault: unknown) => faults.push(fault));
    });
    const connection = await connectSessionBus({ DBUS_SESSION_BUS_ADDRESS: `unix:path=${join(folder, 'socket')}` });
    const fault = new Error('The click could not be taken');
    connection.onSignal(OBJECT, 'Changed', () => {
      throw fault;
    });
    // Added after the failing listener, so it hears the signal only if that failure stops nothing.
    const heard = new Promise((resolve) => connection.onSignal(OBJECT, 'Changed', resolve));
    peer.write(encodeMessage({ kind: 'signal', serial: 1, ...OBJECT, member: 'Changed', signature: 'u', body: [5] }));
    expect(await heard).toEqual([5]);
    // An answer to a new call shows that the connection has survived.
    expect(await connection.call({ ...OBJECT, destination: 'org.example' }, 'Get', '', [])).toEqual([':1.7']);
    expect(faults).toEqual([fault]);
  },
);
