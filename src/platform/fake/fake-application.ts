/*
 * Plays the application for tests, without a process behind it. Each event is a listener list
 * whose `add` goes to the code under test and whose `tell` goes to `raise`, so a test sets off
 * what the system would. Quitting only asks the listeners and records the outcome.
 */
import type { Application, PageGone } from '../application/application.ts';
import { createListeners, isAllowed, type Preventable } from '../listeners.ts';
import type { Page } from '../page.ts';
import type { Asked } from './fake-window.ts';

export interface FakeApplication extends Application {
  /** Nobody has held the last request to quit back. */
  readonly ended: boolean;
  /**
   * Each call reaches the listeners registered through the `on` method of the same name.
   */
  readonly raise: {
    secondStart(): void;
    activate(): void;
    resume(): void;
    sessionEnd(): void;
    page(page: Page): void;
    pageGone(gone: PageGone): void;
  };
}

export function createFakeApplication(asked: Asked[], folder: string, packaged: boolean): FakeApplication {
  const secondStart = createListeners();
  const quit = createListeners<Preventable>();
  const activate = createListeners();
  const resume = createListeners();
  const sessionEnd = createListeners();
  const page = createListeners<Page>();
  const pageGone = createListeners<PageGone>();
  let ended = false;
  return {
    name: 'Test',
    version: '1.0.0',
    packaged,
    paths: { data: folder, downloads: folder, home: folder, resources: folder, temporary: folder },
    language: () => 'ru-RU',
    takeSingleInstanceLock: async () => true,
    ready: async () => {},
    quit() {
      // Once it has ended, `||=` skips the right side, so further calls don't tell the quit
      // listeners again.
      ended ||= isAllowed(quit.tell);
    },
    relaunch: () => void asked.push(['application.relaunch']),
    onSecondStart: secondStart.add,
    onQuit: quit.add,
    onActivate: activate.add,
    onPage: page.add,
    onPageGone: pageGone.add,
    onResume: resume.add,
    onSessionEnd: sessionEnd.add,
    // A getter, because `ended` changes after the object is built; a plain property would stay
    // false.
    get ended() {
      return ended;
    },
    raise: {
      secondStart: secondStart.tell,
      activate: activate.tell,
      resume: resume.tell,
      sessionEnd: sessionEnd.tell,
      page: page.tell,
      pageGone: pageGone.tell,
    },
  };
}
