/*
 * Starts real endpoints on ports of their own and checks them from outside: which secret opens
 * which path, what a refused caller can learn, how faults are answered and logged, and what
 * happens to open streams and broken requests. Most tests go through `start`, which closes the
 * endpoint afterwards, and `ask`, which sends one request and reads the whole answer. The last
 * test writes to a raw socket instead, since it needs input that an HTTP client wouldn't send.
 */
import { once } from 'node:events';
import { type IncomingHttpHeaders, request } from 'node:http';
import { connect } from 'node:net';
import { text } from 'node:stream/consumers';
import { expect, onTestFinished, test } from 'vitest';
import {
  answerJson,
  type LoopbackEndpoint,
  type Route,
  TOKEN_SECRET_HEADER,
} from '../../loopback/loopback-endpoint.ts';
import { createTestLog } from '../../server/test-log.ts';
import { startTokenEndpoint, type TokenEndpointDeps } from './start-token-endpoint.ts';

const answers: Route = { handle: async (_, response) => answerJson(response, 200, { output: 'done' }) };
/**
 * The handler returns without ending the response, so the stream stays open until one side closes
 * the connection.
 */
const staysOpen: Route = {
  async handle(_, response) {
    response.writeHead(200, { 'content-type': 'text/event-stream' }).write(': open\n\n');
  },
};

async function start(deps: Partial<TokenEndpointDeps> = {}): Promise<LoopbackEndpoint> {
  const endpoint = await startTokenEndpoint({ getToken: () => 'token', gatewayUrl: 'http://127.0.0.1:9/', ...deps });
  onTestFinished(() => endpoint.close());
  return endpoint;
}

interface Asked {
  readonly method?: string;
  readonly headers?: Readonly<Record<string, string | string[]>>;
}

/**
 * A secret given as an array goes out as a repeated header, and the headers in `asked` are spread
 * last, so a test can replace `host`.
 */
async function ask(url: string, secret: string | string[], { method = 'GET', headers = {} }: Asked = {}) {
  const exchange = request(url, { method, headers: { [TOKEN_SECRET_HEADER]: secret, ...headers } }).end();
  const [answer] = await once(exchange, 'response');
  const { statusCode, headers: received } = answer as { statusCode: number; headers: IncomingHttpHeaders };
  return { status: statusCode, headers: received, body: await text(answer) };
}

test('a secret opens its own paths and no other, and none to a page', async () => {
  const endpoint = await start();
  const own = {
    secret: ['url'],
    mcpSecret: ['mcpUrl'],
    hubSecret: ['hubUrl'],
    browserSecret: ['browserUrl', 'artifactUrl', 'libraryUrl', 'kernelUrl', 'tasksUrl', 'contextUrl', 'skillsUrl'],
  } as const;
  const addresses = Object.values(own).flat();
  const openedBy = async (secret: keyof typeof own, asked?: Asked) => {
    const answers = await Promise.all(addresses.map((name) => ask(endpoint[name], endpoint[secret], asked)));
    // Any status but 403 counts as opened. Most of these paths have no route here and answer 404,
    // which still shows that the secret was accepted.
    return addresses.filter((_, place) => answers[place]?.status !== 403);
  };
  const fromPage = { headers: { origin: 'https://page.example' } };
  for (const secret of Object.keys(own) as (keyof typeof own)[]) {
    expect(await openedBy(secret)).toEqual(own[secret]);
    // The right secret doesn't help a request whose `Origin` is a foreign page's.
    expect(await openedBy(secret, fromPage)).toEqual([]);
  }
});

test('who may not ask does not learn which paths there are', async () => {
  const { url, mcpUrl, hubUrl, browserUrl, kernelUrl, ...endpoint } = await start({ browser: answers, hub: answers });
  const { secret, mcpSecret, hubSecret, browserSecret } = endpoint;
  const { origin, host } = new URL(url);
  const unknown = `${origin}/unknown`;
  // The first item is the expected status and the rest are the arguments of `ask`. An unknown path
  // gives 403 without a valid secret and 404 with one. The kernel has no route here, yet its own
  // origin still gets 403, because the door is checked before the route is looked up.
  const asks: readonly [status: number, url: string, secret: string | string[], Asked?][] = [
    [200, url, secret],
    [200, `${browserUrl}?tab=1`, browserSecret],
    [200, url, secret, { headers: { host: host.replace('127.0.0.1', 'localhost') } }],

    [403, unknown, ''],
    [403, browserUrl, `${browserSecret}0`],
    [403, browserUrl, [browserSecret, browserSecret]],
    [403, url, secret, { headers: { host: 'rebound.example' } }],
    [403, mcpUrl, mcpSecret, { headers: { origin: 'null' } }],
    [403, hubUrl, hubSecret, { headers: { origin } }],
    [403, browserUrl, browserSecret, { headers: { origin } }],
    [403, kernelUrl, browserSecret, { headers: { origin } }],

    [404, kernelUrl, browserSecret],
    [404, unknown, browserSecret],
    [405, url, secret, { method: 'POST' }],
  ];
  const statuses = await Promise.all(asks.map(async ([, ...asked]) => (await ask(...asked)).status));
  expect(statuses).toEqual(asks.map(([status]) => status));
});

