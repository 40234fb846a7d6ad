/*
 * Checks the gate from capture to delivery: a local HTTP server plays the error-reporting service,
 * and the tests read the events that reach it. Each test gets a new server and an empty record,
 * while `openGate` builds a gate whose dialogs, log lines, faults and session token the test
 * controls. Capturing returns before anything is sent, so a test has to wait with `arrived` or
 * `flush` before it looks at `received`.
 */
import { EventEmitter } from 'node:events';
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { buffer } from 'node:stream/consumers';
import { gunzipSync } from 'node:zlib';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { MessageBox } from '../../platform/dialogs/dialogs.ts';
import { createLogger } from '../log/create-logger.ts';
import type { TelemetrySettings } from '../settings/settings-store.ts';
import { rememberSecrets } from './scrub.ts';
import { createTelemetryGate } from './telemetry-gate.ts';

interface ReceivedEvent {
  readonly event_id: string;
  readonly level: string;
  readonly message?: string;
  readonly exception?: { readonly values: readonly { readonly value: string }[] };
  readonly tags?: Readonly<Record<string, string>>;
  readonly extra?: Readonly<Record<string, unknown>>;
  readonly user?: unknown;
  readonly breadcrumbs?: readonly { readonly data?: unknown }[];
}

let receiver: Server;
let origin: string;
/** The whole text that arrived, and the events in it. */
let received: { text: string; events: ReceivedEvent[] };
beforeEach(async () => {
  received = { text: '', events: [] };
  const take = async (request: IncomingMessage, response: ServerResponse) => {
    const body = await buffer(request);
    const text = (request.headers['content-encoding'] === 'gzip' ? gunzipSync(body) : body).toString();
    // Events come as POST; the plain GET that the first test makes must not be parsed as one.
    if (request.method === 'POST') {
      received.text += text;
      // An envelope has its own header on the first line and the item's header on the second, so
      // the event is the third.
      received.events.push(JSON.parse(text.split('\n')[2] ?? ''));
    }
    // Echoes the request's headers, so that a caller can see what was added to its request on the
    // way.
    response.end(JSON.stringify(request.headers));
  };
  receiver = createServer((request, response) => void take(request, response));
  // Port 0 lets the system pick a free port, which can be read only once the server listens.
  await new Promise<void>((listening) => receiver.listen(0, '127.0.0.1', listening));
  origin = `http://127.0.0.1:${(receiver.address() as AddressInfo).port}`;
});
afterEach(() => {
  // Connections still open would keep the server from closing completely.
  receiver.closeAllConnections();
  receiver.close();
});

function openGate(settings: TelemetrySettings | undefined) {
  // Takes the place of `process`, so that an emitted fault reaches the gate's listeners and not
  // the test runner.
  const faults = new EventEmitter();
  // The promise behind each box never settles, so a box once shown counts as open for the rest of
  // the test.
  const boxes: MessageBox[] = [];
  const log: string[] = [];
  // The token is read anew whenever the gate asks for secrets, so a test can end the session by
  // replacing it.
  const session = { token: 'token-of-anna' };
  const gate = createTelemetryGate({
    settings,
    version: '1.2.3',
    packaged: true,
    secrets: rememberSecrets(() => [session.token]),
    dialogs: { message: (box) => new Promise(() => boxes.push(box)) },
    logger: createLogger('telemetry', (line) => log.push(line)),
    faults: faults as unknown as NodeJS.Process,
  });
  return { gate, faults, boxes, log, session };
}

/**
 * Reads `origin` when called, so it must run inside a test, after the server has its port.
 */
const settingsOf = (rest: Partial<TelemetrySettings> = {}): TelemetrySettings => ({
  dsn: `${origin.replace('//', '//key@')}/1`,
  telemetryEnabled: true,
  environment: 'production',
  release: 'box-7',
  ...rest,
});
const arrived = (count: number) => vi.waitFor(() => expect(received.events).toHaveLength(count), { timeout: 10_000 });

