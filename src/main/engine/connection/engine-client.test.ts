/*
 * Runs `EngineClient` against a real HTTP server on the loopback address, shared by all tests.
 * Each test sets `answer` to decide what the server does with the next requests, so the tests
 * depend on running one after another.
 */
import { once } from 'node:events';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { setTimeout as pause } from 'node:timers/promises';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { EngineClient } from './engine-client.ts';

let answer: (request: IncomingMessage, response: ServerResponse) => unknown;
/**
 * The arrow looks `answer` up at each request; passing `answer` itself would hand over undefined
 * here.
 */
const server = createServer((request, response) => answer(request, response));
let client: EngineClient;

beforeAll(async () => {
  // Port 0 lets the system choose a free one, which is known only after `listening`.
  await once(server.listen(0, '127.0.0.1'), 'listening');
  client = new EngineClient(`http://127.0.0.1:${(server.address() as AddressInfo).port}`, 'secret');
});
afterAll(() => {
  server.closeAllConnections();
  server.close();
});

test('sends what it is given, as the engine expects it', async () => {
  answer = async (request, response) => {
    const { method, url, headers } = request;
    const body = Buffer.concat(await request.toArray()).toString();
    response.end(JSON.stringify({ method, url, authorization: headers.authorization, body }));
  };
  for (const method of ['POST', 'DELETE'] as const) {
    // The path already carries a `directory`, which the one in `query` must replace and not join.
    const request = { method, path: '/a?directory=old', query: { directory: '/мои дела' }, body: { text: 'привет' } };
    expect(await client.request(request)).toEqual({
      status: 200,
      body: {
        method,
        url: `/a?${new URLSearchParams({ directory: '/мои дела' })}`,
        authorization: `Basic ${btoa('opencode:secret')}`,
        body: '{"text":"привет"}',
      },
    });
  }
});

// An empty body and a JSON `null` both come out as undefined, and text that is no JSON stays text.
test.each([
  [204, '', undefined],
  [404, 'not here', 'not here'],
  [500, '[1]', [1]],
  [200, 'null', undefined],
])('gives every answer as it is: %i %s', async (status, sent, body) => {
  answer = (_, response) => response.writeHead(status).end(sent);
  expect(await client.request({ method: 'GET', path: '/' })).toEqual({ status, body });
});

test('waits as long as the caller says, whether an answer has begun or not', async () => {
  answer = async (_, response) => {
    // Longer than a connection without a request is kept.
    await pause(1200);
    response.end('late');
  };
  expect(await client.request({ method: 'GET', path: '/' })).toEqual({ status: 200, body: 'late' });
  for (const begun of [false, true]) {
    // Neither case ends the response. With `false` not even the headers arrive; with `true` they
    // do, and the time runs out while the body is being read.
    answer = (_, response) => begun && response.write('begun');
    await expect(client.request({ method: 'GET', path: '/', timeoutMs: 100 })).rejects.toThrow(
      'The engine did not answer within 100 ms',
    );
  }
});

// `request` takes each status as a reply, so this rejection has to come from `openAnswer`.
test('follows no redirect', async () => {
  answer = (_, response) => response.writeHead(307, { location: '/elsewhere' }).end();
  await expect(client.request({ method: 'GET', path: '/' })).rejects.toThrow('redirect');
});

// Only a 200 with a version in text form gives a health, and `healthy` must be exactly `true`:
// `'yes'` yields false, not null.
test.each([
  [200, { healthy: true, version: '1.18.4' }, { healthy: true, version: '1.18.4' }],
  [200, { healthy: 'yes', version: '1.18.4' }, { healthy: false, version: '1.18.4' }],
  [200, { healthy: true }, null],
  [503, { healthy: true, version: '1.18.4' }, null],
])('reads the health of an engine that answers %i %o', async (status, body, health) => {
  answer = (_, response) => response.writeHead(status).end(JSON.stringify(body));
  expect(await client.health(1000)).toEqual(health);
});

test('an engine that can not be reached has no health', async () => {
  // Nothing is expected to listen on port 1, so the connection fails and `health` turns the error
  // into null.
  expect(await new EngineClient('http://127.0.0.1:1', 'secret').health(1000)).toBeNull();
});
