/*
 * Checks how long withRetries keeps trying, without really waiting. Each case gives a failure for
 * the seconds gone by, and the simulated time at which the attempts end must lie in its range,
 * with the lower bound included and the upper one not.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { faultInStream, lostConnection, refusedRequest } from './model-failure.ts';
import { withRetries } from './with-retries.ts';

const unreachable = () => lostConnection(new Error('connect ECONNREFUSED'), { answering: false });
const brokenOff = () => lostConnection(new Error('aborted'), { answering: true });
const overrun = () => faultInStream({ code: 'rate_limit_exceeded', type: 'requests' });
const unready = () => refusedRequest(502, '', null);

test.each([
  { title: 'an answer that breaks off each time is given up', failure: brokenOff, from: 10, to: 40 },
  { title: 'a server that only refuses is given up', failure: unready, from: 10, to: 40 },
  { title: 'a limit that is told by a word within the answer may pass', failure: overrun, from: 10, to: 40 },
  { title: 'a server that stays away is left to the application', failure: unreachable, from: 120, to: 200 },
  {
    title: 'a server that comes back after a minute is waited for',
    // The outage brings the longer patience, which must still hold when the 502 answers begin.
    // With waits of 2, 4, 8 and then 10 seconds, attempts fall at 64, 74 and 84, and the last
    // succeeds.
    failure: (seconds: number) => {
      if (seconds === 0) return brokenOff();
      if (seconds < 60) return unreachable();
      return seconds < 75 ? unready() : null;
    },
    from: 75,
    to: 90,
  },
])('$title', async ({ failure, from, to }) => {
  vi.useFakeTimers({ toFake: ['Date'] });
  onTestFinished(() => void vi.useRealTimers());
  const start = Date.now();
  const seconds = () => (Date.now() - start) / 1000;
  const turn = { sessionID: 'ses', signal: new AbortController().signal, report() {} };
  const step = async () => {
    const fault = failure(seconds());
    if (fault) throw fault;
  };
  // Moves the faked clock on and returns at once.
  const passTime = async (ms: number) => void vi.setSystemTime(Date.now() + ms);
  // Giving up and succeeding both end here; only the time counts.
  await withRetries(turn, step, () => {}, passTime).catch(() => {});
  expect(seconds()).toBeGreaterThanOrEqual(from);
  expect(seconds()).toBeLessThan(to);
});
