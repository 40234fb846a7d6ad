/*
 * Plays Blender's side with a throwaway server on a free local port and lets the real client talk
 * to it. `listen` hands the first piece of a request to the test's callback, which writes whatever
 * bytes the case needs, and gives back a client bound to that port.
 */
import { once } from 'node:events';
import { type AddressInfo, createServer, type Socket } from 'node:net';
import { expect, onTestFinished, test } from 'vitest';
import { blenderSocket } from './blender-socket.ts';

const REQUEST = { code: 'пример', strictJson: true, timeoutMs: 2000, maxReplyBytes: 40 };
const ANSWER = Buffer.from('{"status":"ok","result":"ответ"}\0');

async function listen(onRequest: (socket: Socket, request: string) => void) {
  const server = createServer((socket) => {
    socket.on('error', () => {});
    socket.once('data', (request) => onRequest(socket, request.toString()));
  });
  await once(server.listen(0, '127.0.0.1'), 'listening');
  onTestFinished(() => void server.close());
  return blenderSocket((server.address() as AddressInfo).port);
}

test('a reply in pieces is put together, and what follows its end is left', async () => {
  let asked = '';
  const send = await listen((socket, request) => {
    asked = request;
    // In the middle of a letter.
    socket.write(ANSWER.subarray(0, 26));
    // The first 25 bytes are ASCII, so 26 takes one of the two bytes of "о", and decoding piece by
    // piece would break there. The `}` after the zero byte must not reach the parser.
    setTimeout(() => socket.write(Buffer.concat([ANSWER.subarray(26), Buffer.from('}\0')])), 30);
  });
  expect(await send(REQUEST)).toEqual({ status: 'ok', result: 'ответ', message: '', stdout: '', stderr: '' });
  expect(asked).toBe('{"type":"execute","code":"пример","strict_json":true}\0');
});

// The size limit is one byte short of the whole reply, end byte included. NaN fails as JSON and
// "done" fails the schema, yet both count as `not_protocol`. A complete JSON text without its zero
// byte is still unfinished.
test.each<[string, Partial<typeof REQUEST>, (socket: Socket) => void]>([
  ['too_large', { maxReplyBytes: ANSWER.length - 1 }, (socket) => socket.write(ANSWER)],
  ['not_protocol', {}, (socket) => socket.write('{"status":"ok","result":NaN}\0')],
  ['not_protocol', {}, (socket) => socket.write('{"status":"done"}\0')],
  ['closed', {}, (socket) => socket.end('{"status":"ok"}')],
  ['timeout', { timeoutMs: 50 }, (socket) => socket.write('{"status":')],
])('a call fails with "%s" (%j)', async (failure, change, reply) => {
  const send = await listen(reply);
  await expect(send({ ...REQUEST, ...change })).rejects.toMatchObject({ failure });
});

test('the largest reply that is allowed arrives, and an empty port refuses', async () => {
  const send = await listen((socket) => socket.write(ANSWER));
  expect(await send({ ...REQUEST, maxReplyBytes: ANSWER.length })).toMatchObject({ result: 'ответ' });
  await expect(blenderSocket(1)(REQUEST)).rejects.toMatchObject({ failure: 'refused' });
});
