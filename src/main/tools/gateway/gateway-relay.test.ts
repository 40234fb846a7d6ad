/*
 * Tests the relay over real HTTP, between `fetch` in the engine's place and a small server in the
 * gateway's. `relayTo` starts both ends and collects what the endpoint reports through its
 * callbacks, so a test can compare the answer the engine got with the refusals, lists and log
 * entries behind it. Tests change `session.token` or the server's behaviour between requests to
 * move from one case to the next.
 */
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { text } from 'node:stream/consumers';
import { setTimeout as pause } from 'node:timers/promises';
import { expect, onTestFinished, test } from 'vitest';
import type { LogFields } from '../../log/logger.ts';
import { TOKEN_SECRET_HEADER } from '../../loopback/loopback-endpoint.ts';
import { startTokenEndpoint } from '../endpoint/start-token-endpoint.ts';

const TOOLS_LIST = { jsonrpc: '2.0', id: 7, method: 'tools/list' };
const CHANGED = 'event: message\ndata: {"jsonrpc":"2.0","method":"notifications/tools/list_changed"}\n\n';

type Answer = (request: IncomingMessage, response: ServerResponse, body: string) => void | Promise<void>;

/** The relay as the engine reaches it, before a server that answers as the test says; a busy machine isn’t late. */
async function relayTo(answer: Answer, toolsListDeadlineMs = 5000) {
  // The body is read to its end first, so `answer` can choose by its text.
  const server = createServer(
    (request, response) => void text(request).then((body) => answer(request, response, body)),
  );
  await new Promise<void>((listening) => server.listen(0, '127.0.0.1', listening));
  // `close` alone would wait for open event streams, so their connections are cut as well.
  const stop = () => void server.close().closeAllConnections();
  onTestFinished(stop);

  // Mutable on purpose: `getToken` reads it at each call, so a test can change the session or end
  // it with null.
  const session = { token: 'token-1' as string | null };
  const refusals: string[] = [];
  const offered: unknown[] = [];
  const served: boolean[] = [];
  const logged: [string, LogFields | undefined][] = [];
  const note = (message: string, fields?: LogFields) => void logged.push([message, fields]);
  const { mcpUrl, mcpSecret, close } = await startTokenEndpoint({
    getToken: () => session.token,
    gatewayUrl: `http://127.0.0.1:${(server.address() as AddressInfo).port}/v1/mcp`,
    clientVersion: '1.2.3',
    toolsListDeadlineMs,
    onToolsList: (tools) => offered.push(tools),
    onServed: (isServed) => served.push(isServed),
    onRefusal: (reason) => refusals.push(reason),
    log: { info: note, warn: note, error: note },
  });
  onTestFinished(close);
  // With `redirect: 'manual'` a 302 from the relay is seen as it is, not followed.
  const ask = (init: RequestInit = {}) =>
    fetch(mcpUrl, { redirect: 'manual', ...init, headers: { [TOKEN_SECRET_HEADER]: mcpSecret, ...init.headers } });
  const post = (message: unknown) => ask({ method: 'POST', body: JSON.stringify(message) });
  return { ask, post, session, refusals, offered, served, logged, stop };
}

function json(response: ServerResponse, body: unknown): void {
  response.writeHead(200, { 'content-type': 'application/json' }).end(JSON.stringify(body));
}

/**
 * The id is that of `TOOLS_LIST`, so an answer made up by the relay can be compared with one from
 * the server.
 */
const listOf = (...names: readonly string[]) => ({
  jsonrpc: '2.0',
  id: 7,
  result: { tools: names.map((name) => ({ name })) },
});

