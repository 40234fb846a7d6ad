import { basename } from 'node:path';
import { z } from 'zod';
import { messageOf } from '../../../shared/message-of.ts';
import { writeFileAtomic } from '../../data-folder/private-files.ts';
import { readStoredJson } from '../../data-folder/stored-json.ts';
import type { Logger } from '../../log/logger.ts';

/** Chats that the person has deleted and that somebody else still has to delete, in the order of their deletion. */
export class PendingDeletionsStore {
  readonly #file: string;
  readonly #logger: Logger;
  readonly #ids: Set<string>;
  /** The last chat whose change isn't on the disk. */
  #unwritten: string | null = null;

  constructor(file: string, logger: Logger) {
    this.#file = file;
    this.#logger = logger;
    const stored = readStoredJson(file, z.array(z.unknown()), () => {
      logger.warn(`${basename(file)} is unreadable; starting empty`);
    });
    this.#ids = new Set(stored?.filter((id) => typeof id === 'string'));
  }

  /** Whether the next start will know of it too. */
  remember(sessionID: string): boolean {
    if (!this.#ids.has(sessionID)) {
      this.#ids.add(sessionID);
      this.#changed(sessionID);
    }
    return this.#unwritten === null;
  }

  /** Whether the next start will have forgotten it too. */
  forget(sessionID: string): boolean {
    if (this.#ids.delete(sessionID)) this.#changed(sessionID);
    return this.#unwritten === null;
  }

  has(sessionID: string): boolean {
    return this.#ids.has(sessionID);
  }

  list(): readonly string[] {
    return [...this.#ids];
  }

  /** Writes what a full disk has kept from it. Never fails: what can't be written goes with the next change, or flush. */
  flush(): void {
    if (this.#unwritten === null) return;
    try {
      writeFileAtomic(this.#file, JSON.stringify([...this.#ids]));
      this.#unwritten = null;
    } catch (error) {
      this.#logger.warn(`${basename(this.#file)}: ${this.#unwritten} not persisted: ${messageOf(error)}`);
    }
  }

  #changed(sessionID: string): void {
    this.#unwritten = sessionID;
    this.flush();
  }
}
