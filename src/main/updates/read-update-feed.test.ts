/*
 * Runs the feed reader against a real HTTP server on the loopback address. A test sets the shared
 * answer and then calls read; the server replies with that answer and keeps the request in asked,
 * where its path and headers can be checked. The tests share these variables, so they have to run
 * one after another.
 */
import { once } from 'node:events';
import { createServer, type IncomingMessage, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { readUpdateFeed } from './read-update-feed.ts';

let server: Server;
let origin: string;
let answer: { status: number; body?: string };
let asked: IncomingMessage;
beforeAll(async () => {
  server = createServer((request, response) => {
    asked = request;
    // The location header goes out with every status, so the 302 case has a target that the reader
    // must not follow.
    response.writeHead(answer.status, { location: '/elsewhere' }).end(answer.body);
  }).listen(0, '127.0.0.1');
  // Port 0 lets the system pick a free port, which is known only once the server listens.
  await once(server, 'listening');
  origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
});
afterAll(() => server.close());

const read = (platform: NodeJS.Platform = 'linux', address = origin) =>
  readUpdateFeed({ origin: address }, { version: '1.0.0', platform }, new AbortController().signal);
/**
 * One files entry for each link. The closing newline lets a test append another top-level key,
 * such as path.
 */
const feed = (...links: string[]) =>
  ['version: 1.2.0', 'files:', ...links.map((url) => `  - url: ${url}\n    size: 7`), ''].join('\n');

test('the offer names the folder of the release', async () => {
  const installer = 'https://files.example.org/1.2.0/Orvanta-Setup.exe?signed=1';
  // The path lacks the query of the first link: the query has to drop out of base but stay in
  // installer.
  answer = { status: 200, body: `${feed(installer)}path: https://files.example.org/1.2.0/Orvanta-Setup.exe\n` };
  expect(await read()).toEqual({
    kind: 'offered',
    offer: { version: '1.2.0', base: 'https://files.example.org/1.2.0/', installer },
  });
  expect([asked.url, asked.headers['x-orvanta-client-version']]).toEqual(['/v1/desktop/update/latest.yml', '1.0.0']);
  await read('darwin');
  expect(asked.url).toBe('/v1/desktop/update/latest-mac.yml');
});

/**
 * Bad links, an empty list of files and text that is no feed share this one reason.
 */
const UNREADABLE = 'the update feed is unreadable or points to a non-https or mixed-host location';
const file = 'https://files.example.org/a';
// The long feed is valid apart from its size, because the filling is a YAML comment.
test.each([
  ['another host', { status: 200, body: feed(file, 'https://elsewhere.example.org/a') }, UNREADABLE],
  ['another host as path', { status: 200, body: `${feed(file)}path: https://b.example.org/a` }, UNREADABLE],
  ['plain http', { status: 200, body: feed('http://files.example.org/a') }, UNREADABLE],
  ['a link that is none', { status: 200, body: feed('Orvanta.exe') }, UNREADABLE],
  ['no files', { status: 200, body: 'version: 1.2.0\nfiles: []' }, UNREADABLE],
  ['a page', { status: 200, body: '<html>' }, UNREADABLE],
  ['a long feed', { status: 200, body: `${feed(file)}#${'x'.repeat(65_536)}` }, 'the update feed is too large'],
  ['an old server', { status: 401 }, 'the server is older than the update endpoint'],
  ['a server without its storage', { status: 502 }, 'the release storage is unavailable'],
  ['a server in trouble', { status: 500 }, 'the server answered 500'],
  ['a redirect', { status: 302 }, 'unexpected redirect'],
])('takes no offer from %s', async (_, given, reason) => {
  answer = given;
  expect(await read()).toEqual({ kind: 'unavailable', reason });
});

test('tells no offer from no connection', async () => {
  answer = { status: 204 };
  expect(await read()).toEqual({ kind: 'none' });
  // The wording of a failed connection is left open; only its kind and the presence of a reason
  // count.
  expect(await read('linux', 'http://127.0.0.1:1')).toMatchObject({ kind: 'unavailable', reason: expect.any(String) });
});
