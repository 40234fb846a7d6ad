/*
 * Counts the readings that reach the fake bridge while keepSessionsFresh listens to engine events,
 * with fake timers to measure the wait after a turn.
 */
import { QueryClient, QueryObserver } from '@tanstack/react-query';
import { afterEach, expect, test, vi } from 'vitest';
import { success } from '../../../shared/result.ts';
import { createLiveStore } from '../../live/live-store.ts';
import { main } from '../../testing/fake-bridge.ts';
import { keepSessionsFresh, localSessionsQuery } from './local-sessions.ts';

afterEach(() => {
  vi.useRealTimers();
});

test('the chats of this device are read anew when one changes, and once a title may have come after a turn', async () => {
  vi.useFakeTimers();
  main.reset({ answers: { chatListSessions: () => success([]) } });
  const cache = new QueryClient();
  // The subscribed observer keeps the query in use, so a reread happens at once.
  new QueryObserver(cache, localSessionsQuery(createLiveStore())).subscribe(() => {});
  const stop = keepSessionsFresh(cache);
  const readingsAfter = async (ms: number) => {
    await vi.advanceTimersByTimeAsync(ms);
    return main.received('chatListSessions').length;
  };
  expect(await readingsAfter(0)).toBe(1);

  for (const type of ['session.created', 'session.updated', 'session.deleted']) {
    main.event(type);
    await readingsAfter(0);
  }
  main.resumeEngineStream();
  // One first reading, three for the session events and one for the resumed stream make five.
  expect(await readingsAfter(0)).toBe(5);
  main.event('session.idle');
  // The wait is 800 ms: nothing at 799, the sixth reading one millisecond later.
  expect(await readingsAfter(799)).toBe(5);
  expect(await readingsAfter(1)).toBe(6);

  main.event('session.idle');
  // Stopping drops the timer already waiting as well as the subscription, so the count stays at
  // six.
  stop();
  main.event('session.updated');
  expect(await readingsAfter(10_000)).toBe(6);
});
