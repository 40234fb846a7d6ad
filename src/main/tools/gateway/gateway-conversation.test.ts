/*
 * Runs a real MCP client against the token endpoint, with a test server behind it. One connection
 * lives through a list that comes too late, the notification that follows it, and a second
 * sign-in.
 */
import { Client } from '@modelcontextprotocol/sdk/client/index.js';
import { StreamableHTTPClientTransport } from '@modelcontextprotocol/sdk/client/streamableHttp.js';
import { ToolListChangedNotificationSchema } from '@modelcontextprotocol/sdk/types.js';
import { expect, onTestFinished, test, vi } from 'vitest';
import { TOKEN_SECRET_HEADER } from '../../loopback/loopback-endpoint.ts';
import { startTestBox } from '../../server/test-box.ts';
import { startTokenEndpoint } from '../endpoint/start-token-endpoint.ts';

test('an engine keeps its connectors while the server is slow and the session changes', async () => {
  const { box, signIn } = await startTestBox({ examples: true });
  let session = await signIn();
  const { mcpUrl, mcpSecret, close } = await startTokenEndpoint({
    // Reads the variable at each call, so the sign-in further down takes effect without a new
    // connection.
    getToken: () => session.getToken(),
    gatewayUrl: `${box.origin}/v1/mcp`,
    toolsListDeadlineMs: 100,
  });
  onTestFinished(close);
  const engine = new Client({ name: 'engine', version: '1' });
  onTestFinished(() => engine.close());
  const listChanged = vi.fn();
  engine.setNotificationHandler(ToolListChangedNotificationSchema, listChanged);
  const headers = { [TOKEN_SECRET_HEADER]: mcpSecret };
  await engine.connect(new StreamableHTTPClientTransport(new URL(mcpUrl), { requestInit: { headers } }));

  // The list takes 300 ms against a deadline of 100 ms. No earlier list is known, so the engine
  // first gets an empty one, and the late arrival must then be announced.
  const mend = box.fail('POST /v1/mcp#tools/list', { delayMs: 300 });
  expect((await engine.listTools()).tools).toEqual([]);
  await vi.waitFor(() => expect(listChanged).toHaveBeenCalledTimes(1));
  mend();
  expect((await engine.listTools()).tools.map(({ name }) => name)).toContain('directory-list_absences');

  session = await signIn();
  const call = { name: 'directory-list_absences', arguments: { date: '2026-03-05' } };
  // The client still has its old connection, but the call has to go out with the new session's
  // token.
  expect((await engine.callTool(call)).isError).toBeFalsy();
});
