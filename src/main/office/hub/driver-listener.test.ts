/*
 * Runs the listener, the driver connection and the registry together over real sockets, with the
 * test playing the driver. openHub starts a hub in a temporary folder, openLine connects a raw
 * client, and greeted goes on to a finished hello and hands out the request function of the
 * registry's channel. The tests then cover the handshake, refusals, broken frames, the limit on
 * silent connections, pending requests and the files a run leaves behind. What the hub does after
 * a notification has no answer to wait for, so those tests poll the registry.
 */
import { once } from 'node:events';
import { existsSync, mkdirSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { connect } from 'node:net';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { HUB_POLICY } from '../../../contract/document-driver.ts';
import type { JsonObject } from '../../../contract/json-object.ts';
import { temporaryFolder } from '../../engine/test-engine.ts';
import { createTestLog } from '../../server/test-log.ts';
import { openDocumentHub } from '../open-document-hub.ts';
import { createDocumentRegistry } from './document-registry.ts';
import { startDriverListener } from './driver-listener.ts';
import { MAX_FRAME_BYTES } from './json-rpc-peer.ts';

const DOCUMENT = { key: 'a', title: 'Отчёт.docx', path: null, active: true };
/**
 * The version has to equal the hubVersion that openHub passes, or the hello is refused.
 */
const HELLO = {
  protocol: 1,
  driver: { type: 'Word', version: '1.2.3' },
  profile: 'document',
  capabilities: ['read.text'],
  pairingToken: null,
  documents: [DOCUMENT],
};
/**
 * The changes replace whole fields: a test that gives a driver must give both its type and its
 * version.
 */
const hello = (changes: object = {}) => ({ jsonrpc: '2.0', id: 1, method: 'hello', params: { ...HELLO, ...changes } });

async function openHub({ folder = join(temporaryFolder(), 'hub'), handshakeTimeoutMs = 3000 } = {}) {
  const { logger, lines } = createTestLog();
  const registry = createDocumentRegistry(HUB_POLICY);
  const listener = await startDriverListener({ registry, folder, hubVersion: '1.2.3', logger, handshakeTimeoutMs });
  onTestFinished(listener.close);
  return { registry, listener, lines, folder, open: () => openLine(listener.address) };
}

/** A driver's end of the connection, which says whatever the test wants. */
async function openLine(address: string) {
  const socket = connect(address);
  await once(socket, 'connect');
  // The hub cuts some of these connections off; a socket error without a handler would bring the
  // test run down.
  socket.on('error', () => {});
  // Listened for from the start, so a test can still await a close that has already happened.
  const closed = once(socket, 'close');
  const heard: JsonObject[] = [];
  let rest = '';
  socket.setEncoding('utf8').on('data', (text: string) => {
    // Data comes in pieces of any size. Of {"id":1}, a line break and {"i, the first part is
    // parsed and {"i waits in rest for the next piece.
    const frames = (rest + text).split('\n');
    rest = frames.pop() ?? '';
    heard.push(...frames.map((frame) => JSON.parse(frame)));
  });
  // An object gets its line break here. A string goes out as it is, so that a test can send broken
  // or endless frames.
  const say = (message: object | string) =>
    void socket.write(typeof message === 'string' ? message : `${JSON.stringify(message)}\n`);
  // Counts from the start of the connection, beginning at 1: hear(2) waits for the second message
  // ever received and returns it, even if it came long ago.
  const hear = async (count = 1) => {
    await vi.waitFor(() => expect(heard.length).toBeGreaterThanOrEqual(count), 5000);
    return heard[count - 1]!;
  };
  onTestFinished(() => void socket.destroy());
  return { socket, say, hear, heard, closed, isOpen: () => !socket.closed };
}

async function greeted() {
  const hub = await openHub();
  const driver = await hub.open();
  driver.say(hello());
  await driver.hear();
  const { documents } = hub.registry.snapshot();
  const { channel } = hub.registry.locate(documents[0]!.documentId)!;
  return { ...hub, driver, request: channel.request };
}

test('a driver finds the hub by its file, says hello and tells of its documents', async () => {
  const { registry, listener, folder } = await openHub();
  // The mask drops the file type and leaves the permissions: only the owner may enter the folder,
  // read the file or use the socket.
  expect([folder, listener.endpointFile, listener.address].map((path) => statSync(path).mode & 0o777)).toEqual([
    0o700, 0o600, 0o600,
  ]);
  const written = readFileSync(listener.endpointFile, 'utf8');
  expect(written).toBe(JSON.stringify({ protocol: 1, address: listener.address, hubVersion: '1.2.3' }));

  const driver = await openLine(JSON.parse(written).address);
  // The mark that some systems put before a text, and a letter cut in two.
  const bytes = Buffer.from(`\uFEFF${JSON.stringify(hello())}\n`);
  // Cuts the hello into slices of 101 bytes, so the hub has to put the frame together before it
  // parses it.
  for (let at = 0; at < bytes.length; at += 101) driver.socket.write(bytes.subarray(at, at + 101));
  expect(await driver.hear()).toEqual({
    jsonrpc: '2.0',
    id: 1,
    result: {
      protocol: 1,
      hubVersion: '1.2.3',
      driverId: 'drv-1',
      policy: HUB_POLICY,
      documents: [{ key: 'a', documentId: 'doc-1' }],
    },
  });
  // The id is a string this time and must come back unchanged. The document is reported as active,
  // so it takes the place of doc-1.
  driver.say({ jsonrpc: '2.0', id: 'b', method: 'document.opened', params: { ...DOCUMENT, key: 'b', title: 'План' } });
  expect(await driver.hear(2)).toEqual({ jsonrpc: '2.0', id: 'b', result: { documentId: 'doc-2' } });
  // Makes doc-1 active again. Closing b afterwards must then leave the active document alone.
  driver.say({ jsonrpc: '2.0', method: 'document.activated', params: { key: 'a' } });
  driver.say({ jsonrpc: '2.0', method: 'document.closed', params: { key: 'b' } });
  await expect
    .poll(() => registry.snapshot())
    .toMatchObject({
      activeDocumentId: 'doc-1',
      documents: [{ documentId: 'doc-1', title: 'Отчёт.docx' }],
    });
  // Ending the connection is enough to detach the driver; there is no message for leaving.
  driver.socket.end();
  await expect.poll(() => registry.snapshot().editors).toEqual([]);
});

test.each([
  [-32_602, 'invalid_params', { documents: [{ key: '' }] }],
  [-32_002, 'unsupported_protocol', { protocol: 2 }],
  [-32_003, 'unsupported_profile', { profile: 'drawing' }],
  [-32_001, 'version_mismatch', { driver: { type: 'Word', version: '1.2.4' } }],
])('a driver that does not fit is told %i and let go after a second', async (code, reason, changes) => {
  const { registry, open } = await openHub();
  const driver = await open();
  const began = performance.now();
  driver.say(hello(changes));
  expect(await driver.hear()).toMatchObject({ id: 1, error: { code, data: { reason } } });
  expect(registry.snapshot().editors).toEqual([]);
  await driver.closed;
  // The bound lies below the handshake timeout of 3000 ms, so it is the linger of one second that
  // closes the connection here, not the timer.
  expect(performance.now() - began).toBeLessThan(2500);
});

test.each([
  ['no JSON', 'hello\n'],
  ['another protocol', { method: 'hello', id: 1 }],
  ['an id that is none', { jsonrpc: '2.0', id: null, method: 'hello' }],
  ['an answer that nobody asked for', { jsonrpc: '2.0', id: 1, result: 1 }],
  ['news before the hello', { jsonrpc: '2.0', method: 'document.closed', params: { key: 'a' } }],
  ['another request before the hello', { jsonrpc: '2.0', id: 1, method: 'document.opened', params: DOCUMENT }],
  ['a frame without an end', 'x'.repeat(MAX_FRAME_BYTES + 1)],
])('%s ends the connection, and no other', async (_, message) => {
  const { open } = await openHub();
  // Both are connected before the bad message goes out, so the good one shows that the harm stays
  // with one connection.
  const [bad, good] = [await open(), await open()];
  bad.say(message);
  await bad.closed;
  good.say(hello());
  expect(await good.hear()).toHaveProperty('result');
});

test('who stays silent makes room for others, and is let go in the end', async () => {
  const { open } = await openHub({ handshakeTimeoutMs: 500 });
  const silent = [];
  // Eight is the number of connections that may wait without a hello, so the ninth needs a place.
  for (let count = 0; count < 8; count += 1) silent.push(await open());
  const ninth = await open();
  // The oldest connection that has sent nothing is let go, well before its own timeout matters.
  await silent[0]!.closed;
  expect(silent[1]!.isOpen()).toBe(true);
  ninth.say(hello());
  await ninth.hear();
  // The other seven go when their 500 ms are over. The ninth has said hello, which cleared its
  // timer, so it stays.
  await Promise.all(silent.map(({ closed }) => closed));
  expect(ninth.isOpen()).toBe(true);
});

test('requests end with the answer, the time or the driver, whichever comes first', async () => {
  const { driver, request, lines } = await greeted();
  const read = request('document.read', { key: 'a' }, 5000);
  // The expectation is attached at once and awaited later: the request fails after 50 ms, and a
  // rejection that nobody handles yet would fail the run.
  const late = expect(request('document.read', { key: 'a' }, 50)).rejects.toThrow(
    'document.read got no answer in time',
  );
  expect(await driver.hear(2)).toEqual({ jsonrpc: '2.0', id: 1, method: 'document.read', params: { key: 'a' } });
  await late;
  // The request with id 2 has already timed out. Its answer must be dropped without closing the
  // connection, as the next line still needs it.
  driver.say({ jsonrpc: '2.0', id: 2, result: 'too late' });
  driver.say({ jsonrpc: '2.0', id: 1, error: { code: -32_010, message: 'busy', data: { title: 'Печать' } } });
  await expect(read).rejects.toMatchObject({ name: 'RpcError', code: -32_010, data: { title: 'Печать' } });

  const edit = request('document.edit', { key: 'a' }, 60_000);
  // The fourth message: the answer to the hello, two reads and now the edit. Waiting for it makes
  // sure that the edit is pending when the socket goes.
  await driver.hear(4);
  driver.socket.destroy();
  await expect(edit).rejects.toThrow('connection closed: closed_by_peer');
  // A request made after the end is rejected too, instead of waiting for an answer.
  await expect(request('document.edit', { key: 'a' })).rejects.toThrow('connection closed');
  expect(lines).toContain('Document driver disconnected');
});

test('a folder whose path is too long for a socket keeps the file, and the socket lies elsewhere', async () => {
  // The repeated name has 63 characters but 123 bytes in UTF-8, more than the 103 allowed for the
  // whole path.
  const folder = join(temporaryFolder(), 'Документы организации'.repeat(3), 'hub');
  const { listener, open } = await openHub({ folder });
  expect(listener.address.startsWith(folder)).toBe(false);
  expect(existsSync(listener.address)).toBe(true);
  const driver = await open();
  driver.say(hello());
  expect(await driver.hear()).toHaveProperty('result');
  await listener.close();
  // The parent is the directory made for this socket alone, and closing takes it away as well.
  expect(existsSync(join(listener.address, '..'))).toBe(false);
});

test('a run clears away what an earlier one has left, and leaves what a later one has written', async () => {
  const folder = join(temporaryFolder(), 'hub');
  mkdirSync(folder);
  // Stands for the socket of a run that ended without closing.
  writeFileSync(join(folder, '0123.sock'), '');
  const first = await openHub({ folder });
  expect(readdirSync(folder)).not.toContain('0123.sock');
  // Plays a later run that has written its own file: the content differs, so the first listener
  // must not remove it.
  writeFileSync(first.listener.endpointFile, 'later');
  await first.listener.close();
  expect(readFileSync(first.listener.endpointFile, 'utf8')).toBe('later');
  const second = await startDriverListener({ registry: first.registry, folder, hubVersion: '1' });
  await second.close();
  // The second run has replaced the file with its own, so closing removes it, and the socket goes
  // with the server.
  expect(readdirSync(folder)).toEqual([]);
});

test('a document gets another id in each run: old chats still know the earlier ones', async () => {
  const dataFolder = temporaryFolder();
  const endpoint = join(dataFolder, 'hub', 'endpoint.json');
  const idInOneRun = async () => {
    const { stopListening } = openDocumentHub({ dataFolder, version: '1.2.3', documentsOn: async () => true });
    await vi.waitFor(() => expect(existsSync(endpoint)).toBe(true));
    const driver = await openLine(JSON.parse(readFileSync(endpoint, 'utf8')).address);
    driver.say(hello());
    const { result } = await driver.hear();
    // Waiting for the file can tell the runs apart only if stopping has taken the first one's file
    // away.
    await stopListening();
    return JSON.stringify(result).match(/doc-\d+/)?.[0];
  };
  const first = await idInOneRun();
  // Without this, two runs that both gave no id would be told apart by nothing.
  expect(first).toBeTruthy();
  expect(await idInOneRun()).not.toBe(first);
});
