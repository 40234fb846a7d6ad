import { type ThreadPatch, threadPatchKeys } from '../../../contract/threads.ts';
import { fieldsOf, mergeThreadPatch, type ThreadPatchField } from './merge-thread-patch.ts';
import type { ThreadLedgerStore } from './thread-ledger-store.ts';

/** The edits that wait for the server: one for each chat, and how recent each of its fields is. */
export class PendingEdits {
  readonly #ledger: Pick<ThreadLedgerStore, 'get' | 'set'>;
  /** The edit that last set each field of a chat. After a restart none is known, and all count as old. */
  readonly #setBy = new Map<string, Map<string, number>>();
  #latest = 0;

  constructor(ledger: Pick<ThreadLedgerStore, 'get' | 'set'>) {
    this.#ledger = ledger;
  }

  /** The number of the latest edit of any chat. */
  get latest(): number {
    return this.#latest;
  }

  /** Gives the edit's number. */
  record(threadId: string, patch: ThreadPatch): number {
    this.#latest += 1;
    const setBy = this.#setBy.get(threadId) ?? new Map<string, number>();
    for (const field of fieldsOf(patch)) setBy.set(field, this.#latest);
    this.#setBy.set(threadId, setBy);
    this.#ledger.set(threadId, mergeThreadPatch(this.#ledger.get(threadId), patch));
    return this.#latest;
  }

  of(threadId: string): ThreadPatch | null {
    return this.#ledger.get(threadId);
  }

  /** Whether the chat waits for this and nothing else. */
  isJust(threadId: string, patch: ThreadPatch): boolean {
    const pending = this.of(threadId);
    return pending !== null && threadPatchKeys.every((field) => pending[field] === patch[field]);
  }

  /** The server has answered for these fields, as they were at the edit of that number. What was set since stays. */
  settle(threadId: string, fields: readonly string[], upTo: number): void {
    const setBy = this.#setBy.get(threadId);
    const open = Object.entries(this.of(threadId) ?? {}).filter(
      ([field]) => !fields.includes(field) || (setBy?.get(field) ?? 0) > upTo,
    );
    if (open.length > 0) this.#ledger.set(threadId, Object.fromEntries(open));
    else this.drop(threadId);
  }

  /** Gives the fields that waited. */
  drop(threadId: string): readonly ThreadPatchField[] {
    const fields = fieldsOf(this.of(threadId) ?? {});
    this.#setBy.delete(threadId);
    this.#ledger.set(threadId, null);
    return fields;
  }
}
