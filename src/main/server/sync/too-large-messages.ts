import { basename } from 'node:path';
import { z } from 'zod';
import { isJsonObject } from '../../../contract/json-object.ts';
import { KeptFile } from '../../data-folder/kept-file.ts';
import { readStoredJson } from '../../data-folder/stored-json.ts';
import type { Logger } from '../../log/logger.ts';
import type { EngineThread } from './engine-thread.ts';

/** Then such a message is tried again: the server's limit may have been raised. */
const KEPT_MS = 30 * 24 * 60 * 60 * 1000;

const storedSchema = z.record(z.string(), z.object({ size: z.number(), refusedAt: z.number() }));
type Message = EngineThread['messages'][number];

/** Messages that the server found too large by themselves. They stay on this device as long as they don't shrink. */
export class TooLargeMessages {
  readonly #kept: KeptFile;
  readonly #refused: Map<string, z.infer<typeof storedSchema>[string]>;

  constructor(file: string, logger: Logger) {
    const stored = readStoredJson(file, storedSchema, () => {
      logger.warn(`${basename(file)} is unreadable; starting empty`);
    });
    const isKept = ({ refusedAt }: { readonly refusedAt: number }) => Math.abs(Date.now() - refusedAt) < KEPT_MS;
    this.#refused = new Map(Object.entries(stored ?? {}).filter(([, refusal]) => isKept(refusal)));
    this.#kept = new KeptFile({
      file,
      contents: () => Object.fromEntries(this.#refused),
      onUnwritten: (reason) => logger.warn(`${basename(file)} not persisted: ${reason}`),
    });
  }

  add(threadID: string, message: Message): void {
    this.#refused.set(keyOf(threadID, message), { size: textLength(message), refusedAt: Date.now() });
    this.#kept.note();
    this.flush();
  }

  /** Writes what isn't on the disk yet. Never fails. */
  flush(): void {
    this.#kept.save();
  }

  has(threadID: string, message: Message): boolean {
    const refusal = this.#refused.get(keyOf(threadID, message));
    return refusal !== undefined && textLength(message) >= refusal.size;
  }
}

const keyOf = (threadID: string, { info }: Message) => `${threadID} ${info.id}`;

/** All of its text, without writing it out: it is long. */
function textLength(value: unknown): number {
  if (typeof value === 'string') return value.length;
  const members = Array.isArray(value) ? value : isJsonObject(value) ? Object.values(value) : [];
  return members.reduce((length: number, member) => length + textLength(member), 0);
}
