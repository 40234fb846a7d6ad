/*
 * Checks one server session over real HTTP against a local test server, with the token store and
 * the listeners replaced by plain objects. Each test compares up to three things that must agree:
 * the token in memory, the stored token, and the order of the events the rest of the program
 * hears. Covered are both kinds of sign-in, signing out, refused and late answers, requests that
 * never get an answer, and the bytes and headers sent.
 */
import { expect, test, vi } from 'vitest';
import type { SessionState } from '../../../shared/session-state.ts';
import { createTestLog } from '../test-log.ts';
import { type SeenRequest, serve, type TestAnswer } from '../test-server.ts';
import { createServerSession } from './server-session.ts';

const credentials = { email: 'anna@example.ru', password: 'secret' };

/**
 * Starts the server and a session that already holds `storedToken`, or is signed out when it is
 * null. The returned object also carries the server's own fields and the log, so tests can look at
 * the requests seen, stop the server or read the log lines.
 */
async function sessionWith(
  answer: (request: SeenRequest) => TestAnswer | Promise<TestAnswer>,
  storedToken: string | null = null,
) {
  const server = await serve(answer);
  const events: string[] = [];
  // Kept in an object so that the store's later writes show in what the tests hold.
  const stored = { token: storedToken };
  const log = createTestLog();
  const session = createServerSession({
    address: server.address,
    logger: log.logger,
    tokenStore: {
      persistenceEnabled: true,
      load: () => stored.token,
      save: (_, token) => void Object.assign(stored, { token }),
      clear: () => void Object.assign(stored, { token: null }),
    },
    onLoginRequired: () => events.push('login required'),
    // Three states become three words: a token means `signed in`; without one, `hasExpired` tells
    // a refused session from an ordinary sign-out.
    onStateChanged: ({ authenticated, hasExpired }: SessionState) =>
      events.push(authenticated ? 'signed in' : hasExpired ? 'expired' : 'signed out'),
  });
  return { ...server, session, stored, events, ...log };
}

// The last column is the expected failure code, null for success. Here 403 is a plain
// `login_failed`, and a redirect counts as not having reached the server.
test.each<[string, TestAnswer, string | null]>([
  ['a token', { headers: { 'set-auth-token': 'fresh' } }, null],
  ['401', { status: 401 }, 'invalid_credentials'],
  ['429', { status: 429 }, 'rate_limited'],
  ['403', { status: 403 }, 'login_failed'],
  ['no token', { headers: { 'set-auth-token': '' } }, 'login_failed'],
  ['a redirect', { status: 302, headers: { location: '/' } }, 'server_unreachable'],
])('a password answered with %s', async (_, answer, code) => {
  const { session, stored, events, seen, address } = await sessionWith(() => answer);
  expect(await session.login(credentials)).toEqual(code === null ? { ok: true } : { ok: false, code });
  expect(seen[0]).toMatchObject({ headers: { origin: address.origin }, body: JSON.stringify(credentials) });
  const token = code === null ? 'fresh' : null;
  expect([session.getToken(), stored.token]).toEqual([token, token]);
  // A failed sign-in announces nothing, since the signed-out state hasn't changed.
  expect(events).toEqual(code === null ? ['signed in'] : []);
});

// The same statuses read differently for a code: 403 means the sign-in was refused, while 401 is
// only `login_failed`. A token with a line break is turned down before it could be put into a
// header.
test.each<[string, TestAnswer, string | null]>([
  ['a token', { body: { token: 'fresh' } }, null],
  ['403', { status: 403 }, 'sign_in_refused'],
  ['401', { status: 401 }, 'login_failed'],
  ['429', { status: 429 }, 'rate_limited'],
  ['no token', { body: {} }, 'login_failed'],
  ['a token that no header can carry', { body: { token: 'to\nken' } }, 'login_failed'],
  ['no JSON', { body: 'fresh' }, 'login_failed'],
])('a code from the browser answered with %s', async (_, answer, code) => {
  const { session } = await sessionWith(() => answer);
  expect(await session.exchangeCode('code', 'state')).toEqual(code === null ? { ok: true } : { ok: false, code });
  expect(session.getToken()).toBe(code === null ? 'fresh' : null);
});

test('signing out forgets the token before the server has answered', async () => {
  // The answer never settles, so whatever holds right after the call can't have waited for the
  // server.
  const { session, stored, events, seen, close } = await sessionWith(() => new Promise(() => {}), 'old');
  const signedOut = session.logout();
  // No `await` lies between `logout()` and this line: the token, the store and the event must
  // change synchronously.
  expect([session.getToken(), stored.token, events]).toEqual([null, null, ['signed out']]);
  // The request still carries `old`, because logout keeps a copy before it forgets the token.
  await vi.waitFor(() => expect(seen[0]?.headers.authorization).toBe('Bearer old'));
  close();
  expect(await signedOut).toMatchObject({ state: { authenticated: false }, revoked: false });
  // With no token left there is nothing to end, which counts as revoked even though the server is
  // down.
  expect(await session.logout()).toMatchObject({ revoked: true });
});

