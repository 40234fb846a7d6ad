/*
 * Drives bug reporting from submission to upload against an HTTP server on the loopback address
 * and queue files in a temporary folder. Before each test the hook empties the scripted refusals
 * and the recorded arrivals, starts a server and wires the reporting code to it. A test then
 * changes the shared `state` to sign people in or out, fills the refusal lists to make requests
 * fail, and calls `submit` or `drain`. Results are read from two sides: what reached the server,
 * and what still waits in the queue on the disk.
 */
import { execFileSync } from 'node:child_process';
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import {
  createServer,
  type IncomingHttpHeaders,
  type IncomingMessage,
  type Server,
  type ServerResponse,
} from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { buffer } from 'node:stream/consumers';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import type { FolderPick } from '../../shared/file-dialog-outcomes.ts';
import { accountPaths } from '../data-folder/account-paths.ts';
import { createLogger } from '../log/create-logger.ts';
import { createBugReportQueue } from './bug-report-queue.ts';
import { createBugReports } from './file-bug-reports.ts';
import { createReportRoute, type ReportOwner } from './report-route.ts';

interface Arrival {
  readonly call: string;
  readonly headers: IncomingHttpHeaders;
  readonly body: Buffer;
}

/** Without a status the connection breaks off, or nothing is ever said. */
type Refusal = { readonly status?: number; readonly text?: string; readonly silent?: true };

/** The organisation's server as reports meet it: it takes everything, but for what it is told to refuse. */
let server: Server;
let arrivals: Arrival[];
/**
 * Answers for the coming POSTs, used up from the front; once the list is empty, requests succeed.
 * Bundles have their own list, so a test can let the record through and fail its upload.
 */
let refusals: Refusal[];
let refusedBundles: Refusal[];
let dataFolder: string;
let world: ReturnType<typeof makeWorld>;

// The order matters: `makeWorld` reads the server's port and `dataFolder`, so the server must be
// listening and the folder made before it runs.
beforeEach(async () => {
  arrivals = [];
  refusals = [];
  refusedBundles = [];
  const take = async (request: IncomingMessage, response: ServerResponse) => {
    const body = await buffer(request);
    // Noted after the whole body is read and before any refusal is applied, so refused and
    // broken-off requests count as arrivals too.
    arrivals.push({ call: `${request.method} ${request.url}`, headers: request.headers, body });
    const bundle = request.method === 'PUT';
    const refusal = bundle ? refusedBundles.shift() : refusals.shift();
    // The current request is already among the arrivals, so the first POST gets `r1`. Refused
    // POSTs use up a number as well.
    const number = arrivals.filter(({ call }) => call.startsWith('POST')).length;
    const receipt = bundle ? {} : { id: `r${number}`, code: `ОТ-${number}` };
    // The response is left open, which keeps the client waiting until its own timeout or the end
    // of the test.
    if (refusal?.silent) return;
    if (refusal && !refusal.status) request.socket.destroy();
    response.statusCode = refusal?.status ?? 200;
    response.end(refusal?.text ?? JSON.stringify(receipt));
  };
  server = createServer((request, response) => void take(request, response));
  // Port 0 lets the system choose a free one; `makeWorld` asks for it afterwards.
  await new Promise<void>((listening) => server.listen(0, '127.0.0.1', listening));
  dataFolder = mkdtempSync(join(tmpdir(), 'reports-'));
  world = makeWorld();
});
afterEach(() => {
  // `close` alone would leave a request that was never answered hanging on its connection.
  server.closeAllConnections();
  server.close();
});

