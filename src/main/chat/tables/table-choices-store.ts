import { z } from 'zod';
import { KeptFile } from '../../data-folder/kept-file.ts';
import { readStoredJson } from '../../data-folder/stored-json.ts';
import type { Logger } from '../../log/logger.ts';

const byThreadSchema = z.record(z.string(), z.array(z.string())).default({});
const storedChoicesSchema = z.object({ chosen: byThreadSchema, links: byThreadSchema });

/** What must outlive the program of the tables in messages, by chat. */
export class TableChoicesStore {
  readonly #kept: KeptFile;
  /** Refused tables that the person goes on with in parts. */
  readonly #chosen: Map<string, readonly string[]>;
  /** Files that hold to the chat only through messages that haven't gone out. */
  readonly #links: Map<string, readonly string[]>;

  constructor(file: string, logger: Logger) {
    const stored = readStoredJson(file, storedChoicesSchema, () => {
      logger.warn('table choices are unreadable; starting empty');
    });
    this.#chosen = new Map(Object.entries(stored?.chosen ?? {}));
    this.#links = new Map(Object.entries(stored?.links ?? {}));
    this.#kept = new KeptFile({
      file,
      contents: () => ({ chosen: Object.fromEntries(this.#chosen), links: Object.fromEntries(this.#links) }),
      onUnwritten: (reason) => logger.warn(`table choices not persisted: ${reason}`),
    });
  }

  /** Whether the person has chosen the parts for every one of them. */
  chose(threadId: string, keys: readonly string[]): boolean {
    const chosen = this.#chosen.get(threadId) ?? [];
    return keys.every((key) => chosen.includes(key));
  }

  remember(threadId: string, keys: readonly string[]): void {
    this.#chosen.set(threadId, [...new Set([...(this.#chosen.get(threadId) ?? []), ...keys])]);
    this.#changed();
  }

  notedLinks(): ReadonlyMap<string, readonly string[]> {
    return this.#links;
  }

  /** Takes the place of what was noted for the chat. */
  noteLinks(threadId: string, fileIds: readonly string[]): void {
    if (fileIds.length > 0) this.#links.set(threadId, fileIds);
    else if (!this.#links.delete(threadId)) return;
    this.#changed();
  }

  forgetThread(threadId: string): void {
    const known = [this.#chosen.delete(threadId), this.#links.delete(threadId)];
    if (known.includes(true)) this.#changed();
  }

  /** Writes what isn't on the disk yet. Never fails. */
  flush(): void {
    this.#kept.save();
  }

  #changed(): void {
    this.#kept.note();
    this.flush();
  }
}
