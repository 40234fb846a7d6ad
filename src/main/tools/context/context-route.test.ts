/*
 * Posts reports to a real loopback endpoint that serves only the context route, and reads the
 * outcome from a store without a file, so nothing touches the disk. The accepted reports go one
 * after another, since each changes the entry that the last one left. The refused ones follow and
 * show their status alone.
 */
import { expect, onTestFinished, test } from 'vitest';
import { TOKEN_SECRET_HEADER } from '../../loopback/loopback-endpoint.ts';
import { startTokenEndpoint } from '../endpoint/start-token-endpoint.ts';
import { createContextBreakdownStore } from './context-breakdown-store.ts';
import { createContextRoute } from './context-route.ts';

test('the reports of the plugin reach the store, and those that do not fit are refused', async () => {
  const store = createContextBreakdownStore({});
  const endpoint = await startTokenEndpoint({
    context: createContextRoute(store),
    getToken: () => null,
    gatewayUrl: 'http://127.0.0.1:9/',
  });
  onTestFinished(() => endpoint.close());
  const report = async (body: unknown) => {
    const headers = { [TOKEN_SECRET_HEADER]: endpoint.browserSecret };
    const answer = await fetch(endpoint.contextUrl, { method: 'POST', headers, body: JSON.stringify(body) });
    return [answer.status, await answer.text()];
  };
  // Each name has 600 characters, above the 512 that the schema keeps, so it is shortened rather
  // than refused.
  const skills = [{ name: 'н'.repeat(600), tokens: 0.5 }];
  const sizes = { systemTools: 1, rules: 2, connectorInstructions: 3, messages: 4, skills, files: [] };
  const snapshot = { kind: 'snapshot', sessionID: 'chat', ...sizes };

  expect(await report(snapshot)).toEqual([200, '']);
  expect(await report({ kind: 'answer', sessionID: 'chat', tokens: 6 })).toEqual([200, '']);
  expect(await report({ kind: 'summary', sessionID: 'chat', tokens: 7 })).toEqual([200, '']);
  // Messages are the snapshot's 4 plus the answer's 6, and `foundBySearch` comes from the schema's
  // default. The summary leaves the estimate as it was until another answer comes.
  const kept = { ...sizes, messages: 10, skills: [{ name: 'н'.repeat(512), tokens: 0.5 }], foundBySearch: 0 };
  expect(store.read('chat')).toEqual({
    estimate: { ...kept, connectorTools: [] },
    compaction: { summaryTokens: 7 },
  });

  const unreadable = [
    { ...snapshot, messages: '4' },
    { ...snapshot, rules: -1 },
    { ...snapshot, files: [{ name: 'a' }] },
    { ...snapshot, sessionID: 'c'.repeat(257) },
    { kind: 'answer', sessionID: 'chat' },
    { kind: 'other', sessionID: 'chat', tokens: 1 },
  ];
  expect(await Promise.all(unreadable.map(report))).toEqual(unreadable.map(() => [400, '']));
  // The filler alone is as long as the limit, so the fields around it push the body over.
  expect(await report({ ...snapshot, more: 'a'.repeat(262_144) })).toEqual([413, '']);
});
