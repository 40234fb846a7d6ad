/*
 * Checks createPictureHistory and versionSteps against an in-memory server that each test changes
 * through the shared server object. Timers are faked, so the retries that follow() starts run only
 * when a test moves the clock. open() builds a history for PICTURE, starts it and lets the first
 * reading finish, after which steps() and source() read the current state at every call.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Bridge } from '../../../bridge/bridge.ts';
import type { ArtifactVersionView } from '../../../contract/artifacts.ts';
import { refusal, success } from '../../../shared/result.ts';
import { createPictureHistory, versionSteps } from './picture-history.ts';
import type { Picture } from './shelf.ts';

/**
 * Has to match OFFLINE_RETRY_MS of the history, which isn't exported: with a smaller number the
 * clock would stop short of the retry.
 */
const RETRY_MS = 15_000;

/**
 * Only n and spec are filled, hence the cast. The absent refresh comes out of the history as null.
 */
const stored = (n: number) => ({ n, spec: { title: `Версия ${n}` } }) as unknown as ArtifactVersionView;

/** A server that has these versions, as long as it can be reached. */
const server = { versions: [1, 3], isUp: true, kept: null as number | null };
const chat = {
  async artifactVersion({ version }) {
    // While down, the server's answer stands for the device's copy: with kept 3, version 3 comes
    // marked offline and version 1 is refused.
    if (!server.isUp)
      return server.kept === version ? { ...success(stored(version)), offline: true } : refusal('unreachable');
    // The reason matters: not_found drops a version from the list, while unreachable marks the
    // history as offline.
    return server.versions.includes(version) ? success(stored(version)) : refusal('not_found');
  },
  artifactVersions: async () => (server.isUp ? success(server.versions.map(stored)) : refusal('unreachable')),
} satisfies Pick<Bridge['chat'], 'artifactVersion' | 'artifactVersions'>;

/**
 * Version 3 is the history's own, so go(3) returns to it without asking the server. A null spec
 * leaves nothing to draw from the chat.
 */
const PICTURE: Picture = {
  artifactId: 'a',
  version: 3,
  title: 'Продажи',
  saved: true,
  callId: 'c',
  at: '0.0',
  spec: null,
};

async function open(change: Partial<Picture> = {}) {
  const picture = { ...PICTURE, ...change };
  const history = createPictureHistory(picture, chat);
  const stop = history.follow();
  // Lets the promises of the first reading settle without reaching the interval.
  await vi.advanceTimersByTimeAsync(0);
  return {
    ...{ history, stop },
    steps: () => versionSteps(picture, history.state),
    // A version stepped to hides the base, as it does in the panel.
    source: () => history.state.viewed?.source ?? history.state.base,
  };
}

beforeEach(() => {
  vi.useFakeTimers();
  Object.assign(server, { versions: [1, 3], isUp: true, kept: null });
});
afterEach(() => void vi.useRealTimers());

test('the versions of a dashboard are gone through one by one, and one that was deleted drops out', async () => {
  server.versions = [1, 2, 3];
  const { history, steps, source } = await open();
  expect(steps()).toMatchObject({ state: 'ready', total: 3, back: 2, forward: null });
  // Deleted after the list was read, so 2 is still offered until go(2) fails and turns [1, 2, 3]
  // into [1, 3]. The total stays 3, being the highest number and not a count.
  server.versions = [1, 3];
  expect(await history.go(2)).toBe('not_found');
  expect(steps()).toMatchObject({ total: 3, back: 1 });
  expect(await history.go(1)).toBe(null);
  expect(source()).toMatchObject({ spec: { title: 'Версия 1' } });
  expect(steps()).toMatchObject({ back: null, forward: 3 });
  expect(await history.go(3)).toBe(null);
  expect(source()).toMatchObject({ spec: { title: 'Версия 3' } });
});

test('whoever goes back before the other version has come stays there', async () => {
  const { history, source } = await open();
  const late = history.go(1);
  // Clears awaited, so the answer for version 1 is dropped when it comes.
  void history.go(3);
  await late;
  expect(source()).toMatchObject({ spec: { title: 'Версия 3' } });
});

test('a version that the server has told of can be stepped to', async () => {
  const { history, steps } = await open();
  server.versions = [1, 3, 4, 5];
  // 5 is above the highest known version, 3, which makes the history read the list again.
  history.notice(5);
  await vi.advanceTimersByTimeAsync(0);
  expect(steps()).toMatchObject({ total: 5, back: 1, forward: 4 });
});

test('without the server one can only go back to the latest version, and all is there again with it', async () => {
  const { history, steps } = await open();
  await history.go(1);
  server.isUp = false;
  server.versions = [1, 2, 3];
  expect(await history.go(2)).toBe('unreachable');
  // Offline, the only step left is from 1 to the version the panel was opened with, skipping 2.
  expect(steps()).toMatchObject({ state: 'offline', total: 3, back: null, forward: 3 });
  server.isUp = true;
  await vi.advanceTimersByTimeAsync(RETRY_MS);
  expect(steps()).toMatchObject({ state: 'ready', back: null, forward: 2 });
});

const IN_CHAT = { title: 'Из чата', blocks: [{ id: 'note', kind: 'note', text: 'Всё по плану' }] };

test.each([
  ['from the chat', { spec: IN_CHAT }, null, { kind: 'shown', unsaved: true, spec: IN_CHAT }],
  ['as this device has kept it', {}, 3, { kind: 'shown', unsaved: false, offline: true }],
  ['not at all', {}, null, { kind: 'missing', reason: 'unreachable' }],
  ['not without its numbers', { spec: { ...IN_CHAT, version: 2 } }, null, { kind: 'missing', reason: 'unreachable' }],
])('a dashboard that the server can’t give is drawn %s, until it can', async (_, change, kept, expected) => {
  Object.assign(server, { isUp: false, kept });
  const { source, stop } = await open(change);
  expect(source()).toMatchObject(expected);
  const before = source();
  await vi.advanceTimersByTimeAsync(RETRY_MS);
  // toBe, since a failed retry must leave the very same object in place.
  expect(source()).toBe(before);
  server.isUp = true;
  await vi.advanceTimersByTimeAsync(RETRY_MS);
  expect(source()).toEqual({ kind: 'shown', spec: { title: 'Версия 3' }, unsaved: false, refresh: null });
  stop();
  // An interval left running would be counted here.
  expect(vi.getTimerCount()).toBe(0);
});

test('a kept dashboard keeps its spec when the server has the same: what the reader has opened stays', async () => {
  Object.assign(server, { isUp: false, kept: 3 });
  const { source } = await open();
  const before = source();
  server.isUp = true;
  await vi.advanceTimersByTimeAsync(RETRY_MS);
  expect(source()).not.toHaveProperty('offline');
  // The server builds a new object for each answer, so identity holds only if the history puts the
  // known spec back when both read the same as JSON.
  expect('spec' in before && before.spec).toBe((source() as typeof before & { spec: unknown }).spec);
});

test('one that was never saved is drawn from the chat and has no other versions', async () => {
  // For an unsaved picture follow() reads nothing; the spec from the chat is shown at once.
  const { source, steps } = await open({ saved: false, spec: {} });
  expect(source()).toMatchObject({ kind: 'shown', unsaved: true });
  expect(steps()).toBe(null);
});
