import type { Page } from '../page.ts';
import type { Application, PageGone } from './application.ts';

/** The application as the windows see it: they tell it of their pages, and it ends them at the end. */
export interface Program extends Application {
  announcePage(page: Page): void;
  announcePageGone(gone: PageGone): void;
  /** Runs at the end of the process, after every `onQuit` listener has agreed; the last added runs first. */
  beforeExit(step: () => Promise<void>): void;
}
