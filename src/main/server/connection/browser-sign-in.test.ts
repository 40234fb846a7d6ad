/*
 * Plays the browser's part in a sign-in: the open function is a mock, and the tests read the port
 * and the state from the address it was given, then call the local callback with fetch. They
 * follow an attempt through its phases, from waiting through answering to over, and check the page
 * shown, the result and whether the port is closed. Each attempt has its own server and state, so
 * the tests share nothing.
 */
import { expect, test, vi } from 'vitest';
import type { SignInResult } from '../../../shared/session-state.ts';
import { createTestLog } from '../test-log.ts';
import { type BrowserSignInDeps, startBrowserSignIn } from './browser-sign-in.ts';

/** An attempt, and the address to which the server's page would send the browser back. */
async function attempt(deps: Partial<BrowserSignInDeps> = {}) {
  const open = vi.fn(async (_url: string) => {});
  const exchange = vi.fn(async (): Promise<SignInResult> => ({ ok: true }));
  const events: string[] = [];
  const signIn = startBrowserSignIn({
    address: { origin: 'https://server.example' },
    timeoutMs: 5000,
    logger: createTestLog().logger,
    open,
    exchange,
    bringWindowForward: () => events.push('window'),
    ...deps,
  });
  // The result never rejects, so it needs no catch; recording it lets a test compare its order
  // with that of the window.
  void signIn.result.then(() => events.push('result'));
  // The address is opened only once the server listens and its port is known, so it can't be read
  // straight after the start.
  await vi.waitFor(() => expect(open).toHaveBeenCalled());
  const page = new URL(open.mock.calls[0]?.[0] ?? '');
  const state = page.searchParams.get('state') ?? '';
  const origin = `http://127.0.0.1:${page.searchParams.get('port')}`;
  const callback = (query: Record<string, string>) => `${origin}/callback?${new URLSearchParams(query)}`;
  return { ...signIn, exchange, events, page, state, origin, callback };
}

const headingOf = async (answer: Response) => /<h1>(.*)<\/h1>/.exec(await answer.text())?.[1];

test('only the browser that was sent to the server signs in, and once', async () => {
  const { result, exchange, events, page, state, origin, callback } = await attempt();
  expect(page.origin + page.pathname).toBe('https://server.example/login');
  // 32 random bytes are 256 bits; at 6 bits a character, base64url without padding needs 43
  // characters.
  expect(state).toMatch(/^[\w-]{43}$/);

  expect((await fetch(`${origin}/`)).status).toBe(404);
  expect((await fetch(callback({ code: 'one', state }), { method: 'POST' })).status).toBe(404);
  // A wrong state of the right length, a missing state and a missing code are all refused, yet the
  // attempt stays in its waiting phase, so the correct callback below still succeeds.
  for (const query of [{ code: 'one', state: 'x'.repeat(43) }, { code: 'one' }, { state }]) {
    const refused = await fetch(callback(query));
    expect([refused.status, await headingOf(refused)]).toEqual([400, 'Не получилось войти']);
  }
  expect(exchange).not.toHaveBeenCalled();

  const welcomed = await fetch(callback({ code: 'one', state }));
  expect(welcomed.headers.get('content-security-policy')).toMatch(/^default-src 'none'; style-src 'sha256-/);
  expect([welcomed.status, await headingOf(welcomed)]).toEqual([200, 'Вы вошли']);
  expect(await result).toEqual({ ok: true });
  expect(exchange.mock.calls).toEqual([['one', state]]);
  // The promise is settled first, but its handlers run only after the current code ends, so the
  // window is brought forward before anyone hears the result.
  expect(events).toEqual(['window', 'result']);
  // A finished attempt closes its server, so a repeated callback finds no port to connect to.
  await expect(fetch(callback({ code: 'one', state }))).rejects.toThrow();
});

test.runIf(process.platform === 'linux')('another user of the machine can’t sign the person in', async () => {
  const { exchange, state, callback, cancel } = await attempt();
  // Changing the program's own user id makes the test's connection look like that of another user.
  const user = vi.spyOn(process, 'getuid').mockReturnValue(4321);
  expect((await fetch(callback({ code: 'of a stranger', state }))).status).toBe(400);
  user.mockRestore();
  // The refusal above did not use up the attempt: the same state still works for the right user.
  expect((await fetch(callback({ code: 'own', state }))).status).toBe(200);
  expect(exchange.mock.calls).toEqual([['own', state]]);
  cancel();
});

test('while a code is being exchanged, another is refused and nothing cancels', async () => {
  let refuse = (_: SignInResult) => {};
  const exchange = () =>
    new Promise<SignInResult>((resolve) => {
      refuse = resolve;
    });
  const { result, cancel, state, callback } = await attempt({ exchange });
  const first = fetch(callback({ code: 'one', state }));
  // Polls until the first callback has reached the exchange. The empty state keeps the poll from
  // being exchanged itself: it gets 400 while the attempt still waits and 409 once it is
  // answering, because the phase is checked before the state.
  await vi.waitFor(async () => expect((await fetch(callback({ code: 'x', state: '' }))).status).toBe(409));
  // Cancelling acts only on a waiting attempt, so the result below is the refusal of the exchange
  // and not 'cancelled'.
  cancel();
  refuse({ ok: false, code: 'sign_in_refused' });
  expect(await headingOf(await first)).toBe('Вход закрыт');
  expect(await result).toEqual({ ok: false, code: 'sign_in_refused' });
});

test('an attempt that the person leaves ends, and closes its port', async () => {
  const late = await attempt({ timeoutMs: 50 });
  expect(await late.result).toEqual({ ok: false, code: 'timed_out' });
  const cancelled = await attempt();
  cancelled.cancel();
  expect(await cancelled.result).toEqual({ ok: false, code: 'cancelled' });
  await expect(fetch(cancelled.origin)).rejects.toThrow();
});

test('without a browser there is nothing to wait for', async () => {
  const open = vi.fn(() => Promise.reject(new Error('no browser')));
  // Started without attempt(), which waits for its own open mock; a replacement would leave that
  // one uncalled.
  const { result } = startBrowserSignIn({
    address: { origin: 'https://server.example' },
    timeoutMs: 5000,
    logger: createTestLog().logger,
    open,
    exchange: async () => ({ ok: true }),
    bringWindowForward() {},
  });
  // The failure to open ends the attempt at once instead of after the five seconds.
  expect(await result).toEqual({ ok: false, code: 'browser_failed' });
});
