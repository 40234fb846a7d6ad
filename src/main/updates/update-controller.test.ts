/*
 * Drives the controller under fake timers, with a fake desktop, feed and updater. setUp builds a
 * world whose origin and answer are looked up at each check, so a test can change them midway.
 * fakeUpdater keeps the callbacks that the controller hands over, and the test decides through
 * them when a download advances, ends or fails. Time moves only when a test advances it, so settle
 * has to run before the result of a check is compared.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createFakeDesktop } from '../../platform/fake/fake-desktop.ts';
import type { UpdateState } from '../../shared/update-state.ts';
import { createLogger } from '../log/create-logger.ts';
import type { FeedAnswer } from './read-update-feed.ts';
import { createUpdateController, type UpdaterPort } from './update-controller.ts';

const MINUTE = 60_000;
const BASE = 'https://files.example.org/new/';

const offer = (version: string, base = BASE): FeedAnswer => ({
  kind: 'offered',
  offer: { version, base, installer: `${base}Setup.exe` },
});
const trouble: FeedAnswer = { kind: 'unavailable', reason: 'no connection' };
const none: FeedAnswer = { kind: 'none' };

beforeEach(() => {
  // Has to come before a controller is created, so that its pauses run on the fake clock.
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});
/** Lets everything happen that doesn't wait for a timer. */
const settle = () => vi.advanceTimersByTimeAsync(0);

/**
 * By default a Linux program without an updater, whose server offers nothing. Platform and
 * architecture are fixed, so the results don't depend on the machine. The cases below count on
 * 1.0.0 as the running version.
 */
function setUp(given: { updater?: UpdaterPort; platform?: NodeJS.Platform; answer?: FeedAnswer } = {}) {
  const desktop = createFakeDesktop({ packaged: true });
  const log: string[] = [];
  const states: UpdateState[] = [];
  const world = {
    desktop,
    log,
    states,
    origin: 'https://one.example.org',
    answer: (given.answer ?? none) as FeedAnswer | Promise<FeedAnswer>,
    asked: [] as string[],
    prepareForInstall: vi.fn(async () => {}),
  };
  const updates = createUpdateController({
    desktop,
    updater: given.updater ?? null,
    logger: createLogger('test', (line) => log.push(line)),
    // Read from world each time, so assigning world.origin acts as a move to another server.
    serverAddress: () => ({ origin: world.origin }),
    prepareForInstall: world.prepareForInstall,
    platform: given.platform ?? 'linux',
    architecture: 'arm64',
    // A question keeps the answer that was set when it was asked; a later assignment affects only
    // the next one.
    async readFeed({ origin }) {
      world.asked.push(origin);
      return world.answer;
    },
  });
  // The initial state isn't told, so states holds changes alone and stays empty when nothing is
  // offered.
  updates.subscribe((state) => states.push(state));
  // Extends world itself instead of copying it, because the callbacks above read from that object.
  return Object.assign(world, { updates });
}

function fakeUpdater() {
  const fake = {
    offered: { version: '1.2.0', links: [`${BASE}Setup.exe`] },
    installsOnQuit: false,
    // These three do nothing until the controller has registered its listener or begun a download.
    progress: (_: number): void => {},
    endDownload: (_?: Error): void => {},
    tellError: (_: Error): void => {},
    quitAndInstall: vi.fn(),
  };
  const port: UpdaterPort = {
    check: async () => fake.offered,
    download(onProgress) {
      fake.progress = onProgress;
      return new Promise((resolve, reject) => {
        // The download stays open until the test calls endDownload, with an error to reject it.
        // The abort signal is ignored, so a download can still finish after its server was left.
        fake.endDownload = (error) => (error ? reject(error) : resolve());
      });
    },
    setInstallOnQuit(on) {
      fake.installsOnQuit = on;
    },
    quitAndInstall: fake.quitAndInstall,
    onError(listener) {
      fake.tellError = listener;
    },
  };
  return Object.assign(fake, { port });
}

