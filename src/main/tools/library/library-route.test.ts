/*
 * Sends real requests to a running endpoint to check what the route lets through to a tool, and
 * that a caller who hangs up is noticed.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { TOKEN_SECRET_HEADER } from '../../loopback/loopback-endpoint.ts';
import { startTokenEndpoint } from '../endpoint/start-token-endpoint.ts';
import { createLibraryRoute } from './library-route.ts';
import type { LibraryTool } from './library-tool.ts';

async function openRoute(tool: LibraryTool) {
  const endpoint = await startTokenEndpoint({
    library: createLibraryRoute(tool),
    getToken: () => null,
    gatewayUrl: 'http://127.0.0.1:9/',
  });
  onTestFinished(() => endpoint.close());
  const headers = { [TOKEN_SECRET_HEADER]: endpoint.browserSecret };
  return (call: unknown, signal?: AbortSignal) =>
    fetch(endpoint.libraryUrl, { method: 'POST', headers, body: JSON.stringify(call), ...(signal && { signal }) });
}

const CALL = { sessionID: 'chat', tool: 'files_read', args: {} };

// Each row breaks one rule of the schema: an unknown step, a text for a boolean, an empty
// directory, a list for args, no args at all, and a name of 65 characters where 64 are allowed.
test.each([
  { ...CALL, step: 'peek' },
  { ...CALL, asked: 'yes' },
  { ...CALL, directory: '' },
  { ...CALL, args: [] },
  { sessionID: 'chat', tool: 'files_read' },
  { ...CALL, tool: 'x'.repeat(65) },
])('a call such as %o reaches no tool', async (call) => {
  const tool = vi.fn<LibraryTool>();
  const answer = await (await openRoute(tool))(call);
  expect([answer.status, await answer.json()]).toEqual([400, { error: 'invalid_library_call' }]);
  expect(tool).not.toHaveBeenCalled();
});

test('a tool hears when the engine waits no longer', async () => {
  const engine = new AbortController();
  const post = await openRoute(async ({ signal }) => {
    // Aborting from within the tool makes sure that the request has arrived before the caller
    // gives up.
    engine.abort();
    await vi.waitUntil(() => signal.aborted);
    heard();
    return { output: '' };
  });
  let heard = () => {};
  const stopped = new Promise<void>((resolve) => {
    heard = resolve;
  });
  await expect(post(CALL, engine.signal)).rejects.toThrow();
  // The fetch fails at once on the caller's side, so only this wait proves that the tool's signal
  // was aborted as well.
  await stopped;
});
