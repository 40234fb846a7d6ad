/*
 * Signs in two people one after the other on a real account seat whose blocks only log what is
 * done to them, and checks the order of the log.
 */
import { expect, test } from 'vitest';
import { AccountSeat, type SeatedBlock } from './account-seat.ts';
import { createSignInChanges } from './sign-in-changes.ts';

test('signed in over another person, nobody works with the services of the other', async () => {
  const events: string[] = [];
  let userId = '';
  const accounts = new AccountSeat<SeatedBlock>({
    async identify() {
      events.push('who is it?');
      return userId;
    },
    build: (userId) => ({
      userId,
      suspend: () => events.push(`${userId} waits`),
      resume: () => events.push(`${userId} works`),
      dispose: async () => void events.push(`${userId} is gone`),
    }),
  });
  const app = { accounts, push() {}, seating: { seatAccount: () => accounts.seat() } };
  const onChanged = createSignInChanges(app as never, { sessionLive() {}, signedOut() {} });
  for (userId of ['anna', 'boris']) {
    onChanged({ authenticated: true } as never);
    await accounts.seat();
  }
  // Anna waits before the server is asked who has come, and is gone before Boris works. The
  // handler and the test both call seat, yet each sign-in asks only once.
  expect(events).toEqual(['who is it?', 'anna works', 'anna waits', 'who is it?', 'anna is gone', 'boris works']);
});
