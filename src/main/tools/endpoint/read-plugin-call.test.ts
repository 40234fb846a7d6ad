import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { expect, onTestFinished, test } from 'vitest';
import { z } from 'zod';
import { answerJson } from './answer-json.ts';
import { chatSessionIdSchema, readPluginCall } from './read-plugin-call.ts';

const RULES = { schema: z.object({ sessionID: chatSessionIdSchema }), limitBytes: 40, unreadable: 'invalid_call' };

test('a call that is too long or does not fit hears so over the same connection', async () => {
  const answer = async (request: IncomingMessage, response: ServerResponse) => {
    const call = await readPluginCall(request, response, RULES);
    if (call) answerJson(response, 200, call);
  };
  const server = createServer((request, response) => void answer(request, response));
  await new Promise<void>((listening) => server.listen(0, '127.0.0.1', listening));
  onTestFinished(() => void server.close().closeAllConnections());
  const { port } = server.address() as AddressInfo;
  const post = async (body: string | ReadableStream, method = 'POST') => {
    const reply = await fetch(`http://127.0.0.1:${port}`, { method, body, duplex: 'half' });
    return [reply.status, await reply.text()];
  };
  const unfinished = new ReadableStream({
    start: (stream) => stream.enqueue(new Uint8Array(RULES.limitBytes + 1)),
  });

  expect(await post('{"sessionID":"чат"}')).toEqual([200, '{"sessionID":"чат"}']);
  expect(await post('{"sessionID":""}')).toEqual([400, '{"error":"invalid_call"}']);
  expect(await post('{')).toEqual([400, '{"error":"invalid_call"}']);
  expect(await post('{}', 'PUT')).toEqual([405, '']);
  expect(await post(`{"sessionID":"${'я'.repeat(20)}"}`)).toEqual([413, '']);
  expect(await post(unfinished)).toEqual([413, '']);
});
