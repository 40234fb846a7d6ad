/*
 * Drives an event stream, made by `EngineClient`, against a local server that keeps each accepted
 * response open in `connections`. Tests write frames into these responses or end them, and change
 * `status` to have later subscriptions refused. `subscribe` starts the server when needed and
 * collects events, signals and log messages; after each test the streams are stopped and the
 * server is closed.
 */
import { once } from 'node:events';
import { createServer, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { setFlagsFromString } from 'node:v8';
import { runInNewContext } from 'node:vm';
import { afterEach, expect, test, vi } from 'vitest';
import type { EngineEvent } from '../../../shared/engine-event.ts';
import { EngineClient } from './engine-client.ts';
import type { EngineEventStream, EngineEventStreamOptions } from './engine-event-stream.ts';

setFlagsFromString('--expose-gc');
/**
 * The flag adds `gc` only to contexts created after it is set, hence the new context.
 */
const collectGarbage: () => void = runInNewContext('gc');

const PATIENCE = { timeout: 4000, interval: 5 };
const connections: ServerResponse[] = [];
let status = 200;
const server = createServer((_, response) => {
  // Without the flush the headers would wait for the first write, and `start` would not resolve.
  response.writeHead(status).flushHeaders();
  if (status === 200) connections.push(response);
  else response.end();
});
const stops: EngineEventStream[] = [];

afterEach(() => {
  // Streams are stopped before the connections are closed, as they would otherwise subscribe
  // again.
  for (const stream of stops.splice(0)) stream.stop();
  connections.length = 0;
  status = 200;
  server.closeAllConnections();
  server.close();
});

async function subscribe(options: Partial<EngineEventStreamOptions> = {}) {
  if (!server.listening) await once(server.listen(0, '127.0.0.1'), 'listening');
  const events: EngineEvent[] = [];
  const signals: string[] = [];
  const warn = vi.fn<(message: string) => void>();
  const error = vi.fn<(message: string) => void>();
  const { port } = server.address() as AddressInfo;
  const stream = new EngineClient(`http://127.0.0.1:${port}`, 'secret').subscribeEvents({
    logger: { info() {}, warn, error },
    onEvent: (event) => events.push(event),
    onGap: () => signals.push('gap'),
    onResumed: () => signals.push('resumed'),
    reconnectDelayMs: 5,
    ...options,
  });
  // Registered before `start`, so that a stream whose start fails is cleaned up too.
  stops.push(stream);
  await stream.start();
  return { stream, events, signals, error, warnings: () => warn.mock.calls.map(([message]) => message) };
}

const frame = (payload: object, place: object = {}) => `data: ${JSON.stringify({ ...place, payload })}\n\n`;

test('hands on each event of the engine and nothing else', async () => {
  const { events, warnings } = await subscribe();
  // Of five frames two are events. `[1]` is valid JSON but no object, and an empty type is no
  // type, so both are dropped without a warning; `properties: []` becomes an empty object.
  connections[0]!.write(
    `data: no json\n\ndata: [1]\n\n${frame({ type: '' })}${frame({ type: 'a', properties: [] })}${frame(
      { type: 'session.idle', properties: { sessionID: 's1' } },
      { directory: '/w' },
    )}`,
  );
  await vi.waitFor(() => expect(events).toHaveLength(2), PATIENCE);
  expect(events).toEqual([
    { id: null, type: 'a', sessionID: null, directory: null, project: null, properties: {} },
    {
      id: null,
      type: 'session.idle',
      sessionID: 's1',
      directory: '/w',
      project: null,
      properties: { sessionID: 's1' },
    },
  ]);
  expect(warnings()).toEqual(['Engine event stream delivered a frame that is not JSON']);
});

test('loses nothing to a listener that fails', async () => {
  const seen: unknown[] = [];
  const { signals, error } = await subscribe({
    onEvent({ type, properties }) {
      seen.push(type, properties.text);
      throw new Error('A listener with a fault');
    },
  });
  const bytes = Buffer.from(frame({ type: 'a' }) + frame({ type: 'b', properties: { text: 'привет' } }));
  // Within a letter.
  const cut = bytes.indexOf('привет') + 3;
  // These letters take two bytes each in UTF-8, so three bytes on is the middle of the second
  // letter. The first half must be held back until the rest arrives.
  connections[0]!.write(bytes.subarray(0, cut));
  // Each event adds two entries, its type and its text, so two entries are one event.
  await vi.waitFor(() => expect(seen).toHaveLength(2), PATIENCE);
  connections[0]!.write(bytes.subarray(cut));
  await vi.waitFor(() => expect(seen).toEqual(['a', undefined, 'b', 'привет']), PATIENCE);
  expect(signals).toEqual([]);
  expect(error).toHaveBeenCalledTimes(2);
});

test('tells a gap at once, subscribes again until the engine takes it, and tells that too', async () => {
  const { events, signals, warnings } = await subscribe();
  // Set before the connection ends, so that the first new attempt already meets the refusal.
  status = 503;
  connections[0]!.end();
  // One warning for the break and one for the first failed attempt; further failures are not
  // logged.
  await vi.waitFor(() => expect(warnings()).toHaveLength(2), PATIENCE);
  expect(signals).toEqual(['gap']);
  status = 200;
  await vi.waitFor(() => expect(signals).toEqual(['gap', 'resumed']), PATIENCE);
  // Refused responses are not kept, so the second entry is the renewed subscription.
  connections[1]!.write(frame({ type: 'later' }));
  await vi.waitFor(() => expect(events).toHaveLength(1), PATIENCE);
});

test('drops a connection that has gone silent, however long ago it was opened', async () => {
  const { signals } = await subscribe({ silenceMs: 200 });
  // Listens before the waiting starts, or the event could pass unnoticed.
  const closed = once(connections[0]!, 'close');
  // What a long time brings: everything that nothing refers to any more is gone.
  for (let round = 0; round < 4; round += 1) {
    // Four rounds take about 80 ms, so the garbage is collected before the 200 ms of silence are
    // over and the watchdog has to survive it.
    await new Promise((resolve) => setTimeout(resolve, 20));
    collectGarbage();
  }
  await closed;
  await vi.waitFor(() => expect(signals).toContain('resumed'), PATIENCE);
});

test('says nothing more once it is stopped', async () => {
  const { stream, signals, warnings } = await subscribe({ reconnectDelayMs: 100 });
  connections[0]!.end();
  await vi.waitFor(() => expect(signals).toEqual(['gap']), PATIENCE);
  stream.stop();
  // Longer than the delay of 100 ms, so an attempt that `stop` had failed to cancel would show up
  // as a second connection.
  await new Promise((resolve) => setTimeout(resolve, 150));
  expect(connections).toHaveLength(1);
  expect(signals).toEqual(['gap']);
  expect(warnings()).toHaveLength(1);
});

test('refuses to start where the engine refuses', async () => {
  status = 401;
  // Only the first subscription rejects towards the caller; later refusals lead to another
  // attempt.
  await expect(subscribe()).rejects.toThrow('Engine event stream refused the subscription with 401');
});