function makeWorld() {
  const { port } = server.address() as AddressInfo;
  const origin = `http://127.0.0.1:${port}`;
  // The closures below read these fields at the time of each call, so a test can change the
  // person, the token or the picked folder midway without building a new world.
  const state = {
    token: 'token-of-anna' as string | null,
    seated: null as ReportOwner | null,
    picked: { kind: 'cancelled' } as FolderPick,
    log: [] as string[],
  };
  // Two calls for one user give different objects over the same folder, so a later
  // `ownerOf('anna')` finds what an earlier one left there.
  const ownerOf = (userId: string): ReportOwner => {
    const paths = accountPaths(dataFolder, userId, null);
    return { userId, paths, bugReports: createBugReportQueue(paths.bugReports) };
  };
  const route = createReportRoute({
    deviceQueue: createBugReportQueue(join(dataFolder, 'device-bug-reports')),
    accounts: { current: () => state.seated, active: () => (state.token ? state.seated : null) },
  });
  const reports = createBugReports({
    application: {
      version: '1.2.3',
      language: () => 'ru-RU',
      paths: { data: dataFolder, downloads: '', home: '', resources: '', temporary: '' },
    },
    route,
    engineVersion: '1.18.4',
    session: () => ({
      address: () => ({ origin }),
      getToken: () => state.token,
      state: () => ({
        authenticated: state.token !== null,
        serverOrigin: origin,
        persistenceEnabled: true,
        serverAddressLocked: false,
      }),
    }),
    engine: () => ({ status: 'ready', generation: 2 }),
    deviceId: () => 'device-1',
    // Fixed rather than taken from `state.token`, so the text is redacted even from a report filed
    // while signed out.
    secrets: () => ['token-of-anna'],
    pickFolder: async () => state.picked,
    telemetry: { captureReport: ({ code }) => `event-${code.length}` },
    logger: createLogger('test', (line) => state.log.push(line)),
  });
  return { origin, state, route, reports, ownerOf };
}

const calls = () => arrivals.map(({ call }) => call);
const messages = () =>
  arrivals.filter(({ call }) => call.startsWith('POST')).map(({ body }) => JSON.parse(body.toString()).message);
const waiting = () => world.route.queue().list();

test('a report without a session waits on the disk, readable by its person alone, and is sent once', async () => {
  const { state, reports, origin } = world;
  mkdirSync(join(dataFolder, 'logs'));
  writeFileSync(join(dataFolder, 'logs/orvanta.log'), '{"message":"sent token-of-anna"}\n');
  state.token = null;
  expect(await reports.submit({ message: 'Пропало: token-of-anna', kind: 'wish' })).toEqual({ state: 'queued' });
  const folder = join(dataFolder, 'device-bug-reports');
  const files = readdirSync(folder);
  // A UUID has 36 characters, so the cut leaves the endings. The `.json` name also sorts first,
  // which makes `files[0]` the record.
  expect(files.map((name) => name.slice(36))).toEqual(['.json', '.tar.gz']);
  for (const name of files) expect(statSync(join(folder, name)).mode & 0o777).toBe(0o600);
  expect(readFileSync(join(folder, files[0] ?? ''), 'utf8')).not.toContain('token-of-anna');
  expect(arrivals).toEqual([]);

  state.token = 'token-of-anna';
  // Both drains may meet the same report. The sender keeps running pushes by report id and hands
  // the second caller the first one's promise, hence one POST and one PUT.
  await Promise.all([reports.drain(), reports.drain()]);
  expect(calls()).toEqual(['POST /v1/bug-reports', 'PUT /v1/bug-reports/r1/bundle']);
  const [created, bundle] = arrivals;
  expect(created?.headers).toMatchObject({ authorization: 'Bearer token-of-anna', 'content-type': 'application/json' });
  // `authenticated` is false although a token accompanies this request: the facts are gathered
  // when the report is filed, and the record carries them unchanged.
  expect(JSON.parse(String(created?.body))).toEqual({
    message: 'Пропало: [redacted]',
    kind: 'wish',
    deviceId: 'device-1',
    clientTimeMs: expect.any(Number),
    facts: expect.objectContaining({
      serverOrigin: origin,
      authenticated: false,
      engineGeneration: 2,
      locale: 'ru-RU',
    }),
  });
  // The telemetry stub builds its id from the length of the code: `ОТ-1` has four characters,
  // which gives `event-4`.
  expect(bundle?.headers).toMatchObject({
    'content-type': 'application/gzip',
    'content-length': String(bundle?.body.length),
    'x-sentry-event-id': 'event-4',
  });
  const log = execFileSync('tar', ['xzO', 'desktop.log'], { input: bundle?.body, encoding: 'utf8' });
  expect(log).toBe('{"message":"sent [redacted]"}\n');
  expect(readdirSync(folder)).toEqual([]);
});

