import { z } from 'zod';
import { messageOf } from '../../../shared/message-of.ts';
import { writeFileAtomic } from '../../data-folder/private-files.ts';
import { readStoredJson } from '../../data-folder/stored-json.ts';
import type { Logger } from '../../log/logger.ts';

const forkLinkSchema = z.object({ forkedFromThreadId: z.string(), forkedFromMessageId: z.string() });
/** The chat of another device that a chat goes on from, and its last message that they share. */
export type ForkLink = z.infer<typeof forkLinkSchema>;

/** A link that isn't whole counts as none, and stays in the file. */
const storedLinksSchema = z.record(z.string(), z.unknown());

/** Remembers where chats of this device go on from. Links stay when their chat is deleted. */
export class ForkStore {
  readonly #file: string;
  readonly #logger: Logger;
  readonly #links: Map<string, unknown>;

  constructor(file: string, logger: Logger) {
    this.#file = file;
    this.#logger = logger;
    const stored = readStoredJson(file, storedLinksSchema, () => {
      logger.warn('Fork store is unreadable; starting empty');
    });
    this.#links = new Map(Object.entries(stored ?? {}));
  }

  /** A link that can't be written is kept in memory, and goes to the disk with the next one. */
  record(sessionId: string, link: ForkLink): void {
    this.#links.set(sessionId, link);
    try {
      writeFileAtomic(this.#file, JSON.stringify(Object.fromEntries(this.#links)));
    } catch (error) {
      this.#logger.warn(`Fork link for ${sessionId} not persisted: ${messageOf(error)}`);
    }
  }

  get(sessionId: string): ForkLink | null {
    return forkLinkSchema.safeParse(this.#links.get(sessionId)).data ?? null;
  }
}