test('a request goes on with the token of the moment, and neither side learns more than it should', async () => {
  const seen: unknown[] = [];
  const { ask, session } = await relayTo(({ method, url, headers }, response, body) => {
    // `host` and `connection` belong to the single connection and are blanked, the first because
    // its port differs from run to run.
    seen.push([method, url, body, { ...headers, host: '', connection: '' }]);
    response
      .writeHead(302, { location: 'https://elsewhere.example', 'mcp-session-id': 's', 'x-inner': 'yes' })
      .end('no');
  });
  // `x-own` must not get through, and `authorization` must give way to the session's token.
  const headers = {
    'content-type': 'application/json',
    'mcp-session-id': 's',
    'x-own': 'yes',
    authorization: 'Basic x',
  };
  const answer = await ask({ method: 'POST', body: '{"id":1}', headers });
  session.token = 'token-2';
  await ask({ method: 'DELETE' });

  expect([answer.status, answer.headers.get('location'), answer.headers.get('x-inner'), await answer.text()]).toEqual([
    302,
    null,
    null,
    'no',
  ]);
  expect(answer.headers.get('mcp-session-id')).toBe('s');
  const common = {
    accept: '*/*',
    'accept-language': '*',
    host: '',
    connection: '',
    'x-orvanta-client-version': '1.2.3',
  };
  const first = { ...common, 'content-type': 'application/json', 'mcp-session-id': 's', 'content-length': '8' };
  expect(seen).toEqual([
    ['POST', '/v1/mcp', '{"id":1}', { ...first, authorization: 'Bearer token-1' }],
    ['DELETE', '/v1/mcp', '', { ...common, authorization: 'Bearer token-2' }],
  ]);
});

test('a refusal gives the engine a reason and the log a text without the token', async () => {
  const { post, session, refusals, stop } = await relayTo((_, response, body) => {
    // The connection breaks after the status and half of the body are out. An ordinary answer is
    // passed on as it comes, so the engine has 200 and `half` already. A list of tools is
    // collected whole first, so it can still become a 503.
    if (body.includes('broken')) response.writeHead(200).write('half', () => response.destroy());
    else response.writeHead(401).end('who?');
  });
  const refused = async (message: unknown) => {
    const answer = await post(message);
    return [answer.status, await answer.text()];
  };
  const unavailable = (reason: string) => [503, JSON.stringify({ error: 'gateway_unavailable', reason })];

  expect(await refused({ id: 1 })).toEqual(unavailable('box_refused_session'));
  expect(await refused(TOOLS_LIST)).toEqual(unavailable('box_refused_session'));
  // The token is made equal to a word of the expected fault, which shows that the text is searched
  // for it: `aborted` is logged as `<redacted>`. `ECONNREFUSED` below does the same for a refused
  // connection.
  session.token = 'aborted';
  expect(await refused({ id: 'broken' })).toEqual([200, 'half']);
  expect(await refused({ ...TOOLS_LIST, id: 'broken' })).toEqual(unavailable('stream_broken'));
  // Nothing listens on the port from here on, so the next request can't connect.
  stop();
  session.token = 'ECONNREFUSED';
  expect(await refused({ id: 1 })).toEqual(unavailable('box_unreachable'));
  session.token = null;
  expect(await refused({ id: 1 })).toEqual(unavailable('no_session'));
  expect(refusals).toEqual([
    'box_refused_session',
    'box_refused_session',
    'stream_broken: <redacted>',
    'stream_broken: <redacted>',
    expect.stringMatching(/^box_unreachable: connect <redacted> 127/),
    'no_session',
  ]);
});

