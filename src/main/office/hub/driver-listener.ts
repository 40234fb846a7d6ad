/*
 * Opens a local socket, or a named pipe on Windows, and writes a file that tells drivers its
 * address. The order matters: the folder is made private and cleared of old sockets, then the
 * server listens, and only then is the file written, so whoever reads it can connect. Each
 * connection goes to serveDriver and counts as ungreeted until its hello is accepted. Closing goes
 * the other way: the file is removed first, then the sockets are destroyed and the address is
 * released.
 */
import { randomBytes } from 'node:crypto';
import { once } from 'node:events';
import { chmod, mkdtemp, readdir, readFile, rm } from 'node:fs/promises';
import { createServer, type Server, type Socket } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { DRIVER_PROTOCOL, ENDPOINT_FILE_NAME } from '../../../contract/document-driver.ts';
import type { JsonObject } from '../../../contract/json-object.ts';
import { messageOf } from '../../../shared/message-of.ts';
import { makePrivateDirectoryAsync, writeFileAtomicAsync } from '../../data-folder/private-files.ts';
import type { Logger } from '../../log/logger.ts';
import type { DocumentRegistry } from './document-registry.ts';
import { serveDriver } from './driver-connection.ts';

const DEFAULT_HANDSHAKE_TIMEOUT_MS = 3000;
const MAX_UNGREETED_CONNECTIONS = 8;
const SOCKET_SUFFIX = '.sock';
/** The shortest limit of the systems. What is longer, Node cuts without a word: the socket lies elsewhere then. */
const MAX_SOCKET_PATH_BYTES = 103;
const WRITE_ATTEMPTS = 3;
const REMOVE_ATTEMPTS = 4;
const REMOVE_PAUSE_MS = 50;

interface DriverListenerDeps {
  readonly registry: DocumentRegistry;
  /** Where drivers look for the file that names the address. */
  readonly folder: string;
  readonly hubVersion: string;
  readonly logger?: Logger;
  readonly handshakeTimeoutMs?: number;
  onRefusal?(reason: string, data: JsonObject): void;
}

export interface DriverListener {
  readonly address: string;
  readonly endpointFile: string;
  close(): Promise<void>;
}

/** Lets the add-ins of Office programs connect. Rejects when it can't listen. */
export async function startDriverListener(deps: DriverListenerDeps): Promise<DriverListener> {
  const { registry, folder, hubVersion, logger, handshakeTimeoutMs = DEFAULT_HANDSHAKE_TIMEOUT_MS } = deps;
  const sockets = new Set<Socket>();
  const ungreeted = new Set<Socket>();
  let stopping = false;

  const server = createServer((socket) => {
    if (ungreeted.size >= MAX_UNGREETED_CONNECTIONS) {
      // When eight are waiting, the oldest that has not sent a byte makes room. If all of them
      // have sent something, the new connection is turned away instead.
      const silent = [...ungreeted].find(({ bytesRead }) => bytesRead === 0);
      if (!silent) return void socket.destroy();
      // Taken out right away, because the close event comes later and the set would hold nine
      // until then.
      ungreeted.delete(silent);
      silent.destroy();
    }
    sockets.add(socket);
    ungreeted.add(socket);
    socket.on('close', () => {
      sockets.delete(socket);
      ungreeted.delete(socket);
    });
    serveDriver(socket, {
      registry,
      hubVersion,
      handshakeTimeoutMs,
      logger,
      isStopping: () => stopping,
      onGreeted: () => void ungreeted.delete(socket),
      ...(deps.onRefusal && { onRefusal: deps.onRefusal }),
    });
  });

  await makePrivateDirectoryAsync(folder);
  // Has to come before listening: the new socket has the same suffix and would be removed too.
  await removeOldSockets(folder);
  const { address, release } = await listen(server, folder);
  // A connection that can't be taken, for want of file handles for example, ends no other.
  server.on('error', (error) => logger?.warn(`Document hub lost a connection: ${messageOf(error)}`));
  const endpointFile = join(folder, ENDPOINT_FILE_NAME);
  const endpoint = JSON.stringify({ protocol: DRIVER_PROTOCOL, address, hubVersion });

  async function stopListening(): Promise<void> {
    // Listened for before closing, so the event can't be missed. It comes only when no connection
    // is left, which is why the sockets are destroyed instead of waited for.
    const closed = once(server, 'close');
    server.close();
    for (const socket of sockets) socket.destroy();
    await closed;
    await release();
  }

  try {
    await insist(WRITE_ATTEMPTS, 0, () => writeFileAtomicAsync(endpointFile, endpoint));
  } catch (error) {
    // Without the file no driver would find the address, so the server is taken down again before
    // the error goes on.
    await stopListening();
    throw error;
  }

  return {
    address,
    endpointFile,
    async close() {
      // Set before any socket is destroyed, so that the connections log hub_stopped as their
      // reason.
      stopping = true;
      await insist(REMOVE_ATTEMPTS, REMOVE_PAUSE_MS, async () => {
        // A later run may have written its own.
        if ((await readFile(endpointFile, 'utf8')) === endpoint) await rm(endpointFile);
      }).catch(() => {});
      await stopListening();
    },
  };
}