test('a report that found no server goes out by itself once there is one', async () => {
  // Just these two are faked, so that sockets keep working while the test moves the retry timers.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  const { reports } = world;
  // The submission meets a broken connection and the next attempt a 503; after that the list is
  // empty and the report gets through.
  refusals = [{}, { status: 503 }];
  expect(await reports.submit({ message: 'первый' })).toEqual({ state: 'queued' });
  // Each poll moves the fake clock on by 30 seconds to set off a waiting retry, and the pause
  // between polls gives the request time to finish.
  const laterWaiting = () => {
    vi.advanceTimersByTime(30_000);
    return waiting();
  };
  await expect.poll(laterWaiting, { interval: 100 }).toEqual([]);
});

test('a refused report stands in nobody’s way, whether the server says so or answers nonsense', async () => {
  const { state, reports } = world;
  state.token = null;
  for (const message of ['первый', 'второй', 'третий', 'четвёртый']) await reports.submit({ message });
  state.token = 'token-of-anna';
  // The second answer has a good status but no usable receipt, so it counts as a refusal. Neither
  // case ends the drain, and the last two reports still go out.
  refusals = [{ status: 400 }, { status: 200, text: '<html>' }];
  await reports.drain();
  expect(messages()).toEqual(['первый', 'второй', 'третий', 'четвёртый']);
  expect(waiting().map(({ message }) => message)).toEqual(['первый', 'второй']);

  // The id becomes part of the bundle's path, where `..` would turn `/v1/bug-reports/../bundle`
  // into `/v1/bundle`. Such a receipt is not accepted, and the report stays queued.
  refusals = [{ status: 200, text: '{"id":"..","code":"x"}' }];
  expect(await reports.submit({ message: 'пятый' })).toEqual({ state: 'queued' });
});

test('a server that has had enough is left alone: the person’s report stays, the program’s own goes', async () => {
  const { reports, state } = world;
  refusals = [{ status: 429 }];
  await reports.failures.file({ fatalSource: 'engine' }).send(null);
  expect(waiting()).toEqual([]);

  state.token = null;
  await reports.submit({ message: 'первый' });
  await reports.submit({ message: 'второй' });
  state.token = 'token-of-anna';
  refusals = [{ status: 429 }];
  await reports.drain();
  // The leading undefined is the program's own report, which has no message. The second person's
  // report is absent because a 429 ends the drain.
  expect(messages()).toEqual([undefined, 'первый']);
  // A drain raises `attempts` on the copy it pushes, and that copy is saved once the server has
  // accepted the record. After a 429 the file still says 0.
  expect(waiting().map(({ message, attempts }) => [message, attempts])).toEqual([
    ['первый', 0],
    ['второй', 0],
  ]);
});

test('a report that is being sent isn’t sent a second time by a drain', async () => {
  const { reports } = world;
  const submitted = reports.submit({ message: 'один' });
  const draining = setInterval(() => void reports.drain(), 1);
  expect(await submitted).toEqual({ state: 'sent', code: 'ОТ-1' });
  clearInterval(draining);
  await reports.drain();
  expect(calls()).toEqual(['POST /v1/bug-reports', 'PUT /v1/bug-reports/r1/bundle']);
});

test('after a failed upload only the bundle is sent again', async () => {
  const { reports } = world;
  refusedBundles = [{ status: 503 }];
  // The person is told `sent` as soon as there is a code, even though the bundle still has to
  // follow.
  expect(await reports.submit({ message: 'один' })).toEqual({ state: 'sent', code: 'ОТ-1' });
  // With `remoteId` and `code` in the saved record, the next push skips the POST. The saved event
  // id goes along with the repeated upload.
  expect(waiting()).toMatchObject([{ remoteId: 'r1', code: 'ОТ-1', sentryEventId: 'event-4' }]);
  await reports.drain();
  expect(calls()).toEqual(['POST /v1/bug-reports', 'PUT /v1/bug-reports/r1/bundle', 'PUT /v1/bug-reports/r1/bundle']);
  expect(waiting()).toEqual([]);
});

