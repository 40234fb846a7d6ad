/*
 * Runs the plugin call reader behind a plain HTTP server and checks what a sender hears: the
 * parsed call, or a status with or without an error code. The second test keeps to one connection,
 * to show that a refused body doesn't block the call after it.
 */
import { once } from 'node:events';
import { Agent, createServer, type IncomingMessage, request, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { expect, onTestFinished, test } from 'vitest';
import { z } from 'zod';
import { answerJson } from '../../loopback/loopback-endpoint.ts';
import { chatSessionIdSchema, readPluginCall } from './read-plugin-call.ts';

const RULES = { schema: z.object({ sessionID: chatSessionIdSchema }), limitBytes: 40, unreadable: 'invalid_call' };

async function listen(): Promise<string> {
  const answer = async (request: IncomingMessage, response: ServerResponse) => {
    const call = await readPluginCall(request, response, RULES);
    if (call) answerJson(response, 200, call);
  };
  const server = createServer((request, response) => void answer(request, response));
  await new Promise<void>((listening) => server.listen(0, '127.0.0.1', listening));
  // Closing alone would wait for requests still under way, such as the upload that never ends.
  onTestFinished(() => void server.close().closeAllConnections());
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
}

test('a call that is too long or does not fit hears so', async () => {
  const address = await listen();
  const post = async (body: string | ReadableStream, method = 'POST') => {
    const reply = await fetch(address, { method, body, duplex: 'half' });
    return [reply.status, await reply.text()];
  };
  // It sends 41 bytes and never closes, so an answer can only come if the reader stops at the
  // limit instead of waiting for the end.
  const unfinished = new ReadableStream({
    start: (stream) => stream.enqueue(new Uint8Array(RULES.limitBytes + 1)),
  });

  expect(await post('{"sessionID":"чат"}')).toEqual([200, '{"sessionID":"чат"}']);
  expect(await post('{"sessionID":""}')).toEqual([400, '{"error":"invalid_call"}']);
  expect(await post('{')).toEqual([400, '{"error":"invalid_call"}']);
  expect(await post('{}', 'PUT')).toEqual([405, '']);
  // The limit counts bytes: this text has 36 characters, but its 20 Cyrillic letters take two
  // bytes each, which makes 56.
  expect(await post(`{"sessionID":"${'я'.repeat(20)}"}`)).toEqual([413, '']);
  expect(await post(unfinished)).toEqual([413, '']);
});

test('after a call of unknown length that was too long, the connection takes the next one', async () => {
  const address = await listen();
  // With a single socket kept alive, the second call has to follow the first on the same
  // connection if that one survives.
  const agent = new Agent({ keepAlive: true, maxSockets: 1 });
  onTestFinished(() => agent.destroy());
  const post = async (...pieces: readonly string[]) => {
    const call = request(address, { agent, method: 'POST' });
    // Writing before `end` leaves the length unannounced, so the reader finds the excess only by
    // counting what arrives.
    for (const piece of pieces) call.write(piece);
    const [reply] = (await once(call.end(), 'response')) as [IncomingMessage];
    // The reply has to be read to its end before the agent can use the socket again.
    await once(reply.resume(), 'end');
    return reply.statusCode;
  };
  expect(await post('a'.repeat(1_000_000))).toBe(413);
  expect(await post('{"sessionID":', '"чат"}')).toBe(200);
});