test('a slow list of tools is answered from the last known one, and a change is told afterwards', async () => {
  const deadlineMs = 300;
  let tools = ['one'];
  let delayMs = 0;
  const { ask, post, session, offered, served, logged } = await relayTo(async ({ method }, response) => {
    if (method === 'GET') {
      // An event that never ends: the relay holds it back, so a reader of the stream gets the
      // notices alone.
      response.writeHead(200, { 'content-type': 'text/event-stream' }).write('data: begins');
      return;
    }
    await pause(delayMs);
    json(response, listOf(...tools));
  }, deadlineMs);
  const list = async () => (await post(TOOLS_LIST)).json();
  const lateLists = () => logged.filter(([message]) => message.endsWith('arrived after its deadline'));
  const untilLate = (count: number) => expect.poll(() => lateLists().length).toBe(count);

  expect(await list()).toEqual(listOf('one'));
  // 350 ms against a deadline of 300 ms: from here each list comes late.
  delayMs = deadlineMs + 50;
  expect(await list()).toEqual(listOf('one'));
  // The server reads `tools` only after its pause. Without this wait the change below would get
  // into the answer still under way, which is meant to be the unchanged one.
  await untilLate(1);

  tools = ['one', 'two'];
  expect(await list()).toEqual(listOf('one'));
  await untilLate(2);
  // Nobody was there to be told: the next stream begins with it.
  const listen = async () => (await ask()).body!.pipeThrough(new TextDecoderStream()).getReader();
  // The notice kept from before goes to this stream alone. The second one gets its first notice
  // with the next change.
  const first = await listen();
  expect(await first.read()).toEqual({ done: false, value: CHANGED });
  const second = await listen();

  // Another session never gets the list of this one.
  session.token = 'token-2';
  // Nothing is known for the new token yet, so the answer is an empty list, not the two tools of
  // the session before.
  expect(await list()).toEqual(listOf());
  expect(served).toContain(false);
  await untilLate(3);
  expect([await first.read(), await second.read()]).toEqual(Array(2).fill({ done: false, value: CHANGED }));

  // The first late list equals the known one, the second adds `two`, and the third is the first
  // for its session.
  expect(lateLists().map(([, fields]) => fields?.changed)).toEqual([false, true, true]);
  // What was offered is what the engine was answered: one list in time, two from memory and the
  // empty one. The late arrivals aren't in it.
  expect(offered).toEqual([['one'], ['one'], ['one'], []].map((names) => listOf(...names).result.tools));
});

// The deadline is 10 ms and the server takes 100, so a request under the deadline couldn't get the
// server's echo. A later page, a batch and a message that merely mentions `tools/list` all have to
// wait for it.
test('only a first page has a deadline', async () => {
  const { post } = await relayTo(async (_, response, body) => {
    await pause(100);
    json(response, { heard: body });
  }, 10);
  const patient = [
    { ...TOOLS_LIST, params: { cursor: 'next' } },
    [TOOLS_LIST],
    { id: 1, params: { say: 'tools/list' } },
  ];
  const answers = await Promise.all(patient.map(async (message) => (await post(message)).json()));
  expect(answers).toEqual(patient.map((message) => ({ heard: JSON.stringify(message) })));
});

test('the server is let go when the engine hangs up, or has no use for the answer', async () => {
  const left: unknown[] = [];
  const { ask, post, refusals } = await relayTo(({ method }, response, body) => {
    response.on('close', () => left.push(method));
    // The status alone settles a 401. The body never ends, so the relay has to drop the connection
    // for `close` to be seen here.
    if (body.includes('tools/list')) response.writeHead(401).write('and it never ends');
    if (method === 'GET') response.writeHead(200, { 'content-type': 'text/event-stream' }).write('data: 1\n\n');
  });
  const stream = await ask();
  await stream.body?.cancel();
  await expect.poll(() => left).toEqual(['GET']);
  // An engine that closes its event stream is no refusal.
  expect(refusals).toEqual([]);

  // The server never answers this one, so the engine gives up after 50 ms, before any answer has
  // begun. Unlike the closed stream, that is reported.
  await expect(ask({ method: 'POST', body: '{}', signal: AbortSignal.timeout(50) })).rejects.toThrow();
  await expect.poll(() => left).toEqual(['GET', 'POST']);
  expect((await post(TOOLS_LIST)).status).toBe(503);
  await expect.poll(() => left).toEqual(['GET', 'POST', 'POST']);
  expect(refusals).toEqual(['box_unreachable: The engine hung up', 'box_refused_session']);
});