test('an expired session ends with its first refusal, and the refusal still arrives', async () => {
  const { session, stored, events } = await sessionWith(() => ({ status: 401, body: { error: 'expired' } }), 'old');
  expect(await session.request('me')).toEqual({ outcome: 'response', status: 401, body: { error: 'expired' } });
  expect([session.getToken(), stored.token]).toEqual([null, null]);
  // The login prompt comes before the new state, and the state says expired, not just signed out.
  expect(events).toEqual(['login required', 'expired']);
});

test('a late refusal of the earlier token leaves the new session alone', async () => {
  const { session, events } = await sessionWith(async ({ line }) => {
    if (line.startsWith('POST')) return { headers: { 'set-auth-token': 'fresh' } };
    // Holds back the refusal of the first request until the login has replaced `old` with `fresh`.
    // The 401 then belongs to a token no longer in use and must not end the new session.
    await vi.waitFor(() => expect(session.getToken()).toBe('fresh'));
    return { status: 401 };
  }, 'old');
  const late = session.request('me');
  await session.login(credentials);
  expect(await late).toMatchObject({ status: 401 });
  expect(session.getToken()).toBe('fresh');
  expect(events).toEqual(['signed in']);
});

test('signed out, nothing is sent and the person is asked to sign in; a wrong request is a fault all the same', async () => {
  const { session, events, seen } = await sessionWith(() => ({}));
  // Without a token the request is not sent, yet the caller's answer and the prompt both come.
  expect(await session.get('/v1/threads', 1000)).toEqual({ outcome: 'no_session' });
  expect(events).toEqual(['login required', 'signed out']);
  // `toString` exists on every object by inheritance, so a plain lookup would find a function;
  // only the table's own keys count. These three faults reject rather than return a reply, and
  // they do so even while signed out.
  await expect(session.request('toString' as 'me')).rejects.toThrow('Unknown operation: toString');
  await expect(session.get('//elsewhere.example/v1/me', 1000)).rejects.toThrow('Refusing to reach');
  await expect(session.admin({ operation: 'groupUpdate' })).rejects.toThrow('missing the id parameter');
  expect(seen).toEqual([]);
});

test('a deadline, an abort, a redirect and a stopped server are no answer; only the abort is not logged', async () => {
  // `/moved` answers with a redirect; the others begin a body and never finish it, so only a
  // deadline, an abort or the closing server can end them.
  const { session, lines, close } = await sessionWith(
    ({ line }) =>
      line.includes('moved') ? { status: 302, headers: { location: '/' } } : { body: '{"a":', hangs: true },
    'token',
  );
  const unreachable = { outcome: 'unreachable' };
  expect(await session.get('/late', 50)).toEqual(unreachable);
  expect(await session.get('/moved', 5000)).toEqual(unreachable);
  // This signal is the caller's own, with the request's deadline far off at 5000 ms. That is why
  // `/left` is absent from the log below, while the 50 ms deadline of `/late` is logged.
  expect(await session.get('/left', 5000, AbortSignal.timeout(50))).toEqual(unreachable);
  close();
  expect(await session.remove('/gone', 5000)).toEqual(unreachable);
  const { origin } = session.address();
  expect(lines).toEqual([
    `Request to /late did not reach ${origin}`,
    `Request to /moved did not reach ${origin}`,
    `Delete /gone did not reach ${origin}`,
  ]);
});

test("bytes go as they are, with the session's own token", async () => {
  const { session, seen } = await sessionWith(() => ({ body: 'no JSON' }), 'token');
  // A view of 8 bytes inside a buffer of 21: offsets 7 to 14 hold `the text`. Sending the
  // underlying buffer instead of the view would show in the body.
  const bytes = new TextEncoder().encode('before the text after').subarray(7, 15);
  // The caller's `Authorization` must lose to the session's token, while its content type goes
  // through.
  const headers = { Authorization: 'Bearer another', 'content-type': 'text/plain' };
  expect(await session.postBytes('/v1/files', bytes, headers, 1000)).toEqual({
    outcome: 'response',
    status: 200,
    body: null,
  });
  expect(seen[0]).toMatchObject({
    line: 'POST /v1/files',
    headers: { authorization: 'Bearer token', 'content-type': 'text/plain' },
    body: 'the text',
  });
});