test('checks again after 5, 30 and 30 minutes of trouble, then every 4 hours', async () => {
  const world = setUp({ answer: trouble });
  world.updates.start();
  await settle();
  // Each row gives the pause before a check and the answer to that check. The answer decides the
  // pause in the next row: none leads to 240 minutes, and the first trouble after it starts at 5
  // again.
  for (const [minutes, next] of [
    [5, trouble],
    [30, trouble],
    [30, none],
    [240, trouble],
    [5, none],
  ] as const) {
    const before = world.asked.length;
    world.answer = next;
    // One millisecond before the end of the pause nothing may have been asked; the last
    // millisecond brings exactly one question.
    await vi.advanceTimersByTimeAsync(minutes * MINUTE - 1);
    expect(world.asked).toHaveLength(before);
    await vi.advanceTimersByTimeAsync(1);
    expect(world.asked).toHaveLength(before + 1);
  }
  expect(world.log.join()).toContain('Update feed is unavailable: no connection');
});

test('a focused window checks once in 15 minutes; nothing checks after the stop', async () => {
  const { updates, asked } = setUp();
  updates.start();
  // The check at the start counts towards the 15 minutes, so the first focus asks nothing and the
  // second, one millisecond later, does.
  await vi.advanceTimersByTimeAsync(15 * MINUTE - 1);
  updates.checkOnFocus();
  expect(asked).toHaveLength(1);
  await vi.advanceTimersByTimeAsync(1);
  updates.checkOnFocus();
  expect(asked).toHaveLength(2);
  await settle();
  updates.stop();
  // Longer than the regular pause of 240 minutes, so a timer that survived the stop would show.
  await vi.advanceTimersByTimeAsync(300 * MINUTE);
  updates.checkOnFocus();
  expect(asked).toHaveLength(2);
});

// Windows gets the file that the feed names first. For the other two the name is built from
// version and architecture, and arm64 is spelled aarch64 on Linux.
test.each([
  ['linux', `${BASE}Orvanta-1.2.0-aarch64.AppImage`],
  ['darwin', `${BASE}Orvanta-1.2.0-arm64.dmg`],
  ['win32', `${BASE}Setup.exe`],
] as const)('where nothing can install, on %s, the person gets a link while it is offered', async (platform, link) => {
  const world = setUp({ platform, answer: offer('1.2.0') });
  const { updates, desktop } = world;
  // Nothing has been checked yet, so there is nothing to apply and no link is opened.
  expect(await updates.apply()).toEqual({ ok: false, message: 'Обновление ещё не готово.' });
  updates.start();
  await settle();
  expect(updates.state()).toEqual({ phase: 'ready', version: '1.2.0', delivery: 'link', waiting: false });
  expect(await updates.apply()).toEqual({ ok: true });
  expect(desktop.asked).toEqual([['opener.openAddress', link]]);

  // The next regular check finds the offer withdrawn, and the ready state goes with it.
  world.answer = none;
  await vi.advanceTimersByTimeAsync(240 * MINUTE);
  expect(updates.state()).toEqual({ phase: 'none' });
});

// None of the four may change the state. The first two are ordinary results; the last two are
// logged as trouble.
test.each([
  ['the running version', offer('1.0.0'), ''],
  ['an older version', offer('1.0.0-rc.1'), ''],
  ['something that is no version', offer('next'), 'Update feed announced an unreadable version: next'],
  ['an open download', offer('1.2.0', 'http://a.example.org/'), 'a download location that is not https'],
])('doesn’t offer %s', async (_, answer, warning) => {
  const { updates, states, log } = setUp({ answer });
  updates.start();
  await settle();
  expect(states).toEqual([]);
  expect(log.join()).toContain(warning);
});

test('asks no server over plain http', async () => {
  const world = setUp({ answer: offer('1.2.0') });
  // Even localhost is no exception. The check ends before the feed is read, so only the log tells
  // of it.
  world.origin = 'http://localhost:3000';
  world.updates.start();
  await settle();
  expect(world.asked).toEqual([]);
  expect(world.log.join()).toContain('Update check skipped: the server origin http://localhost:3000 is not https');
});

test('after a change of server, the old one’s late offer is dropped and the new one is asked at once', async () => {
  const world = setUp();
  let answerLate = (_: FeedAnswer): void => {};
  // Keeps the first question open while the server changes.
  world.answer = new Promise((resolve) => {
    answerLate = resolve;
  });
  world.updates.start();
  world.origin = 'https://two.example.org';
  world.answer = offer('1.3.0');
  world.updates.addressChanged();
  // 9.0.0 is higher than 1.3.0, so it would win if the late answer still counted.
  answerLate(offer('9.0.0'));
  await settle();
  expect(world.asked).toEqual(['https://one.example.org', 'https://two.example.org']);
  expect(world.states.map((state) => state.phase !== 'none' && state.version)).toEqual(['1.3.0']);
});

