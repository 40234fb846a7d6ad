import { z } from 'zod';
import { KeptFile } from '../../data-folder/kept-file.ts';
import { readStoredJson } from '../../data-folder/stored-json.ts';
import type { Logger } from '../../log/logger.ts';

const forkLinkSchema = z.object({ forkedFromThreadId: z.string(), forkedFromMessageId: z.string() });
/** The chat of another device that a chat goes on from, and its last message that they share. */
export type ForkLink = z.infer<typeof forkLinkSchema>;

/** A link that isn't whole counts as none, and stays in the file. */
const storedLinksSchema = z.record(z.string(), z.unknown());

/** Remembers where chats of this device go on from. Links stay when their chat is deleted. */
export class ForkStore {
  readonly #links: Map<string, unknown>;
  readonly #kept: KeptFile;

  constructor(file: string, logger: Logger) {
    const stored = readStoredJson(file, storedLinksSchema, () => {
      logger.warn('Fork store is unreadable; starting empty');
    });
    this.#links = new Map(Object.entries(stored ?? {}));
    this.#kept = new KeptFile({
      file,
      contents: () => Object.fromEntries(this.#links),
      onUnwritten: (reason, id) => logger.warn(`Fork link for ${id} not persisted: ${reason}`),
    });
  }

  record(sessionId: string, link: ForkLink): void {
    this.#links.set(sessionId, link);
    this.#kept.note(sessionId);
    this.flush();
  }

  /** Writes what isn't on the disk yet. Never fails. */
  flush(): void {
    this.#kept.save();
  }

  get(sessionId: string): ForkLink | null {
    return forkLinkSchema.safeParse(this.#links.get(sessionId)).data ?? null;
  }
}
