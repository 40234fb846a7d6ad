import { dirname } from 'node:path';
import { makePrivateDirectory, writeFileAtomic } from '../data-folder/private-files.ts';
import { faultKind, type Logger } from '../log/logger.ts';
import { readTabRecords, type StoredThread, tabRecordsText } from './tabs-file.ts';

const SAVE_DELAY_MS = 300;
/** Some pages change their titles each second, as a clock does, and all chats are written each time. */
const LOOKS_DELAY_MS = 30_000;
const RETRY_MS = 5000;

interface KeptTabsDeps {
  readonly file: string;
  /** All chats as they are now, the oldest first. */
  threads(): Iterable<readonly [string, StoredThread]>;
  /** Takes a chat of an earlier run. */
  restore(sessionID: string, thread: StoredThread): void;
  readonly logger: Logger;
}

/**
 * The only writer of one account's list of tabs. Chats that can't be read at first join the others as soon as they can be;
 * until then nothing is written over them.
 */
export class KeptTabs {
  readonly #deps: KeptTabsDeps;
  #written: string | null = null;
  #isRestored = false;
  #timer: NodeJS.Timeout | undefined;
  #dueAt = Number.POSITIVE_INFINITY;

  constructor(deps: KeptTabsDeps) {
    this.#deps = deps;
  }

  restore(): void {
    const { file, restore, logger } = this.#deps;
    if (this.#isRestored) return;
    const stored = readTabRecords(file, logger);
    this.#isRestored = stored !== null;
    for (const [sessionID, thread] of stored ?? []) restore(sessionID, thread);
  }

  saveSoon(): void {
    this.#saveIn(SAVE_DELAY_MS);
  }

  /** For what nobody would miss, such as a newer title. */
  saveLater(): void {
    this.#saveIn(LOOKS_DELAY_MS);
  }

  saveNow(): void {
    this.stop();
    this.restore();
    if (!this.#isRestored || !this.#write(tabRecordsText(this.#deps.threads()))) this.#saveIn(RETRY_MS);
  }

  /** Nothing is written any more. */
  stop(): void {
    clearTimeout(this.#timer);
    this.#dueAt = Number.POSITIVE_INFINITY;
  }

  #saveIn(delayMs: number): void {
    const dueAt = performance.now() + delayMs;
    if (dueAt >= this.#dueAt) return;
    clearTimeout(this.#timer);
    this.#dueAt = dueAt;
    this.#timer = setTimeout(() => this.saveNow(), delayMs).unref();
  }

  #write(text: string): boolean {
    const { file, logger } = this.#deps;
    if (text === this.#written) return true;
    try {
      makePrivateDirectory(dirname(file));
      // Waiting for the disk would hold the whole program up at each page.
      writeFileAtomic(file, text, { flush: false });
      this.#written = text;
      return true;
    } catch (error) {
      logger.warn('Browser tab list could not be saved', faultKind(error));
      return false;
    }
  }
}
