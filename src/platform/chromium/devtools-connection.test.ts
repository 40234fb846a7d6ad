/*
 * Plays the browser's side over in-memory streams, to check which conversations end with a frame
 * and who receives an error without a session id.
 */
import { PassThrough } from 'node:stream';
import { beforeEach, expect, test } from 'vitest';
import { connectProtocol, type ProtocolConnection } from './devtools-connection.ts';

let connection: ProtocolConnection;
let say: (message: object) => void;

beforeEach(() => {
  const fromBrowser = new PassThrough();
  // The reader takes a message only once its closing zero byte has come.
  say = (message) => fromBrowser.write(`${JSON.stringify(message)}\0`);
  connection = connectProtocol(new PassThrough(), fromBrowser);
});

test('with a frame go the frames within it, of which Chromium says nothing', async () => {
  const inner = connection.session('inner');
  const ended = new Promise<void>((resolve) => void inner.onClosed(resolve));
  say({ method: 'Target.attachedToTarget', params: { sessionId: 'frame' }, sessionId: 'page' });
  say({ method: 'Target.attachedToTarget', params: { sessionId: 'inner' }, sessionId: 'frame' });
  // Names only the outer frame: `inner` ends because the message before recorded it as lying
  // within `frame`.
  say({ method: 'Target.detachedFromTarget', params: { sessionId: 'frame' }, sessionId: 'page' });
  await ended;
  await expect(inner.send('Page.enable')).rejects.toThrow('closed');
});

test('a refusal that names no conversation reaches whoever asked', async () => {
  const asked = connection.session('gone').send('Page.enable');
  // Ids start at 1 with each new connection, so this answers the command just sent.
  say({ id: 1, error: { code: -32001, message: 'Session with given id not found.' } });
  await expect(asked).rejects.toThrow('Session with given id not found.');
});