/**
 * Brings a Windows program to the point where 1.2.0 is downloaded and ready to install.
 */
async function downloaded() {
  const updater = fakeUpdater();
  const world = setUp({ updater: updater.port, platform: 'win32', answer: offer('1.2.0') });
  world.updates.start();
  await settle();
  updater.progress(41.7);
  updater.endDownload();
  await settle();
  // This is a copy of world: states and log are still the shared arrays, but assigning answer or
  // origin on the copy wouldn't reach the controller.
  return { ...world, updater };
}

test('an installer fetches the version, then waits until no turn runs', async () => {
  const { updates, states, updater, prepareForInstall } = await downloaded();
  // With two turns running the request only marks the update as waiting. One turn left is still
  // too many; zero starts the installation.
  updates.setTurns(2);
  updates.applyWhenIdle();
  updates.setTurns(1);
  expect(prepareForInstall).not.toHaveBeenCalled();
  updates.setTurns(0);
  await settle();
  // 41.7 percent is shown as 42. The last entry takes the waiting mark back as the installation
  // begins.
  expect(states).toEqual([
    { phase: 'downloading', version: '1.2.0', percent: 0 },
    { phase: 'downloading', version: '1.2.0', percent: 42 },
    { phase: 'ready', version: '1.2.0', delivery: 'install', waiting: false },
    { phase: 'ready', version: '1.2.0', delivery: 'install', waiting: true },
    { phase: 'ready', version: '1.2.0', delivery: 'install', waiting: false },
  ]);
  expect(prepareForInstall).toHaveBeenCalledBefore(updater.quitAndInstall);
  expect(updater.quitAndInstall).toHaveBeenCalledOnce();
});

test('a failed installation starts the program anew, at once or when the error comes later', async () => {
  const { updates, desktop, updater } = await downloaded();
  // Reports the same failure twice, by the listener and by throwing, yet only one relaunch may
  // follow.
  updater.quitAndInstall.mockImplementationOnce(() => {
    updater.tellError(new Error('no rights'));
    throw new Error('no rights');
  });
  expect(await updates.apply()).toEqual({ ok: false, message: 'Не удалось запустить установку обновления.' });
  expect(desktop.asked).toEqual([['application.relaunch']]);
  expect(desktop.application.ended).toBe(true);

  // The recovery has ended the first attempt, so a second one is accepted. This time
  // quitAndInstall returns and the error comes afterwards, which has to bring one more relaunch.
  expect(await updates.apply()).toEqual({ ok: true });
  updater.tellError(new Error('disk full'));
  expect(desktop.asked).toHaveLength(2);
});

test('a download that breaks off, or comes from a server that was left, leaves nothing to install', async () => {
  const updater = fakeUpdater();
  const world = setUp({ updater: updater.port, platform: 'darwin', answer: offer('1.2.0') });
  const { updates } = world;
  updates.start();
  await settle();
  // Already on while the download runs, so each way of losing the download has to switch it off
  // again.
  expect(updater.installsOnQuit).toBe(true);
  updater.endDownload(new Error('connection lost'));
  await settle();
  expect([updates.state().phase, updater.installsOnQuit]).toEqual(['none', false]);

  // A broken download counts as trouble, so the next check comes after 5 minutes and begins the
  // download anew.
  await vi.advanceTimersByTimeAsync(5 * MINUTE);
  expect([updates.state().phase, updater.installsOnQuit]).toEqual(['downloading', true]);
  world.answer = none;
  updates.addressChanged();
  // Progress and completion of the abandoned download still arrive here and must not bring the
  // state back.
  updater.progress(99);
  updater.endDownload();
  await settle();
  expect([updates.state().phase, updater.installsOnQuit]).toEqual(['none', false]);
  expect(world.states.at(-1)).toEqual({ phase: 'none' });
  // One question at the start, one after 5 minutes and one for the change of address.
  expect(world.asked).toHaveLength(3);
});

test('an installer that is led to another host downloads nothing', async () => {
  const updater = fakeUpdater();
  // The feed's own offer is acceptable; the second host appears only in what the updater found.
  updater.offered.links.push('https://elsewhere.example.org/Setup.exe');
  const { updates, log } = setUp({ updater: updater.port, platform: 'win32', answer: offer('1.2.0') });
  updates.start();
  await settle();
  expect(updates.state()).toEqual({ phase: 'none' });
  expect(log.join()).toContain('Updater was offered files that are not https on one host; refusing');
});
