/*
 * Talks to the hub as the engine does, with a real MCP client over HTTP on this computer. One
 * helper builds a hub with quiet defaults, the other puts a hub behind a server and gives out
 * clients and a way to cut their connections. The tests then attach drivers, flip switches or cut
 * connections, and watch the tool list, the count of change notices, the answers and the log.
 */
import { once } from 'node:events';
import { rmSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { Client } from '@modelcontextprotocol/sdk/client/index.js';
import { StreamableHTTPClientTransport } from '@modelcontextprotocol/sdk/client/streamableHttp.js';
import { ToolListChangedNotificationSchema } from '@modelcontextprotocol/sdk/types.js';
import { expect, onTestFinished, test, vi } from 'vitest';
import { HUB_POLICY } from '../../contract/document-driver.ts';
import { temporaryFolder } from '../engine/test-engine.ts';
import type { LogFields } from '../log/logger.ts';
import { createDocumentHub, type DocumentHub, type DocumentHubDeps } from './document-hub.ts';
import { createDocumentRegistry, type DriverDescriptor } from './hub/document-registry.ts';
import { textAnswer } from './hub/tool-answer.ts';
import type { Toolset } from './hub/toolset.ts';
import { openDocumentHub } from './open-document-hub.ts';

const POWERPOINT: DriverDescriptor = { type: 'PowerPoint', version: '1', profile: 'presentation', capabilities: [] };
const WORD: DriverDescriptor = { ...POWERPOINT, type: 'Word', profile: 'document' };
const SILENT = { request: async () => null };

interface HubSettings extends Pick<DocumentHubDeps, 'toolsets' | 'whyUnreachable'> {
  readonly documentsOn: boolean;
}

/**
 * `documentsOn` is taken out of the settings because the hub wants a function there, not a
 * boolean. The rest is spread last, so a test's own `toolsets` or `whyUnreachable` replaces the
 * default.
 */
async function openHub({ documentsOn = false, ...others }: Partial<HubSettings> = {}) {
  const registry = createDocumentRegistry(HUB_POLICY);
  const log: (LogFields & { readonly message: string })[] = [];
  const note = (message: string, fields?: LogFields) => void log.push({ message, ...fields });
  const logger = { info: note, warn: note, error: note };
  const whyUnreachable = async () => null;
  const deps = { registry, documentsOn: async () => documentsOn, whyUnreachable, logger };
  const hub = createDocumentHub({ ...deps, ...others });
  return { registry, hub, log, ...(await serve(hub)) };
}

async function serve(hub: DocumentHub) {
  const server = createServer((request, response) => void hub.handle(request, response));
  // Port 0 lets the system choose a free one, so tests can run side by side.
  await once(server.listen(0, '127.0.0.1'), 'listening');
  onTestFinished(() => {
    // `close` alone waits for open connections, and a client's notice stream would stay open.
    server.closeAllConnections();
    server.close();
  });
  const address = new URL(`http://127.0.0.1:${(server.address() as AddressInfo).port}`);
  const connect = async () => {
    const engine = new Client({ name: 'engine', version: '1' });
    const changed = vi.fn();
    engine.setNotificationHandler(ToolListChangedNotificationSchema, changed);
    // Once connected, the client opens a GET stream of its own accord; the notices that `changed`
    // counts arrive over it.
    await engine.connect(new StreamableHTTPClientTransport(address));
    onTestFinished(() => engine.close());
    const tools = async () => (await engine.listTools()).tools.map(({ name }) => name);
    return { engine, changed, tools };
  };
  return { connect, cutStreams: () => server.closeAllConnections() };
}

test('the engine hears of each program that comes or goes, and on every new stream, as it may have missed one', async () => {
  const { registry, hub, connect, cutStreams } = await openHub();
  const { changed, tools } = await connect();
  expect(await tools()).toEqual([]);
  // Nothing has changed yet: this first notice comes from the opening of the stream itself. Later
  // counts start from 1.
  await vi.waitFor(() => expect(changed).toHaveBeenCalledTimes(1));

  const driver = registry.attach(POWERPOINT, SILENT);
  await vi.waitFor(() => expect(changed).toHaveBeenCalledTimes(2));
  expect(await tools()).toEqual(['presentation_status']);
  expect(hub.offeredTools().map(({ name }) => name)).toEqual(['presentation_status']);
  // The same tools from a second one are no news.
  registry.attach(POWERPOINT, SILENT);

  // Word comes and one PowerPoint goes while the client has no stream, so those notices are lost.
  // The count still rises from 2 to 3, through the single notice that a new stream brings.
  cutStreams();
  registry.attach(WORD, SILENT);
  registry.detach(driver);
  // The client waits a moment before it opens a stream again, so the usual second of `waitFor`
  // could be too short.
  await vi.waitFor(() => expect(changed).toHaveBeenCalledTimes(3), 5000);
  // The second PowerPoint is still attached, so its tool stays in the list although the first one
  // left.
  expect(await tools()).toEqual(expect.arrayContaining(['document_status', 'presentation_status']));
});

test("Word's tools are there without Word where they are switched on, and answer what no other program knows", async () => {
  const { connect, log } = await openHub({ documentsOn: true });
  const { engine, tools } = await connect();
  expect(await tools()).toContain('document_status');
  // No toolset knows `draw`, so the call falls to Word's, which refuses it by name.
  const { content, isError } = await engine.callTool({ name: 'draw', arguments: { documentId: 'doc-7' } });
  expect({ content, isError }).toEqual({
    content: [{ type: 'text', text: 'unknown_tool: draw is not a document tool.' }],
    isError: true,
  });
  // The registry cannot locate doc-7, so the log says 'unknown' in its place and has no driverId.
  // The code is what stands before the colon in the answer.
  expect(log).toContainEqual({
    message: 'Document tool failed',
    tool: 'draw',
    documentId: 'unknown',
    code: 'unknown_tool',
    ms: expect.any(Number),
  });
});

test('a program without a driver needs no hub that drivers can reach, and its switch is told at once', async () => {
  let isOn = false;
  let given: AbortSignal | undefined;
  const blender: Toolset = {
    names: new Set(['blender_status', 'blender_wait']),
    // Read anew whenever the hub describes its tools, so flipping `isOn` alone changes nothing
    // until the hub is told.
    offered: () => (isOn ? [{ name: 'blender_status', inputSchema: { type: 'object' } }] : []),
    async answer(name, _, { signal }) {
      given = signal;
      // Never settles, so the call can end only from outside.
      if (name === 'blender_wait') await new Promise(() => {});
      return textAnswer('connected');
    },
  };
  // EEXIST would turn away every call meant for a driver; the answer 'connected' below shows that
  // toolsets handed in are asked before that check.
  const { hub, connect, cutStreams } = await openHub({ toolsets: [blender], whyUnreachable: async () => 'EEXIST' });
  const { engine, changed, tools } = await connect();
  expect(await tools()).toEqual([]);
  await vi.waitFor(() => expect(changed).toHaveBeenCalledTimes(1));
  isOn = true;
  // No driver came or went, so the registry reports nothing; this call is what makes the hub
  // compare its list again.
  await hub.noteSwitch();
  await vi.waitFor(() => expect(changed).toHaveBeenCalledTimes(2));
  expect(await tools()).toEqual(['blender_status']);
  expect(await engine.callTool({ name: 'blender_status' })).toEqual(textAnswer('connected'));

  // The status call above has left its signal here. Cleared, the variable tells when the waiting
  // call has arrived.
  given = undefined;
  engine.callTool({ name: 'blender_wait' }).catch(() => {});
  await vi.waitFor(() => expect(given).toBeDefined());
  cutStreams();
  // The closed response makes the hub close that request's server, and this aborts the signal the
  // toolset was given.
  await vi.waitFor(() => expect(given?.aborted).toBe(true));
});

test('while nothing can connect the model hears why, not how to connect, and its next call tries again', async () => {
  const dataFolder = temporaryFolder();
  const inTheWay = join(dataFolder, 'hub');
  // A plain file now occupies the path `hub`, and the status is expected to name EEXIST as the
  // reason.
  writeFileSync(inTheWay, '');
  const documents = openDocumentHub({ dataFolder, version: '1', documentsOn: async () => true });
  onTestFinished(documents.stopListening);
  const { engine } = await (await serve(documents.hub)).connect();
  const status = async () => JSON.stringify((await engine.callTool({ name: 'document_status' })).content);
  expect(await status()).toMatch(/editor_not_connected: .*EEXIST.* «Подключиться» does not help/);
  // The hub and the client stay the same: with the file gone, the next call alone must bring the
  // usual advice.
  rmSync(inTheWay);
  expect(await status()).toContain('Ask the person to open the document in Word and press «Подключиться»');
});
