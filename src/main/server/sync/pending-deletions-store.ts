import { basename } from 'node:path';
import { z } from 'zod';
import { KeptFile } from '../../data-folder/kept-file.ts';
import { readStoredJson } from '../../data-folder/stored-json.ts';
import type { Logger } from '../../log/logger.ts';

/** Chats that the person has deleted and that somebody else still has to delete, in the order of their deletion. */
export class PendingDeletionsStore {
  readonly #ids: Set<string>;
  readonly #kept: KeptFile;

  constructor(file: string, logger: Logger) {
    const stored = readStoredJson(file, z.array(z.unknown()), () => {
      logger.warn(`${basename(file)} is unreadable; starting empty`);
    });
    this.#ids = new Set(stored?.filter((id) => typeof id === 'string'));
    this.#kept = new KeptFile({
      file,
      contents: () => this.list(),
      onUnwritten: (reason, id) => logger.warn(`${basename(file)}: ${id} not persisted: ${reason}`),
    });
  }

  /** Whether the next start will know of it too. */
  remember(sessionID: string): boolean {
    if (!this.#ids.has(sessionID)) {
      this.#ids.add(sessionID);
      this.#changed(sessionID);
    }
    return this.#kept.isWritten;
  }

  /** Whether the next start will have forgotten it too. */
  forget(sessionID: string): boolean {
    if (this.#ids.delete(sessionID)) this.#changed(sessionID);
    return this.#kept.isWritten;
  }

  has(sessionID: string): boolean {
    return this.#ids.has(sessionID);
  }

  list(): readonly string[] {
    return [...this.#ids];
  }

  /** Writes what isn't on the disk yet. Never fails. */
  flush(): void {
    this.#kept.save();
  }

  #changed(sessionID: string): void {
    this.#kept.note(sessionID);
    this.#kept.save();
  }
}
