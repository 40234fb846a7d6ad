import { type ThreadPatch, threadPatchKeys } from '../../../contract/threads.ts';
import type { ThreadEditOutcome } from '../../../shared/thread-list.ts';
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

export const QUEUED: ThreadEditOutcome = { state: 'queued' };

export interface AskedEdit {
  readonly threadId: string;
  readonly number: number;
  readonly fields: readonly string[];
}

interface Asker extends AskedEdit {
  answer(outcome: ThreadEditOutcome): void;
}

/** Tells those who made an edit what came of it, or that it is on its way when that takes longer than they wait. */
export class EditAnswers {
  readonly #patienceMs: number;
  readonly #askers = new Set<Asker>();

  constructor(patienceMs: number) {
    this.#patienceMs = patienceMs;
  }

  wait(edit: AskedEdit): Promise<ThreadEditOutcome> {
    return new Promise((resolve) => {
      const asker: Asker = {
        ...edit,
        answer: (outcome) => {
          clearTimeout(timer);
          this.#askers.delete(asker);
          resolve(outcome);
        },
      };
      const timer = setTimeout(asker.answer, this.#patienceMs, QUEUED).unref();
      this.#askers.add(asker);
    });
  }

  give(threadId: string, outcome: ThreadEditOutcome, concerns: (edit: AskedEdit) => boolean = () => true): void {
    for (const asker of this.#askers) {
      if (asker.threadId === threadId && concerns(asker)) asker.answer(outcome);
    }
  }
}

type ThreadPatchField = (typeof threadPatchKeys)[number];

/** What the edit sets; null is a value, absence isn't. */
export function fieldsOf(patch: ThreadPatch): readonly ThreadPatchField[] {
  return threadPatchKeys.filter((field) => patch[field] !== undefined);
}

/**
 * One edit in place of two. The server ends a pin when the chat is archived or moved into a group, and takes a pinned
 * chat out of the archive: an earlier wish that the later one would have ended must not be sent beside it.
 */
export function mergeThreadPatch(pending: ThreadPatch | null, patch: ThreadPatch): ThreadPatch {
  const merged = { ...pending };
  const endsPin = patch.archived === true || typeof patch.group_id === 'string';
  if (endsPin && merged.pinned) delete merged.pinned;
  if (patch.pinned && merged.archived) delete merged.archived;
  for (const field of fieldsOf(patch)) Object.assign(merged, { [field]: patch[field] });
  return merged;
}
