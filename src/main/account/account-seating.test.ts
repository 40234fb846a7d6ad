import { afterEach, expect, test, vi } from 'vitest';
import { BrowserUnavailable } from '../browser/browser-refusals.ts';
import { createLogger } from '../log/create-logger.ts';
import type { AccountBlock } from './account-block.ts';
import { AccountSeat } from './account-seat.ts';
import { createAccountSeating } from './account-seating.ts';

// Some tests switch to fake timers; left on, they would stall later tests that rely on real ones.
afterEach(() => void vi.useRealTimers());

function createSeating() {
  // Two separate facts: with `signedIn` true and `account` null, the person is signed in but the
  // server can't say who they are, which is the case that leads to a retry.
  const server = { signedIn: true, account: null as string | null };
  const ensureEngine = vi.fn<() => Promise<void>>(async () => {});
  const events: string[] = [];
  const accounts = new AccountSeat<AccountBlock>({
    async identify() {
      events.push('who is it?');
      return server.account;
    },
    build: (userId) =>
      ({
        userId,
        chat: { ensureEngine },
        suspend: () => events.push(`${userId} waits`),
        resume: () => events.push(`${userId} works`),
        dispose: async () => void events.push(`${userId} is gone`),
      }) as unknown as AccountBlock,
  });
  const pages: string[] = [];
  const seating = createAccountSeating({
    accounts,
    browserTabs: {
      closeAll: async () => void pages.push('close'),
      personChanged: () => void pages.push('wait'),
      retryAccount() {},
    },
    reporting: {
      bugReports: { drain: async () => {} } as never,
      identifyPerson() {},
      sessionLive() {},
      signedOut() {},
    },
    logger: createLogger('test', () => {}),
    serverLink: { session: () => ({ state: () => ({ authenticated: server.signedIn }) }) as never },
  });
  return { seating, accounts, server, ensureEngine, pages, events };
}

test('a signed-in person whom the server could not name is seated later, and the engine started', async () => {
  vi.useFakeTimers();
  const { seating, accounts, server, ensureEngine } = createSeating();
  // Both calls share one attempt and both fail, but the second finds the retry timer already set.
  // Two timers would start the engine twice.
  await Promise.all([seating.seatAccount(), seating.seatAccount()]);
  server.account = 'anna';
  // The retry is due after 10 s: at 9 s nobody is seated though the server could name anna by now,
  // and one second later she is. The engine is started by the retry, not by `seatAccount`.
  await vi.advanceTimersByTimeAsync(9000);
  expect(accounts.current()).toBeNull();
  await vi.advanceTimersByTimeAsync(1000);
  expect(accounts.current()?.userId).toBe('anna');
  expect(ensureEngine).toHaveBeenCalledOnce();
});

test('signed in over another person, nobody works with the services of the other', async () => {
  const { seating, accounts, server, events } = createSeating();
  // The loop assigns straight into `server.account`, so each round signs in the next person.
  for (server.account of ['anna', 'boris']) {
    seating.sessionChanged({ authenticated: true });
    // Joins the attempt that `sessionChanged` has started without waiting for it. Without this,
    // the second sign-in would interrupt anna's seating before she worked.
    await accounts.seat();
  }
  // Anna is suspended before the server is even asked who signed in, so her services stand still
  // while that is unknown.
  expect(events).toEqual(['who is it?', 'anna works', 'anna waits', 'who is it?', 'anna is gone', 'boris works']);
});

test('leaving the server ends the attempts', async () => {
  vi.useFakeTimers();
  const { seating, accounts, server } = createSeating();
  await seating.seatAccount();
  await seating.leave();
  server.account = 'anna';
  // Long enough for two retries; had `leave` not cleared the timer, anna would be seated by now.
  await vi.advanceTimersByTimeAsync(20_000);
  expect(accounts.current()).toBeNull();
});

test('web pages wait for a person whose session has run out, and close with one who leaves', async () => {
  const { seating, pages } = createSeating();
  seating.sessionChanged({ authenticated: false });
  expect(pages).toEqual(['wait']);
  await seating.leave();
  expect(pages).toEqual(['wait', 'close']);
});

test('the browser learns whose it is, and never of somebody who has left meanwhile', async () => {
  const { seating, server } = createSeating();
  // Both refusals start as `AccountUnknown`; whether the session is still signed in decides
  // between `offline` and `signed-out`.
  await expect(seating.currentAccountId()).rejects.toMatchObject({ reason: 'offline' });
  server.signedIn = false;
  await expect(seating.currentAccountId()).rejects.toMatchObject({ reason: 'signed-out' });

  server.account = 'anna';
  const asked = seating.currentAccountId();
  // The seat still finds anna, but the count of sign-outs has changed since the question was
  // asked, so the answer is withheld. The next question starts from the new count and gets her id.
  seating.sessionChanged({ authenticated: false });
  await expect(asked).rejects.toBeInstanceOf(BrowserUnavailable);
  expect(await seating.currentAccountId()).toBe('anna');
});

test('a clicked task is opened once, and only for its own account', async () => {
  const { seating, server } = createSeating();
  server.account = 'anna';
  await seating.seatAccount();
  seating.askForTask('boris', 'chat-1');
  // Taking a request clears it even when it belongs to another account, so the one for boris is
  // dropped, not kept for him.
  expect(seating.takeTaskOpen()).toBeNull();
  seating.askForTask('anna', 'chat-2');
  expect([seating.takeTaskOpen(), seating.takeTaskOpen()]).toEqual(['chat-2', null]);
});
