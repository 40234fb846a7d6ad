/*
 * Tests the browser login against a running box: the form is posted, the redirect is read for its
 * code, and the code is exchanged for a token. A shared opener supplies these steps, so the tests
 * differ only in what they disturb: the state, the clock, the account or the request.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { openTestBox } from '../open-test-box.ts';
import type { PrintedAccount } from './first-accounts.ts';

const STATE = 'state-of-the-application';

// Restores the real clock even when a test fails halfway; otherwise the next one would run with a
// frozen date.
afterEach(() => void vi.useRealTimers());

async function openLogin() {
  // Returned to the tests as the same object, so that one of them can switch the setting while the
  // box runs.
  const settings = { browserSignIn: true };
  const { box, accounts, signIn } = await openTestBox({ settings });
  // Redirects are left unfollowed, because the test reads the location itself and starts no
  // application on that port.
  const submit = ({ email, password }: Pick<PrintedAccount, 'email' | 'password'>, headers = {}, port = '4321') =>
    fetch(`${box.origin}/login?port=${port}&state=${STATE}`, {
      method: 'POST',
      headers,
      body: new URLSearchParams({ email, password }),
      redirect: 'manual',
    });
  const codeFor = async (account: PrintedAccount) => {
    const back = new URL((await submit(account)).headers.get('location') ?? '');
    expect([back.origin, back.pathname]).toEqual(['http://127.0.0.1:4321', '/callback']);
    expect(back.searchParams.get('state')).toBe(STATE);
    return back.searchParams.get('code');
  };
  const exchange = async (code: string | null, state = STATE) => {
    const answer = await fetch(`${box.origin}/api/desktop-sign-in/exchange`, {
      method: 'POST',
      body: JSON.stringify({ code, state }),
    });
    return { status: answer.status, body: (await answer.json()) as { token?: string; error?: string } };
  };
  return { box, settings, signIn, submit, codeFor, exchange, member: accounts[0]! };
}

test('the browser comes back with a code that opens one session, and only for the state it was made for', async () => {
  const { box, codeFor, exchange, member } = await openLogin();
  expect(await (await fetch(`${box.origin}/api/sign-in-methods`)).json()).toEqual({ methods: ['password', 'yandex'] });

  const code = await codeFor(member);
  const { token } = (await exchange(code)).body;
  const me = await fetch(`${box.origin}/v1/me`, { headers: { authorization: `Bearer ${token}` } });
  expect(await me.json()).toMatchObject({ user: { email: member.email }, groups: [] });
  const refused = { status: 400, body: { error: 'invalid_code' } };
  expect(await exchange(code)).toEqual(refused);

  const stolen = await codeFor(member);
  // A try with the wrong state uses the code up: the next line sends the right state and is
  // refused as well.
  expect(await exchange(stolen, 'state-of-somebody-else')).toEqual(refused);
  expect(await exchange(stolen)).toEqual(refused);

  const late = await codeFor(member);
  // Only Date is faked, so the timers that the requests may need keep running. The clock stands
  // just over a minute after the code was made.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 60_001 });
  expect(await exchange(late)).toEqual(refused);
});

test('somebody who is blocked is told so by the exchange', async () => {
  const { signIn, codeFor, exchange, member } = await openLogin();
  const code = await codeFor(member);
  const owner = await signIn('owner');
  const { users } = (await owner('GET /api/auth/admin/list-users')).body;
  // Bans the first listed user, so the test relies on the list opening with the member.
  await owner('POST /api/auth/admin/ban-user', { userId: users[0].id });
  // One code is from before the ban and one from after it. The form still redirects a banned
  // person with a code; the refusal comes at the exchange.
  for (const own of [code, await codeFor(member)]) {
    expect(await exchange(own)).toEqual({ status: 403, body: { error: 'sign_in_refused' } });
  }
});

test('a wrong password stays on the page with the address as text, and nothing leads away from this machine', async () => {
  const { settings, submit, member } = await openLogin();
  // The quote and bracket would end the value attribute and open a tag if the address were put
  // back unescaped.
  const answer = await submit({ email: '"><script>@orvanta.test', password: 'wrong' });
  expect([answer.status, answer.headers.get('location')]).toEqual([401, null]);
  const page = await answer.text();
  expect(page).toContain('Неверная почта или пароль');
  expect(page).not.toContain('<script>');

  for (const port of ['80', '4321@example.org', '99999']) {
    const stray = await submit(member, {}, encodeURIComponent(port));
    expect([port, stray.status, stray.headers.get('location')]).toEqual([port, 400, null]);
  }
  // The password is right here, so the 403 comes from the origin alone. Browsers send the text
  // null for an origin they won't name.
  for (const origin of ['https://example.org', 'null']) {
    expect([origin, (await submit(member, { origin })).status]).toEqual([origin, 403]);
  }
  settings.browserSignIn = false;
  expect((await submit(member)).status).toBe(400);
});
