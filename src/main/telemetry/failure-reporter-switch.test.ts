/*
 * Drives the switch with a scripted `read` and fake timers, so the minute of trust and the second
 * of patience pass without real waiting. The first test counts how many replies are left to see
 * when a request was made; the second holds a reply back by hand.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { BoxReply } from '../../shared/box-reply.ts';
import { createLogger } from '../log/create-logger.ts';
import { createFailureReporterSwitch } from './failure-reporter-switch.ts';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const replyWith = (failureReporterEnabled: boolean): BoxReply => ({
  outcome: 'response',
  status: 200,
  body: {
    dsn: '',
    telemetryEnabled: false,
    environment: '',
    release: '',
    acceptedDocumentMimes: [],
    failureReporterEnabled,
  },
});

test('is off until the server says otherwise, asks once a minute and keeps the last word when it fails', async () => {
  const replies: (BoxReply | Error)[] = [
    replyWith(true),
    new Error('broken'),
    { outcome: 'unreachable' },
    replyWith(false),
  ];
  const log: string[] = [];
  const { allowed } = createFailureReporterSwitch({
    async read() {
      // Each read consumes one entry; an `Error` entry, or an empty list, makes the read reject.
      const reply = replies.shift();
      if (!reply || reply instanceof Error) throw reply;
      return reply;
    },
    logger: createLogger('chat', (line) => log.push(JSON.parse(line).message)),
  });
  expect(await Promise.all([allowed(), allowed()])).toEqual([true, true]);
  vi.advanceTimersByTime(59_000);
  expect(await allowed()).toBe(true);
  // Four replies less one: the two simultaneous calls shared a request, and at 59 s the value was
  // still fresh.
  expect(replies).toHaveLength(3);
  vi.advanceTimersByTime(2_000);
  // At 61 s the value is stale. The error and the unreachable reply keep `true` without renewing
  // it, so each call asks again until `false` arrives.
  expect([await allowed(), await allowed(), await allowed()]).toEqual([true, true, false]);
  expect(log).toEqual(Array(2).fill('chat: could not read the failure reporter switch'));
});

test('a turn waits a second at most; a late answer serves the next', async () => {
  let answer = (_: BoxReply) => {};
  const { allowed } = createFailureReporterSwitch({
    read: () => new Promise((settle) => (answer = settle)),
    logger: createLogger('chat', () => {}),
  });
  const first = allowed();
  await vi.advanceTimersByTimeAsync(1_000);
  expect(await first).toBe(false);
  // Settles the first read, still pending, which the second call joins.
  answer(replyWith(true));
  expect(await allowed()).toBe(true);
});
