/*
 * Runs the tool servers against a real HTTP server in the same process, which keeps one MCP
 * session per connection. `serveTools` starts that server and `connect` builds the client side on
 * its port; the tests then check names, permission, failures, a changed list and recovery after a
 * restart. Both helpers register their own cleanup, so a test closes a server only when the loss
 * itself matters.
 */
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { setTimeout as pause } from 'node:timers/promises';
import { McpServer } from '@modelcontextprotocol/sdk/server/mcp.js';
import { StreamableHTTPServerTransport } from '@modelcontextprotocol/sdk/server/streamableHttp.js';
import type { Transport } from '@modelcontextprotocol/sdk/shared/transport.js';
import { expect, onTestFinished, test, vi } from 'vitest';
import { z } from 'zod';
import type { ToolCall } from '../tools/engine-tool.ts';
import { connectToolServers } from './tool-servers.ts';

/**
 * In lower case, because Node gives the names of incoming headers that way and `answer` looks this
 * one up.
 */
const SECRET = 'x-secret';

/** Forgets its connections when it is started again, as a real one does. */
async function serveTools(port = 0) {
  // Empty at every start, so an id given out by an earlier server on the same port is unknown
  // here.
  const sessions = new Map<string, StreamableHTTPServerTransport>();
  const servers: McpServer[] = [];
  const greet = async () => {
    const server = new McpServer({ name: 'test', version: '1' }, { instructions: 'Ask for rates.' });
    server.registerTool('rate', { inputSchema: { currency: z.string() } }, async ({ currency }) => {
      // One second outlasts the 300 ms limit that the first test sets, so that call times out.
      if (currency === 'slow') await pause(1000);
      const isError = currency === 'none';
      return {
        isError,
        content: [{ type: 'text', text: isError ? 'connector_not_connected: rates' : `${currency} 90` }],
      };
    });
    const transport: StreamableHTTPServerTransport = new StreamableHTTPServerTransport({
      sessionIdGenerator: () => `${Math.random()}`,
      // The id exists only once the greeting is handled; filing the transport under it lets later
      // requests find their session.
      onsessioninitialized: (id) => void sessions.set(id, transport),
    });
    servers.push(server);
    await server.connect(transport as Transport);
    return transport;
  };
  const answer = async (request: IncomingMessage, response: ServerResponse) => {
    // Requests without the configured header get 403, so a passing test also shows that the header
    // is sent.
    if (request.headers[SECRET] !== 'open') return response.writeHead(403).end();
    const id = request.headers['mcp-session-id'];
    // No id means a new client, which gets a session of its own. An unknown id gets the 404 that
    // makes the tool server connect anew.
    const session = typeof id === 'string' ? sessions.get(id) : await greet();
    return session ? session.handleRequest(request, response) : response.writeHead(404).end();
  };
  const http = createServer((request, response) => void answer(request, response));
  // Port 0 lets the system pick a free one; a given port brings a server back at the same address.
  await new Promise<void>((listening) => http.listen(port, '127.0.0.1', listening));
  const close = () => {
    // `http.close` waits for open connections, and the long stream for notices would hold it up.
    http.closeAllConnections();
    return new Promise((closed) => http.close(closed));
  };
  onTestFinished(() => void close());
  return { port: (http.address() as AddressInfo).port, servers, close };
}

async function connect(port: number, timeoutMs = 5000) {
  const url = `http://127.0.0.1:${port}/mcp`;
  const server = { name: 'box', url, headers: { [SECRET]: 'open' }, timeoutMs };
  const toolServers = await connectToolServers({ configuration: { toolServers: [server] } });
  onTestFinished(() => toolServers.dispose());
  const names = () => toolServers.tools().map(({ id }) => id);
  const ask = vi.fn();
  const call = { ask, abort: new AbortController().signal } as unknown as ToolCall;
  const rate = (currency: string) => toolServers.tools()[0]!.execute({ currency }, call);
  return { toolServers, names, ask, rate };
}

test("a server's tools are asked about and called under its name", async () => {
  const { port, servers } = await serveTools();
  const { toolServers, names, ask, rate } = await connect(port, 300);
  expect(names()).toEqual(['box_rate']);
  expect(toolServers.instructions()).toEqual([{ server: 'box', text: 'Ask for rates.' }]);
  expect(await rate('usd')).toEqual({ output: 'usd 90' });
  expect(ask).toHaveBeenCalledWith(expect.objectContaining({ permission: 'box_rate' }));
  // The anchors make sure that the server's words arrive alone, without added advice.
  await expect(rate('none')).rejects.toThrow(/^connector_not_connected: rates$/);
  await expect(rate('slow')).rejects.toThrow('box_rate timed out');

  servers[0]!.registerTool('more', {}, () => ({ content: [] }));
  await vi.waitFor(() => {
    // Lost as long as the stream for notices isn't open.
    servers[0]!.sendToolListChanged();
    expect(names()).toEqual(['box_rate', 'box_more']);
  });
});

test('a server that is gone offers nothing, and one that is back is used again', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  onTestFinished(() => void vi.restoreAllMocks());
  const before = await serveTools();
  const { toolServers, names, rate } = await connect(before.port);
  await before.close();
  // The transport fails here, which is no lost session: nothing reconnects, and the old connection
  // stays with its old id.
  await expect(rate('usd')).rejects.toThrow('could not be reached');

  const after = await serveTools(before.port);
  // The new server doesn't know that old id and answers 404, so this one call covers the reconnect
  // and the second try.
  expect(await rate('eur')).toEqual({ output: 'eur 90' });
  await after.close();
  // True tells only that the name is configured; the server itself is down, as the empty list
  // shows.
  expect(await toolServers.connect('box')).toBe(true);
  expect(names()).toEqual([]);
  await serveTools(before.port);
  await toolServers.connect('box');
  expect(names()).toEqual(['box_rate']);
  expect(await toolServers.connect('another')).toBe(false);
});
