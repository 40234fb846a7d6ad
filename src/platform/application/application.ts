import { execFileSync, spawn } from 'node:child_process';
import { existsSync } from 'node:fs';
import { findChromium } from '../find-chromium.mjs';
import { createListeners, type Dispose, type Preventable } from '../listeners.ts';
import type { Log } from '../log.ts';
import type { Page } from '../page.ts';
import { type ApplicationPaths, applicationPaths } from './application-paths.ts';
import { createQuitSequence } from './quit-sequence.ts';
import { markComputer, otherComputerIn, RunsElsewhere } from './running-computer.ts';
import { takeSingleInstanceLock } from './single-instance-lock.ts';

export const OLDEST_CHROMIUM = 120;

export interface PageGone {
  readonly page: Page;
  readonly reason: 'clean-exit' | 'crashed' | 'killed' | 'out-of-memory';
  readonly exitCode: number;
  /** Why its browser could not be used, or what that said last; absent where the page alone has gone. */
  readonly cause?: unknown;
}

export interface Application {
  readonly name: string;
  readonly version: string;
  /** Fixed by the build: a packaged program opens no debugging port and takes no development settings. */
  readonly packaged: boolean;
  readonly paths: ApplicationPaths;
  /** The system's language as a tag, such as "ru-RU". */
  language(): string;

  /** False when another instance holds the lock; that one hears `onSecondStart`. Fails when that one doesn't answer. */
  takeSingleInstanceLock(): Promise<boolean>;
  /** Settles once windows can be opened; fails with one clear line when they can't be. */
  ready(): Promise<void>;
  /** Asks every `onQuit` listener, then closes all windows and ends the process. */
  quit(): void;
  /** Starts the program anew as soon as this process has ended; ends nothing by itself. */
  relaunch(): void;

  onSecondStart(listener: () => void): Dispose;
  /** Called at each request to quit; a listener that prevents it asks again by calling `quit`. */
  onQuit(listener: (request: Preventable) => void): Dispose;
  onActivate(listener: () => void): Dispose;
  /** Called before the first script of the page runs. */
  onPage(listener: (page: Page) => void): Dispose;
  onPageGone(listener: (gone: PageGone) => void): Dispose;
  onResume(listener: () => void): Dispose;
  /** The person logs out or the computer shuts down. */
  onSessionEnd(listener: () => void): Dispose;
}

/** The application as the windows see it: they tell it of their pages, and it ends them at the end. */
export interface Program extends Application {
  announcePage(page: Page): void;
  announcePageGone(gone: PageGone): void;
  /** Runs at the end of the process, after every `onQuit` listener has agreed; the last added runs first. */
  beforeExit(step: () => Promise<void>): void;
}

export interface ApplicationOptions {
  readonly name: string;
  readonly version: string;
  readonly packaged: boolean;
  readonly dataFolder?: string | undefined;
  readonly resourcesFolder: string;
  /** Windows open without a display. */
  readonly headless: boolean;
  readonly log: Log;
}

export function createApplication(options: ApplicationOptions): Program {
  const { name, version, packaged, log } = options;
  const paths = applicationPaths(options);
  const pages = createListeners<Page>();
  const gonePages = createListeners<PageGone>();
  const secondStarts = createListeners();
  const resumes = createListeners();
  const sessionEnds = createListeners();
  const ending = createQuitSequence({ log, exit: () => process.exit() });
  const { quit, onQuit, beforeExit } = ending;
  let isReady = false;
  const relaunch = () => {
    // Behind the listener that releases the lock.
    process.off('exit', startAgain).on('exit', startAgain);
  };

  process.on('SIGINT', quit);
  // Systems end a person's session with these.
  for (const signal of ['SIGTERM', 'SIGHUP'] as const) {
    process.on(signal, () => {
      sessionEnds.tell();
      quit();
    });
  }

  return {
    name,
    version,
    packaged,
    paths,
    language: systemLanguage,

    async takeSingleInstanceLock() {
      const computer = await otherComputerIn(paths.data);
      if (computer !== null) throw new RunsElsewhere(computer);
      const release = await takeSingleInstanceLock({
        folder: paths.data,
        onSecondStart: secondStarts.tell,
        isEnding: () => ending.asked,
      });
      if (!release) return false;
      const mark = await markComputer(paths.data, () => {
        log('Another computer has worked with this data meanwhile: the program starts anew');
        relaunch();
        // Without the steps of an end, which would write over what that one has written.
        process.exit();
      });
      resumes.add(mark.check);
      // Another start may take the lock as soon as it is free, and leaves a mark of its own.
      process.on('exit', mark.leave).on('exit', release);
      return true;
    },
    async ready() {
      if (isReady) return;
      refuseWithoutWindows(options);
      isReady = true;
      watchSleep(resumes.tell);
    },
    quit,
    relaunch,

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

/** No window can open, not even one that says so. */
export class MissingBrowser extends Error {
  constructor() {
    super('Chromium is missing: install Chromium, Chrome or Edge, or name its program in the variable CHROMIUM.');
  }
}

/** A window opens, but its page would not work. */
export class OldBrowser extends Error {
  readonly product: string;

  constructor(product: string) {
    super(`${product} is too old: version ${OLDEST_CHROMIUM} or a newer one is needed.`);
    this.product = product;
  }
}

function refuseWithoutWindows({ headless, packaged }: ApplicationOptions): void {
  const chromium = findChromium();
  if (!chromium || !existsSync(chromium)) throw new MissingBrowser();
  if (process.platform === 'linux' && !headless && !process.env.DISPLAY && !process.env.WAYLAND_DISPLAY) {
    const advice = packaged ? '' : ' Start with --headless to go on without one.';
    throw new Error(`There is no display to open a window on.${advice}`);
  }
}

function startAgain(): void {
  const args = [...process.execArgv, ...process.argv.slice(1)];
  spawn(process.execPath, args, { detached: true, stdio: 'inherit' }).unref();
}

/** As a tag such as "ru-RU". */
function systemLanguage(): string {
  const known = process.platform === 'darwin' ? macLanguage() : null;
  const { language, region } = new Intl.Locale(known ?? Intl.DateTimeFormat().resolvedOptions().locale);
  return region ? `${language}-${region}` : language;
}

/** Programs started from the Dock have no language in their environment. */
function macLanguage(): string | null {
  try {
    const locale = execFileSync('defaults', ['read', '-g', 'AppleLocale'], { encoding: 'utf8' });
    return locale.trim().replace(/@.*/, '').replaceAll('_', '-');
  } catch {
    return null;
  }
}

const TICK_MS = 5000;
const SLEPT_MS = 15_000;

/** Tells when the computer has slept: the clock has jumped between two ticks. The timer keeps the process running. */
function watchSleep(onResume: () => void): void {
  let last = Date.now();
  setInterval(() => {
    const now = Date.now();
    if (now - last > TICK_MS + SLEPT_MS) onResume();
    last = now;
  }, TICK_MS);
}
