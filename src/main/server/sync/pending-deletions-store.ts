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

  constructor(file: string, logger: Logger) {
    this.#file = file;
    this.#logger = logger;
    const stored = readStoredJson(file, z.array(z.unknown()), () => {
      logger.warn(`${basename(file)} is unreadable; starting empty`);
    });
    this.#ids = new Set(stored?.filter((id) => typeof id === 'string'));
  }

  remember(sessionID: string): void {
    if (this.#ids.has(sessionID)) return;
    this.#ids.add(sessionID);
    this.#write(sessionID);
  }

  /** Whether the next start will have forgotten it too. */
  forget(sessionID: string): boolean {
    return !this.#ids.delete(sessionID) || this.#write(sessionID);
  }

  has(sessionID: string): boolean {
    return this.#ids.has(sessionID);
  }

  list(): readonly string[] {
    return [...this.#ids];
  }

  /** What can't be written is kept in memory, and goes to the disk with the next change. */
  #write(sessionID: string): boolean {
    try {
      writeFileAtomic(this.#file, JSON.stringify([...this.#ids]));
      return true;
    } catch (error) {
      this.#logger.warn(`${basename(this.#file)}: ${sessionID} not persisted: ${messageOf(error)}`);
      return false;
    }
  }
}