test('what goes out is named, tagged and free of secrets, also of one that has ended meanwhile', async () => {
  const { gate, log, session } = openGate(settingsOf());
  gate.identify({ id: 'u1', email: 'anna@example.ru', role: 'admin' });
  // Waiting for this first event makes sure that the client, which is loaded on demand, is running
  // before the request below is made and recorded as a breadcrumb.
  gate.captureError('ready', {});
  await arrived(1);
  const answer = await fetch(`${origin}/v1/token-of-anna?question=private`);
  expect(Object.keys((await answer.json()) as object)).not.toContain('sentry-trace');
  // The token is hidden in three places: the address fetched above, the message of a nested cause
  // and the extra context.
  const cause = new Error('refused token-of-anna');
  const id = gate.captureFatal(new Error('no engine', { cause }), { request: { headers: ['token-of-anna'] } });
  // The fatal error is still queued here, because its action runs only after this synchronous
  // code. Its token is redacted all the same, since capturing asked for the secrets at once and
  // they are remembered.
  session.token = 'another';
  gate.captureReport({ code: 'ОТ-1', kind: 'wish', bundleUrl: 'https://box.example/b', message: 'Хочу печать' });
  await arrived(3);

  expect(received.text).not.toContain('token-of-anna');
  expect(received.text).not.toContain('private');
  const [, fatal, report] = received.events;
  // The event's release is the program's own version; the release from the settings becomes the
  // `server_release` tag.
  expect(fatal).toMatchObject({
    event_id: id,
    level: 'fatal',
    environment: 'production',
    release: '1.2.3',
    user: { id: 'u1', email: 'anna@example.ru' },
    tags: { server_release: 'box-7', role: 'admin', log_scrub_leak: 'true' },
    extra: { request: { headers: ['[redacted]'] } },
    breadcrumbs: [{ data: { url: `${origin}/v1/[redacted]`, status_code: 200 } }],
  });
  // The cause comes before the error that wraps it.
  expect(fatal?.exception?.values.map(({ value }) => value)).toEqual(['refused [redacted]', 'no engine']);
  expect(report).toMatchObject({
    level: 'info',
    message: 'Пожелание ОТ-1',
    tags: { report_code: 'ОТ-1', bundle_url: 'https://box.example/b', report_kind: 'wish' },
    extra: { message: 'Хочу печать' },
  });
  expect(log.join('\n')).toContain(`"event_id":"${id}"`);
  expect(log.join('\n')).toContain('an outgoing event carried a value the log sink should have dropped');
});

test('a fault that nobody caught is reported, and told to the person in one box at a time', async () => {
  const { faults, boxes } = openGate(settingsOf());
  faults.emit('uncaughtException', new Error('first token-of-anna'));
  faults.emit('uncaughtException', new Error('second'));
  // The reason of a rejection need not be an Error. It is reported at level `error` and opens no
  // box.
  faults.emit('unhandledRejection', 'third');
  await arrived(3);
  expect(received.events.map(({ level }) => level)).toEqual(['fatal', 'fatal', 'error']);
  // The second exception finds the first box still open and is only reported.
  expect(boxes).toHaveLength(1);
  expect(boxes[0]?.message).toBe('Orvanta столкнулся с ошибкой и не может продолжить');
  expect(boxes[0]?.detail).toContain('first [redacted]');
});

test('what fails right before the end still goes out', async () => {
  const { gate } = openGate(settingsOf());
  gate.captureFatal(new Error('no start'), {});
  // No `arrived` is needed: the capture was queued on the client before the flush, so it runs
  // first, and the flush then waits for delivery.
  await gate.flush();
  expect(received.events).toHaveLength(1);
  // Without a client there is nothing to wait for, and the flush must still settle.
  await openGate(undefined).gate.flush();
});

test('the first run keeps its errors until it is known where they go', async () => {
  const { gate } = openGate(undefined);
  expect(gate.active).toBe(false);
  // Null although the error is held, since nobody can promise yet that it will be sent.
  expect(gate.captureFatal(new Error('early'), {})).toBeNull();
  gate.captureError('ripgrep is missing', { ripgrepDir: '/x' });
  gate.refresh(settingsOf());
  // The client already exists, so this only changes the tag. The change is queued behind the held
  // events, which therefore still carry `box-7`.
  gate.refresh(settingsOf({ release: 'box-8' }));
  expect(gate.active).toBe(true);
  gate.captureError('later', {});
  await arrived(3);
  expect(received.events.map(({ message, tags }) => [message, tags?.server_release])).toEqual([
    [undefined, 'box-7'],
    ['ripgrep is missing', 'box-7'],
    ['later', 'box-8'],
  ]);
});

// The function itself is passed, not its result, because this table is built before any server has
// a port.
test.each([
  ['the organisation wants none', settingsOf, { telemetryEnabled: false }],
  ['there is no receiver', settingsOf, { dsn: '' }],
])('reports nothing where %s, and starts no later in the same run', (_, make, rest) => {
  const off = make(rest);
  // The refusal is known from the last run in the first round, and arrives as the first answer in
  // the second. Either way nothing is held any more, so the later refresh with a usable receiver
  // can't start the client.
  for (const settings of [off, undefined]) {
    const { gate } = openGate(settings);
    if (!settings) gate.refresh(off);
    gate.refresh(make());
    expect(gate.active).toBe(false);
    expect(gate.captureFatal(new Error('x'), {})).toBeNull();
  }
});
