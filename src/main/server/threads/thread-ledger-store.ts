import { z } from 'zod';
import { opencodeIdSchema } from '../../../contract/fields.ts';
import { type ThreadPatch, threadPatchSchema } from '../../../contract/threads.ts';
import { KeptFile } from '../../data-folder/kept-file.ts';
import { readStoredJson } from '../../data-folder/stored-json.ts';
import type { Logger } from '../../log/logger.ts';

const THREAD_LEDGER_FORMAT = 1;

const storedLedgerSchema = z.object({
  format: z.literal(THREAD_LEDGER_FORMAT),
  onServer: z.array(z.unknown()),
  patches: z.array(z.unknown()),
});

const storedEditSchema = z.object({ threadID: opencodeIdSchema, patch: threadPatchSchema });
type StoredEdit = z.infer<typeof storedEditSchema>;

/** Which chats the server is known to hold. Every operation is immediate, and none fails. */
export interface ThreadPresence {
  has(threadId: string): boolean;
  /** In the server's order. */
  list(): readonly string[];
  /** The server has just shown that it holds the chat. */
  confirm(threadId: string): void;
  /** Counts confirmations: taken before the server is asked for its list, it tells what the list can't know yet. */
  mark(): number;
  /** Takes the server's list; chats confirmed after the mark stay. */
  replaceAll(threadIds: readonly string[], since: number): void;
  /** The server has deleted the chat: every edit that waits for it is gone, and the server hears no more of it. */
  noteDeleted(threadId: string): void;
  isDeleted(threadId: string): boolean;
  /** Chats that the server has said are deleted, in this run. */
  deleted(): readonly string[];
}

/** Remembers over restarts which chats the server holds, and which edits it hasn't taken yet: one for each chat. */
export class ThreadLedgerStore implements ThreadPresence {
  readonly #kept: KeptFile;
  /** Each chat with the confirmation that it last had in this run, or 0. */
  #onServer = new Map<string, number>();
  readonly #patches = new Map<string, ThreadPatch>();
  /** Not stored: for a chat that is sent after a restart, the server says it again. */
  readonly #deleted = new Set<string>();
  #confirmations = 0;
  #writeIsComing = false;

  constructor(file: string, logger: Logger) {
    this.#load(file, logger);
    this.#kept = new KeptFile({
      file,
      contents: () => ({ format: THREAD_LEDGER_FORMAT, onServer: this.list(), patches: this.pending() }),
      onUnwritten: (reason) => logger.warn(`Thread ledger not persisted: ${reason}`),
    });
  }

  has(threadId: string): boolean {
    return this.#onServer.has(threadId);
  }

  list(): readonly string[] {
    return [...this.#onServer.keys()];
  }

  confirm(threadId: string): void {
    const isNews = !this.has(threadId);
    this.#confirmations += 1;
    this.#onServer.set(threadId, this.#confirmations);
    if (isNews) this.#changed();
  }

  mark(): number {
    return this.#confirmations;
  }

  replaceAll(threadIds: readonly string[], since: number): void {
    const before = this.#onServer;
    const confirmedSince = [...before].filter(([, confirmation]) => confirmation > since);
    // The server may have been asked before it deleted a chat.
    const listed = threadIds.filter((id) => !this.#deleted.has(id));
    this.#onServer = new Map([...listed.map((id) => [id, 0] as const), ...confirmedSince]);
    const isSame = this.#onServer.size === before.size && listed.every((id) => before.has(id));
    if (!isSame) this.#changed();
  }

  noteDeleted(threadId: string): void {
    this.#deleted.add(threadId);
    const wasHeld = this.#onServer.delete(threadId);
    const wasEdited = this.#patches.delete(threadId);
    if (wasHeld || wasEdited) this.#changed();
  }

  isDeleted(threadId: string): boolean {
    return this.#deleted.has(threadId);
  }

  deleted(): readonly string[] {
    return [...this.#deleted];
  }

  pending(): readonly StoredEdit[] {
    return Array.from(this.#patches, ([threadID, patch]) => ({ threadID, patch }));
  }

  get(threadId: string): ThreadPatch | null {
    return this.#patches.get(threadId) ?? null;
  }

  /** Null when nothing waits any more. */
  set(threadId: string, patch: ThreadPatch | null): void {
    if (patch) this.#patches.set(threadId, patch);
    else if (!this.#patches.delete(threadId)) return;
    this.#changed();
  }

  /** Writes what isn't on the disk yet. Never fails. */
  flush(): void {
    this.#kept.save();
  }

  /** Everything that changes in one synchronous run is written once, at its end. */
  #changed(): void {
    this.#kept.note();
    if (this.#writeIsComing) return;
    this.#writeIsComing = true;
    queueMicrotask(() => {
      this.#writeIsComing = false;
      this.flush();
    });
  }

  #load(file: string, logger: Logger): void {
    const stored = readStoredJson(file, storedLedgerSchema, (how) => {
      logger.warn(
        `Thread ledger ${how === 'of another form' ? 'has an unknown format' : 'is unreadable'}; starting empty`,
      );
    });
    if (!stored) return;
    for (const id of valid(opencodeIdSchema, stored.onServer)) this.#onServer.set(id, 0);
    for (const { threadID, patch } of valid(storedEditSchema, stored.patches)) this.#patches.set(threadID, patch);
  }
}

function valid<Value>(schema: z.ZodType<Value>, entries: readonly unknown[]): Value[] {
  return entries.flatMap((entry) => {
    const read = schema.safeParse(entry);
    return read.success ? [read.data] : [];
  });
}
