import { expect, test, vi } from 'vitest';
import { NO_SERVER } from '../../../shared/server-address.ts';
import { createTestLog } from '../test-log.ts';
import { type SeenRequest, serve, type TestAnswer } from '../test-server.ts';
import { createHandshakeKeeper } from './handshake.ts';
import { createServerLink, type ServerLinkDeps } from './server-link.ts';
import { createServerSession, type SigningSession } from './server-session.ts';
import type { StoredSession } from './token-store.ts';

const credentials = { email: 'anna@example.ru', password: 'secret' };
const otherServer = 'https://two.example';

/**
 * Builds a link to a fresh test server. Properties in the second argument replace the default
 * dependencies, because they are spread last; `stored` is split off first, as it is the starting
 * content of the token file and no dependency.
 */
async function linkTo(
  answer: (request: SeenRequest) => TestAnswer | Promise<TestAnswer>,
  { stored = null, ...deps }: Partial<ServerLinkDeps> & { stored?: StoredSession | null } = {},
) {
  const { address } = await serve(answer);
  const { logger } = createTestLog();
  // An object rather than a bare variable, so that tests see later writes and can plant a session
  // themselves.
  const file = { stored };
  const events: string[] = [];
  const sessions: SigningSession[] = [];
  const openBrowser = vi.fn(async (_url: string) => {});
  const link = createServerLink({
    initial: address,
    locked: false,
    logger,
    tokens: {
      persistenceEnabled: true,
      // Mirrors a token file with room for one session: a matching origin keeps it, another origin
      // takes it out and hands it back as foreign, which makes the link revoke it. With an empty
      // file both fields are null and nothing is revoked.
      take(origin) {
        if (file.stored?.origin === origin) return { token: file.stored.token, foreignSession: null };
        const foreignSession = file.stored;
        file.stored = null;
        return { token: null, foreignSession };
      },
      save: (origin, token) => {
        file.stored = { origin, token };
      },
      clear: () => {
        file.stored = null;
      },
    },
    connect(address, isCurrent, tokenStore) {
      const session = createServerSession({
        address,
        tokenStore,
        logger,
        onLoginRequired() {},
        // Recorded only for the current connection, as the real wiring does; a sign-in finishing
        // on a replaced connection leaves no `signed in` event.
        onStateChanged: ({ authenticated }) => isCurrent() && events.push(`signed in: ${authenticated}`),
      });
      sessions.push(session);
      return { session, handshake: createHandshakeKeeper(address) };
    },
    revoke: ({ origin, token }) => events.push(`revoke ${token} at ${origin}`),
    persist: (origin) => events.push(`store ${origin}`),
    leaveAccount: async () => void events.push('leave account'),
    switched: ({ serverOrigin }) => events.push(`switched to ${serverOrigin}`),
    openBrowser,
    bringWindowForward() {},
    ...deps,
  });
  return { address, link, file, events, sessions, openBrowser };
}

/**
 * Carries the token twice, since a password sign-in takes it from the header and a code exchange
 * from the body.
 */
const signsIn = () => ({ headers: { 'set-auth-token': 'fresh' }, body: { token: 'fresh' } });

test('the server can be changed by whoever is signed out, and what comes late from the old one is ended there', async () => {
  const { address, link, file, events, sessions } = await linkTo(signsIn);
  // Spaces, capitals and a closing slash don't make another address, so nothing is stored and no
  // account is left.
  expect(await link.switchTo(` ${address.origin.toUpperCase()}/ `)).toEqual({ ok: true, switched: false });
  expect(events).toEqual([]);
  expect(await link.switchTo(otherServer)).toEqual({ ok: true, switched: true });
  // The address is stored first, because a failure there must stop the switch. Leaving the account
  // starts before the new connection is announced.
  const switching = [`store ${otherServer}`, 'leave account', `switched to ${otherServer}`];
  expect(events).toEqual(switching);
  expect(link.session().state()).toMatchObject({ serverOrigin: otherServer, authenticated: false });

  // Plays the new connection's saved session, which the old connection must not overwrite or
  // erase.
  file.stored = { origin: otherServer, token: 'of the new connection' };
  const [old] = sessions;
  await old?.exchangeCode('code', 'state');
  await old?.logout();
  expect(file.stored).toEqual({ origin: otherServer, token: 'of the new connection' });
  // The late exchange reaches the guarded `save`, which revokes `fresh` instead of writing it. The
  // logout adds no event: its `clear` is skipped, and its own request goes straight to the test
  // server.
  expect(events).toEqual([...switching, `revoke fresh at ${address.origin}`]);
});