test('nobody waits for a bundle that takes minutes', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  refusedBundles = [{ silent: true }];
  const submitted = world.reports.submit({ message: 'один' });
  // The clock may move only after the PUT has arrived; otherwise the time could run out on an
  // earlier step.
  await expect.poll(calls).toHaveLength(2);
  // Far below the five minutes an upload is given, so the answer comes while the bundle is still
  // under way and its report remains queued.
  vi.advanceTimersByTime(15_000);
  expect(await submitted).toEqual({ state: 'sent', code: 'ОТ-1' });
  expect(waiting()).toHaveLength(1);
});

test.each([[{}], [{ status: 429 }]])(
  'bundles that can’t get through now (%j) are not tried one after the other',
  async (obstacle) => {
    const { reports } = world;
    // Both records get through and both uploads fail, which leaves two reports that lack nothing
    // but their bundles.
    refusedBundles = [{ status: 503 }, { status: 503 }];
    for (const message of ['один', 'два']) await reports.submit({ message });
    arrivals = [];
    refusedBundles = [obstacle];
    await reports.drain();
    // A broken connection or a 429 would stop the next bundle too, so the drain ends after the
    // oldest. A passing failure such as a 503 would let it go on.
    expect(calls()).toEqual(['PUT /v1/bug-reports/r1/bundle']);
    expect(waiting()).toHaveLength(2);
  },
);

test('a person’s report leaves in that person’s name only', async () => {
  const { state, route, reports, ownerOf } = world;
  state.seated = ownerOf('anna');
  // The route is told of Anna before she leaves, so what is filed after the sign-out still belongs
  // to her and not to the device.
  route.seated(state.seated);
  state.seated = null;
  state.token = null;
  await reports.submit({ message: 'от Анны' });

  state.token = 'token-of-boris';
  state.seated = ownerOf('boris');
  await reports.drain();
  // Boris has a valid token, yet Anna's report must not go out with it.
  expect(arrivals).toEqual([]);
  state.seated = ownerOf('anna');
  await reports.drain();
  expect(messages()).toEqual(['от Анны']);
});

test('a failure’s report is on the disk before anything else happens', () => {
  const { reports } = world;
  // Nothing is awaited and `send` is not called: the record must be written before `file` returns,
  // because a failing program may get no further.
  reports.failures.file({ fatalSource: 'migration', migrationStep: 3, said: 'token-of-anna' });
  expect(waiting()).toMatchObject([
    {
      kind: 'automatic',
      facts: { appVersion: '1.2.3', fatalSource: 'migration', migrationStep: 3, said: '[redacted]' },
    },
  ]);
  expect(arrivals).toEqual([]);
});

test('a bundle is saved where the person wants it, and a failure is told', async () => {
  const { state, reports } = world;
  expect(await reports.saveToFile()).toEqual({ state: 'cancelled' });
  state.picked = { kind: 'picked', path: dataFolder };
  const saved = await reports.saveToFile();
  const path = saved.state === 'saved' ? saved.path : '';
  expect(path).toMatch(/\/orvanta-report-\d{13}\.tar\.gz$/);
  // This test writes no logs, so the archive holds just the two files that don't depend on them.
  expect(execFileSync('tar', ['tzf', path], { encoding: 'utf8' })).toBe('facts.json\nmanifest.json\n');
  // This folder doesn't exist, so writing fails. The failure must come back as an outcome with a
  // reason to show, not as a rejected promise, and must also be logged.
  state.picked = { kind: 'picked', path: join(dataFolder, 'gone') };
  expect(await reports.saveToFile()).toMatchObject({ state: 'failed', reason: expect.stringContaining('не нашлись') });
  expect(state.log.join()).toContain('Saving a bug report bundle failed');
});
