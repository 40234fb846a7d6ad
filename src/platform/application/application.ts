import type { Dispose, Preventable } from '../listeners.ts';
import type { Page } from '../page.ts';

export interface ApplicationPaths {
  /** Where this program keeps its data: one folder a person. */
  readonly data: string;
  readonly downloads: string;
  readonly home: string;
  /** What the program brings along: icons, texts, other programs. */
  readonly resources: string;
  readonly temporary: string;
}

export interface PageGone {
  readonly page: Page;
  readonly reason: 'clean-exit' | 'crashed' | 'killed' | 'out-of-memory';
  readonly exitCode: number;
}

export interface Application {
  readonly name: string;
  readonly version: string;
  /** Fixed by the build: a packaged program opens no debugging port and takes no development settings. */
  readonly packaged: boolean;
  readonly paths: ApplicationPaths;
  /** The system's language as a tag, such as "ru-RU". */
  readonly language: string;

  /** False when another instance holds the lock; that one hears `onSecondStart`. */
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
