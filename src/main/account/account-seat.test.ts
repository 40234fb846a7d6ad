import { expect, test, vi } from 'vitest';
import { AccountSeat, AccountUnknown, type SeatedBlock } from './account-seat.ts';

function seatOf({ dispose = async () => {} }: { dispose?: () => Promise<void> } = {}) {
  const events: string[] = [];
  // Read anew at each `identify`, so a test changes the person by assigning `userId`.
  const session: { userId: string | null } = { userId: 'anna' };
  const seat = new AccountSeat<SeatedBlock>({
    identify: async () => session.userId,
    build(userId) {
      events.push(`build ${userId}`);
      return {
        userId,
        suspend: () => events.push(`suspend ${userId}`),
        resume: () => events.push(`resume ${userId}`),
        async dispose() {
          events.push(`dispose ${userId}`);
          await dispose();
        },
      };
    },
    disposeTimeoutMs: 20,
    warn: (message) => events.push(message),
  });
  return { seat, events, session };
}

test('requests that come at once share one block', async () => {
  const { seat, events } = seatOf();
  // Neither call finds an active block, and the second gets the seating promise that the first has
  // left pending, hence one build.
  const [first, second] = await Promise.all([seat.ready(), seat.ready()]);
  expect(first).toBe(second);
  expect(events).toEqual(['build anna', 'resume anna']);
});

test('the same person gets the parked block back, another person a new one', async () => {
  const { seat, events, session } = seatOf();
  const block = await seat.ready();
  seat.park();
  expect(seat.active()).toBeNull();
  // Parking keeps the block, and `identify` still says anna, so it is resumed without a build. For
  // boris the ids differ, and anna's block is disposed before his is built.
  expect(await seat.ready()).toBe(block);
  session.userId = 'boris';
  seat.park();
  expect((await seat.ready()).userId).toBe('boris');
  expect(events.slice(2)).toEqual([
    'suspend anna',
    'resume anna',
    'suspend anna',
    'dispose anna',
    'build boris',
    'resume boris',
  ]);
});

test('a sign-out while the block is being built leaves nobody seated', async () => {
  const { seat, events } = seatOf();
  const seating = seat.seat();
  // Releasing before the build would end the attempt while it still asks who it is, and there
  // would be no block to dispose.
  await vi.waitFor(() => expect(events).toContain('build anna'));
  // Taking apart goes through the same one-at-a-time queue as seating, so it runs after the
  // attempt and finds the block that was built.
  const released = seat.release();
  await Promise.all([seating, released]);
  expect(seat.current()).toBeNull();
  expect(events.at(-1)).toBe('dispose anna');
});

test('a block that never ends does not hold up the next person', async () => {
  const { seat, events } = seatOf({ dispose: () => new Promise(() => {}) });
  await seat.ready();
  await seat.release();
  // `release` settled by the 20 ms limit, as this `dispose` never does.
  expect(events).toContain('Account block did not dispose within 20 ms; moving on without it');
  await seat.dispose();
  // Once the seat is disposed, every attempt yields null, which `ready` turns into
  // `AccountUnknown`.
  await expect(seat.ready()).rejects.toThrow(AccountUnknown);
});

test('a block that ends badly is told of, and is gone all the same', async () => {
  const { seat, events } = seatOf({ dispose: () => Promise.reject(new Error('stuck')) });
  await seat.ready();
  await seat.release();
  // The rejection is caught and becomes a warning, so `release` itself still resolves.
  expect(events.at(-1)).toBe('Account block did not dispose cleanly: stuck');
  expect(seat.current()).toBeNull();
});

test('nobody who leaves waits for a server that does not say who they are', async () => {
  const seat = new AccountSeat<SeatedBlock>({ identify: () => new Promise(() => {}), build: vi.fn() });
  const seating = seat.seat();
  // Ends the attempt's turn, which wins the race against `identify`; otherwise the queue would
  // stay occupied and `release` would never settle.
  await seat.release();
  expect(await seating).toBeNull();
  // The release opened a new turn, so this attempt hangs in `identify` again until `dispose` ends
  // it.
  void seat.seat();
  await seat.dispose();
});
