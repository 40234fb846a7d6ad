/*
 * Runs the handshake and the choice of sign-in screen against a test server that gives prepared
 * answers. The keeper's clock is passed in, so the age of a verdict is tested without waiting, and
 * the list of seen requests shows when the keeper asked again.
 */
import { expect, test } from 'vitest';
import { CONTRACT_VERSION } from '../../../contract/versions.ts';
import { serve, type TestAnswer } from '../test-server.ts';
import { checkServer, createHandshakeKeeper } from './handshake.ts';
import { readSignInScreen } from './sign-in-requests.ts';

// The numbers are relative to CONTRACT_VERSION, so raising it doesn't break them. An object
// without the field is 'missing', while a body that is not an object, or a field that is not a
// positive whole number, is 'unreadable'.
test.each<[unknown, string, number | null]>([
  [{ contract: CONTRACT_VERSION }, 'match', CONTRACT_VERSION],
  [{ contract: CONTRACT_VERSION - 1 }, 'box_older', CONTRACT_VERSION - 1],
  [{ contract: CONTRACT_VERSION + 1 }, 'box_newer', CONTRACT_VERSION + 1],
  [{}, 'missing', null],
  [{ contract: String(CONTRACT_VERSION) }, 'unreadable', null],
  [{ contract: 9.5 }, 'unreadable', null],
  [[CONTRACT_VERSION], 'unreadable', null],
  ['ok', 'unreadable', null],
])('a server that says %j: %s', async (body, verdict, box) => {
  const { address } = await serve(() => ({ body }));
  const keeper = createHandshakeKeeper(address);
  expect(await keeper.read()).toMatchObject({ verdict, box, app: CONTRACT_VERSION });
  const notice = keeper.current()?.message;
  expect(notice === null).toBe(verdict === 'match');
  expect(await checkServer(address)).toEqual({ reachable: true, verdict, notice });
});

test('a verdict is kept for five minutes, whatever is done to the clock, and longer while the server does not answer', async () => {
  let time = 0;
  let status = 503;
  const { address, seen } = await serve(() => ({ status, body: { contract: CONTRACT_VERSION } }));
  const keeper = createHandshakeKeeper(address, () => time);
  // Two reads at once share one running request, and a 503 leaves nothing to remember.
  expect(await Promise.all([keeper.read(), keeper.read()])).toEqual([null, null]);
  expect(seen).toHaveLength(1);
  expect(await checkServer(address)).toEqual({ reachable: false });

  status = 200;
  expect(await keeper.read()).toMatchObject({ verdict: 'match' });
  time = 4 * 60_000;
  await keeper.read();
  // The failed read, checkServer and the first good read make three; at four minutes the verdict
  // is still fresh and adds none.
  expect(seen).toHaveLength(3);

  status = 503;
  time = 6 * 60_000;
  // At six minutes the verdict is too old and the server is asked, but its failure doesn't erase
  // what was known.
  expect(await keeper.read()).toMatchObject({ verdict: 'match' });
  expect(seen).toHaveLength(4);

  // The clock now stands an hour before the verdict was taken. Checking only the upper limit would
  // call it fresh until the clock caught up, so the keeper asks again.
  time = -60 * 60_000;
  await keeper.read();
  expect(seen).toHaveLength(5);
});

// A 404 falls back to the password screen, while a 500, an empty list or an unfamiliar method
// gives 'unknown'.
test.each<[TestAnswer, string]>([
  [{ body: { methods: ['password', 'yandex'] } }, 'yandex'],
  [{ body: { methods: ['password'] } }, 'password'],
  [{ status: 404 }, 'password'],
  [{ body: { methods: ['password', 'other'] } }, 'unknown'],
  [{ body: { methods: [] } }, 'unknown'],
  [{ status: 500 }, 'unknown'],
])('sign-in methods answered %j: %s', async (answer, screen) => {
  const { address } = await serve(() => answer);
  expect(await readSignInScreen(address)).toBe(screen);
});
