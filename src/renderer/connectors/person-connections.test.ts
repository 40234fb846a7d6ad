/*
 * Plays sign-ins, keys and disconnections against a fake bridge and a server with one connector. A
 * test changes `server.mail`, moves the fake clock on so that the polling picks it up, and then
 * looks at the waits, the note and the connector list. Since `connecting` is shared by the whole
 * module, it is put back after each test.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import type { BoxReply } from '../../shared/box-reply.ts';
import { main } from '../testing/fake-bridge.ts';
import { connector } from '../testing/sample-connectors.ts';
import { CANCEL_NOTE, CEILING_NOTE, connecting, WAITING_HINT } from './connect-waits.ts';
import { createConnectorList } from './connector-list.ts';
import { cancelSignIn, disconnect, followSignIns, signIn, submitKey } from './person-connections.ts';

const MAIL = connector('mail', 'not_connected');
const connectedAt = (time: string) =>
  connector('mail', 'active', { connection: { status: 'active', connectedAt: time, expiresAt: null } });

/** A window that nobody looks at, and a server with one connector. */
function openWindow(first = MAIL) {
  // An object rather than a plain value: the reply reads `server.mail` at each request, so a test
  // can change the server's mind between two polls.
  const server = { mail: first };
  main.reset({
    answers: {
      apiRequest: (): BoxReply => ({ outcome: 'response', status: 200, body: { connectors: [server.mail] } }),
      // No expiry is given, which leaves the end of the wait to the ceiling of the client.
      connectorConnect: () => ({ ok: true, expiresAt: null }),
    },
  });
  const connectors = createConnectorList();
  // `followSignIns` returns its own stop function. Without it the subscriptions and the timer
  // would outlive the test.
  onTestFinished(followSignIns(connectors));
  return { server, connectors };
}

/**
 * Taken when the module loads, before any test has changed the state.
 */
const idle = connecting.state;
const awaited = () => [...connecting.state.waits.keys()];
const noteWords = () => connecting.state.note?.words ?? null;

beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  connecting.set(idle);
  vi.useRealTimers();
});

test('a sign-in at the service is noticed within seconds, whatever the window shows, and then nobody asks any more', async () => {
  const { server, connectors } = openWindow();
  // The first call marks the id as starting before it awaits anything, so the second one returns
  // early and a single connect is sent.
  await Promise.all([signIn(MAIL), signIn(MAIL)]);
  expect([main.received('connectorConnect').length, awaited()]).toEqual([1, [MAIL.id]]);
  server.mail = connectedAt('now');
  await vi.advanceTimersByTimeAsync(4000);
  expect([awaited(), connectors.state.views[0]?.connection.status]).toEqual([[], 'active']);
  // The wait is over and its interval cleared, so a further minute must not add a request to this
  // count.
  const asked = main.received('apiRequest').length;
  await vi.advanceTimersByTimeAsync(60_000);
  expect(main.received('apiRequest')).toHaveLength(asked);
});

test('a sign-in that is given up sends nothing, and one that nobody confirms ends by itself', async () => {
  openWindow();
  await signIn(MAIL);
  // Giving up is a local matter: the wait goes and a note appears, but no disconnect is sent.
  cancelSignIn(MAIL.id);
  expect([awaited(), noteWords(), main.received('connectorDisconnect')]).toEqual([[], CANCEL_NOTE, []]);
  await signIn(MAIL);
  expect(noteWords()).toBeNull();
  // Ten minutes and a little more, which leaves time for the poll that notices the expiry.
  await vi.advanceTimersByTimeAsync(10 * 60_000 + 3000);
  expect([awaited(), noteWords()]).toEqual([[], CEILING_NOTE]);
});

test('a connection that works is renewed only once there is a newer one', async () => {
  const { server } = openWindow(connectedAt('old'));
  await signIn(server.mail);
  // The server still reports `old`, the time that the wait remembers. Being active is therefore
  // not enough to end it.
  await vi.advanceTimersByTimeAsync(4000);
  expect([awaited(), noteWords()]).toEqual([[MAIL.id], WAITING_HINT]);
  server.mail = connectedAt('new');
  await vi.advanceTimersByTimeAsync(4000);
  expect([awaited(), noteWords()]).toEqual([[], null]);
  // This time nothing newer comes. The note about the ceiling has to stay, although the connection
  // is active all along.
  await signIn(server.mail);
  await vi.advanceTimersByTimeAsync(10 * 60_000 + 3000);
  expect([awaited(), noteWords()]).toEqual([[], CEILING_NOTE]);
});

test('a key or a disconnection without an answer may have reached the server: the list is read anew', async () => {
  const { server, connectors } = openWindow();
  // The bridge call itself rejects here, which `submitKey` turns into `internal_error`; the
  // disconnection below gets a proper refusal instead.
  main.answers.connectorSubmitKey = () => Promise.reject(new Error('gone'));
  main.answers.connectorDisconnect = () => ({ ok: false, code: 'unreachable' });
  server.mail = connectedAt('now');
  expect(await submitKey(connectors, MAIL.id, { key: 'secret' })).toEqual({ ok: false, code: 'internal_error' });
  // The reread isn't awaited by `submitKey`. Advancing by zero lets its promises settle without
  // moving the clock.
  await vi.advanceTimersByTimeAsync(0);
  expect(connectors.state.views[0]?.connection.status).toBe('active');
  server.mail = MAIL;
  await disconnect(connectors, MAIL.id);
  await vi.advanceTimersByTimeAsync(0);
  expect([noteWords(), connectors.state.views[0]?.connection.status]).toEqual(['Сервер недоступен', 'not_connected']);
  // The typed key must not end up in the shared state.
  expect(JSON.stringify(connecting.state)).not.toContain('secret');
});
