/*
 * Sends bodies around and far above a limit to a real local server and compares the statuses.
 */
import { expect, onTestFinished, test } from 'vitest';
import { startLocalServer } from './local-server.ts';

test('whoever sends too much is told so, however long they go on sending', async () => {
  const server = await startLocalServer({
    port: 0,
    bodyLimitBytes: 1000,
    routes: { 'POST /': () => ({ status: 204 }) },
  });
  onTestFinished(() => server.close());
  // The JSON quotes add two bytes, so the body has exactly the size asked for.
  const statusOf = async (bytes: number) =>
    (await fetch(server.origin, { method: 'POST', body: JSON.stringify('x'.repeat(bytes - 2)) })).status;
  expect([await statusOf(1000), await statusOf(1001), await statusOf(20_000_000)]).toEqual([204, 413, 413]);
});