test('a session left by another server is ended there at the start', async () => {
  const { link, events } = await linkTo(signsIn, { stored: { origin: otherServer, token: 'left' } });
  expect(events).toEqual([`revoke left at ${otherServer}`]);
  expect(link.session().getToken()).toBeNull();
});

test('a start that knows no server leaves the session for when its server is named again', async () => {
  const { link, events } = await linkTo(signsIn, {
    initial: NO_SERVER,
    stored: { origin: otherServer, token: 'kept' },
  });
  // Without an address the store isn't asked at all; asking would have taken the session out of
  // the file as foreign.
  expect([link.session().getToken(), events]).toEqual([null, []]);
  await link.switchTo(otherServer);
  expect(link.session().getToken()).toBe('kept');
});

test('the server stays while it matters, and the person is told why', async () => {
  const refusal = async (link: { switchTo(address: string): Promise<object> }, address = otherServer) =>
    (await link.switchTo(address)) as { ok: false; message: string };

  const locked = await linkTo(signsIn, { locked: true });
  // Even `junk` gets the message about the variable, because the lock is checked before the
  // address is parsed.
  expect((await refusal(locked.link, 'junk')).message).toMatch(/ORVANTA_SERVER_URL/);

  const { link, events } = await linkTo(signsIn);
  // Deliberately not awaited: the link counts the sign-in before its first wait, so the next call
  // already finds one under way.
  const signingIn = link.login(credentials);
  expect((await refusal(link)).message).toBe('Дождитесь окончания входа, потом меняйте сервер.');
  await signingIn;
  expect((await refusal(link)).message).toBe('Сначала выйдите из аккаунта, потом меняйте адрес.');
  await link.session().logout();
  expect((await refusal(link, 'http://two.example')).message).toMatch(/https/);
  // No `store` or `switched to` entry among them: the refused changes left nothing behind.
  expect(events).toEqual(['signed in: true', 'signed in: false']);

  const unwritable = await linkTo(signsIn, {
    persist() {
      throw new Error('read-only');
    },
  });
  expect((await refusal(unwritable.link)).message).toMatch(/^Не удалось сохранить адрес/);
  // The new connection opens only after the address is stored, so a failed write leaves the link
  // where it was.
  expect(unwritable.link.session().address()).toEqual(unwritable.address);
});

test('one browser sign-in at a time, which a change of the server ends', async () => {
  const { link, openBrowser } = await linkTo(signsIn);
  // The second call joins the first attempt and gets its result, which is why the browser opens
  // once and both end as cancelled.
  const results = [link.signInWithBrowser(), link.signInWithBrowser()];
  await vi.waitFor(() => expect(openBrowser).toHaveBeenCalledOnce());
  // Waiting for the person in the browser doesn't block a switch; only the exchange of the code
  // counts as signing in.
  expect(await link.switchTo(otherServer)).toMatchObject({ switched: true });
  const cancelled = { ok: false, code: 'cancelled' };
  expect(await Promise.all(results)).toEqual([cancelled, cancelled]);

  void link.signInWithBrowser();
  await vi.waitFor(() => expect(openBrowser).toHaveBeenCalledTimes(2));
  expect(openBrowser.mock.lastCall?.[0]).toMatch(`${otherServer}/login`);
  link.cancelBrowserSignIn();
  // A cancelled attempt is over, so this call starts a new one and opens the browser a third time.
  void link.signInWithBrowser();
  await vi.waitFor(() => expect(openBrowser).toHaveBeenCalledTimes(3));
  link.cancelBrowserSignIn();
});

test('the browser brings the person back signed in', async () => {
  const { link, file, openBrowser } = await linkTo(signsIn);
  const signedIn = link.signInWithBrowser();
  await vi.waitFor(() => expect(openBrowser).toHaveBeenCalled());
  const { searchParams } = new URL(openBrowser.mock.calls[0]?.[0] ?? '');
  const query = new URLSearchParams({ code: 'one', state: searchParams.get('state') ?? '' });
  // Plays the browser's return: the port and the state both come from the address that the link
  // asked to open.
  await fetch(`http://127.0.0.1:${searchParams.get('port')}/callback?${query}`);
  expect(await signedIn).toEqual({ ok: true });
  expect(file.stored?.token).toBe('fresh');
});