/** On Windows other programs hold files up for a moment. */
async function insist(attempts: number, pauseMs: number, task: () => Promise<void>): Promise<void> {
  for (let attempt = 1; ; attempt += 1) {
    try {
      return await task();
    } catch (error) {
      // A missing file won't appear by waiting, so ENOENT is thrown at once. Otherwise four
      // attempts with 50 ms between them give up after three pauses, about 150 ms.
      if (attempt === attempts || (error as NodeJS.ErrnoException).code === 'ENOENT') throw error;
      await pause(pauseMs);
    }
  }
}

async function removeOldSockets(folder: string): Promise<void> {
  const old = (await readdir(folder).catch(() => [])).filter((name) => name.endsWith(SOCKET_SUFFIX));
  await Promise.all(old.map((name) => rm(join(folder, name), { force: true }).catch(() => {})));
}

interface Listening {
  readonly address: string;
  /** Removes what was made for the address. */
  release(): Promise<void>;
}

async function listen(server: Server, folder: string): Promise<Listening> {
  const name = randomBytes(16).toString('hex');
  if (process.platform === 'win32') {
    const address = `\\\\.\\pipe\\orvanta-hub-${name}`;
    await listenAt(server, address);
    return { address, release: async () => {} };
  }
  const socketName = name.slice(0, 16) + SOCKET_SUFFIX;
  // Counts bytes, not characters. The name takes 16 + 5 = 21 bytes and the separator one, so a
  // folder of up to 81 bytes fits.
  const fits = (place: string) => Buffer.byteLength(join(place, socketName)) <= MAX_SOCKET_PATH_BYTES;
  if (fits(folder)) {
    const address = join(folder, socketName);
    await listenAt(server, address);
    // Nothing to release: Node removes the socket file itself when the server closes.
    return { address, release: async () => {} };
  }
  const aside = join(tmpdir(), 'orvanta-');
  // mkdtemp adds six random characters, which the X's stand for in the measurement. If even the
  // system's temporary folder is too long, the short /tmp is used.
  const place = await mkdtemp(fits(`${aside}XXXXXX`) ? aside : '/tmp/orvanta-');
  const address = join(place, socketName);
  const release = () => rm(place, { recursive: true, force: true });
  try {
    await listenAt(server, address);
    return { address, release };
  } catch (error) {
    // The directory was made for this socket alone; without this it would be left behind when
    // listening fails.
    await release();
    throw error;
  }
}

async function listenAt(server: Server, address: string): Promise<void> {
  server.listen(address);
  // Also rejects when the server reports an error first, for example when the address can't be
  // used.
  await once(server, 'listening');
  // The socket file exists only after listening has begun, so its permissions can't be narrowed
  // earlier. A pipe on Windows has no such file.
  if (process.platform !== 'win32') await chmod(address, 0o600);
}