test('what is too long for the server is refused before it has come', async () => {
  const refusals: string[] = [];
  const { mcpUrl, mcpSecret } = await start({ onRefusal: (text) => refusals.push(text) });
  const announcing = (bytes: number) => ({ method: 'POST', headers: { 'content-length': String(bytes) } });
  // The announced length is one byte over 32 MiB and no body follows, so the refusal can only rest
  // on the header.
  expect(await ask(mcpUrl, mcpSecret, announcing(32 * 1024 * 1024 + 1))).toMatchObject({ status: 413 });
  expect(refusals).toEqual(['body_too_large']);
});

test('the token is the one of the moment', async () => {
  // The getter closes over this variable, so the change below reaches an endpoint that is already
  // running.
  let token: string | null = 'first';
  const { url, secret } = await start({ getToken: () => token });
  const { headers, body } = await ask(url, secret);
  expect([headers['content-type'], headers['cache-control'], body]).toEqual([
    'application/json',
    'no-store',
    '{"token":"first"}',
  ]);
  token = null;
  // Having no token is a normal answer with status 200, not a fault.
  expect(await ask(url, secret)).toMatchObject({ status: 200, body: '{"token":null}' });
});

test('a fault answers 503, or ends what was begun, and is told without its words', async () => {
  const told: unknown[] = [];
  const fails: Route = { handle: () => Promise.reject(new TypeError('secret')) };
  const failsLate: Route = {
    async handle(_, response) {
      // Once the head is sent, the status can't change to 503, so the caller gets 200 and a body
      // that ends after `half`.
      response.writeHead(200).write('half');
      // A thrown string has no class to name, so the log says `unknown`.
      throw 'no error at all';
    },
  };
  const { browserUrl, libraryUrl, hubUrl, browserSecret, hubSecret } = await start({
    browser: fails,
    library: failsLate,
    hub: fails,
    onHubFailure: (text) => told.push(text),
    log: { info() {}, error() {}, warn: (message, fields) => told.push({ message, ...fields }) },
  });
  expect(await ask(browserUrl, browserSecret)).toMatchObject({ status: 503, body: '' });
  expect(await ask(libraryUrl, browserSecret)).toMatchObject({ status: 200, body: 'half' });
  expect(await ask(hubUrl, hubSecret)).toMatchObject({ status: 503 });
  // Only the class of an error is told, so the message `secret` appears nowhere. The hub's fault
  // goes to its own callback instead of the log.
  expect(told).toEqual([
    { message: 'Loopback plugin route failed', path: '/browser', error: 'TypeError' },
    { message: 'Loopback plugin route failed', path: '/library', error: 'unknown' },
    'hub_failed: TypeError',
  ]);
});

test('closing ends open event streams at once', async () => {
  const { logger, lines } = createTestLog();
  const { hubUrl, hubSecret, close } = await start({ hub: staysOpen, log: logger });
  const stream = request(hubUrl, { headers: { [TOKEN_SECRET_HEADER]: hubSecret } }).end();
  const [answer] = await once(stream, 'response');
  // The listener has to be in place before `close` cuts the stream, or the error would come with
  // nobody waiting for it.
  const cut = once(answer, 'error');
  await close();
  await cut;
  expect(lines).toEqual(['Loopback hub stream closed']);
  // Once closed, the port no longer listens, so a new request is refused at the connection.
  await expect(ask(hubUrl, hubSecret)).rejects.toThrow('ECONNREFUSED');
});

test('a broken request is answered, but never in the middle of an answer', async () => {
  const { hubUrl, hubSecret } = await start({ hub: staysOpen });
  const { port, host } = new URL(hubUrl);
  const talk = async (...messages: readonly string[]) => {
    const connection = connect(Number(port), '127.0.0.1');
    let heard = '';
    connection.setEncoding('utf8').on('data', (piece: string) => {
      heard += piece;
    });
    for (const [place, message] of messages.entries()) {
      // Each later message waits for data from the server, so the broken one arrives when the
      // answer has already begun.
      if (place > 0) await once(connection, 'data');
      connection.write(message);
    }
    // The promise settles only when the connection closes, so `heard` holds everything that the
    // server sent.
    await once(connection, 'close');
    return heard;
  };
  const closing = 'Connection: close\r\n\r\n';
  expect(await talk('broken\r\n\r\n')).toBe(`HTTP/1.1 400 Bad Request\r\n${closing}`);
  // A header of 100,000 characters is beyond what Node's parser takes by default, and this
  // overflow has a status of its own.
  expect(await talk(`GET / HTTP/1.1\r\nx-long: ${'a'.repeat(100_000)}\r\n\r\n`)).toBe(
    `HTTP/1.1 431 Request Header Fields Too Large\r\n${closing}`,
  );
  const opened = `GET /hub HTTP/1.1\r\nhost: ${host}\r\n${TOKEN_SECRET_HEADER}: ${hubSecret}\r\n\r\n`;
  // The open stream makes the server destroy the connection without writing a status line into the
  // events.
  expect(await talk(opened, 'broken\r\n\r\n')).not.toContain('400');
});
