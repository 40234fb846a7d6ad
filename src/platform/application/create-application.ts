/*
 * Ties the life of the process to one object: the lock against a second instance, readiness for
 * windows, quitting, restarting and the events around them. Subscribers get the `add` side of each
 * listener list, while signals, the lock, the sleep timer and the windows use the `tell` side.
 * Signals and `quit` share one quit sequence that finishes in `process.exit`, and listeners of the
 * process's `exit` event then release the lock and start the next instance, in that order.
 */
import { spawn } from 'node:child_process';
import { existsSync } from 'node:fs';
import { findChromium } from '../find-chromium.mjs';
import { createListeners } from '../listeners.ts';
import type { Log } from '../log.ts';
import type { Page } from '../page.ts';
import type { PageGone } from './application.ts';
import { applicationPaths } from './application-paths.ts';
import type { Program } from './program.ts';
import { createQuitSequence } from './quit-sequence.ts';
import { takeSingleInstanceLock } from './single-instance-lock.ts';
import { systemLanguage } from './system-language.ts';
import { watchSleep } from './watch-sleep.ts';

export interface ApplicationOptions {
  readonly name: string;
  readonly version: string;
  readonly packaged: boolean;
  /**
   * Taken as the data folder itself; `name` is appended only to the system's usual place.
   */
  readonly dataFolder?: string | undefined;
  readonly resourcesFolder: string;
  /** Windows open without a display. */
  readonly headless: boolean;
  readonly log: Log;
}

/**
 * Adds signal handlers to the whole process, so it is meant to be called once.
 */
export function createApplication(options: ApplicationOptions): Program {
  const { name, version, packaged, headless, log } = options;
  const paths = applicationPaths(options);
  const pages = createListeners<Page>();
  const gonePages = createListeners<PageGone>();
  const secondStarts = createListeners();
  const resumes = createListeners();
  const sessionEnds = createListeners();
  const ending = createQuitSequence({ log, exit: () => process.exit() });
  const { quit, onQuit, beforeExit } = ending;
  let isReady = false;

  process.on('SIGINT', quit);
  // Systems end a person's session with these.
  for (const signal of ['SIGTERM', 'SIGHUP'] as const) {
    process.on(signal, () => {
      // Told before the quit sequence begins, so these listeners run first.
      sessionEnds.tell();
      quit();
    });
  }

  return {
    name,
    version,
    packaged,
    paths,
    language: systemLanguage(),

    async takeSingleInstanceLock() {
      const release = await takeSingleInstanceLock({
        folder: paths.data,
        onSecondStart: secondStarts.tell,
        // A function, because the answer is needed later, when another start knocks; a copied
        // value would stay as it was here.
        isEnding: () => ending.asked,
      });
      if (release) process.on('exit', release);
      return release !== null;
    },
    async ready() {
      if (isReady) return;
      const obstacle = obstacleToWindows(headless);
      if (obstacle) throw new Error(obstacle);
      // Set only after the check has passed: a failed call can be repeated, and a second
      // successful one starts no second timer.
      isReady = true;
      watchSleep(resumes.tell);
    },
    quit,
    relaunch() {
      // Behind the listener that releases the lock.
      process.off('exit', startAgain).on('exit', startAgain);
    },

    onSecondStart: secondStarts.add,
    onQuit,
    // Only a dock tells of it, and there the icon belongs to Chromium.
    onActivate: () => () => {},
    onPage: pages.add,
    onPageGone: gonePages.add,
    onResume: resumes.add,
    onSessionEnd: sessionEnds.add,

    announcePage: pages.tell,
    announcePageGone: gonePages.tell,
    beforeExit,
  };
}

function obstacleToWindows(headless: boolean): string | null {
  const chromium = findChromium();
  if (!chromium || !existsSync(chromium)) {
    return 'Chromium is missing: install Chromium, Chrome or Edge, or name its program in the variable CHROMIUM.';
  }
  // Either display variable is enough, and other systems aren't asked for one.
  if (process.platform === 'linux' && !headless && !process.env.DISPLAY && !process.env.WAYLAND_DISPLAY) {
    return 'There is no display to open a window on. Start with --headless to go on without one.';
  }
  return null;
}

function startAgain(): void {
  // `argv` lacks the options meant for Node itself, and its first entry is the executable, which
  // `execPath` already names.
  const args = [...process.execArgv, ...process.argv.slice(1)];
  spawn(process.execPath, args, { detached: true, stdio: 'inherit' }).unref();
}
