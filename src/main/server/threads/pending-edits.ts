import { type ThreadPatch, threadPatchKeys } from '../../../contract/threads.ts';
import type { ThreadEditOutcome } from '../../../shared/thread-list.ts';
import type { ThreadLedgerStore } from './thread-ledger-store.ts';

export interface SentEdit {
  readonly patch: ThreadPatch;
  /** The latest edit that it covers. */
  readonly upTo: number;
}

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
    for (const field of [...fieldsOf(patch), ...endedBy(patch)]) setBy.set(field, this.#latest);
    this.#setBy.set(threadId, setBy);
    this.#ledger.set(threadId, mergeThreadPatch(this.of(threadId) ?? {}, patch));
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

  /** The server has answered for these fields of what it was sent. What was set after the edit of that number stays. */
  settle(threadId: string, { patch, upTo }: SentEdit, fields: readonly string[] = fieldsOf(patch)): void {
    const setBy = this.#setBy.get(threadId);
    const answered = [...fields, ...endedBy(patch)];
    const open = Object.entries(this.of(threadId) ?? {}).filter(
      ([field]) => !answered.includes(field) || (setBy?.get(field) ?? 0) > upTo,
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
  /** By chat. */
  readonly #askers = new Map<string, Set<Asker>>();

  wait(edit: AskedEdit, patienceMs: number): Promise<ThreadEditOutcome> {
    const { threadId } = edit;
    const askers = this.#askers.get(threadId) ?? new Set();
    this.#askers.set(threadId, askers);
    return new Promise((resolve) => {
      const asker: Asker = {
        ...edit,
        answer: (outcome) => {
          clearTimeout(timer);
          askers.delete(asker);
          if (askers.size === 0) this.#askers.delete(threadId);
          resolve(outcome);
        },
      };
      const timer = setTimeout(asker.answer, patienceMs, QUEUED).unref();
      askers.add(asker);
    });
  }

  give(threadId: string, outcome: ThreadEditOutcome, concerns: (edit: AskedEdit) => boolean = () => true): void {
    for (const asker of this.#askers.get(threadId) ?? []) if (concerns(asker)) asker.answer(outcome);
  }
}

type ThreadPatchField = (typeof threadPatchKeys)[number];

/** What the edit sets; null is a value, absence isn't. */
export function fieldsOf(patch: ThreadPatch): readonly ThreadPatchField[] {
  return threadPatchKeys.filter((field) => patch[field] !== undefined);
}

/**
 * What the server ends by itself, unless the edit speaks of it: a pin when the chat is archived or moved into a group,
 * and its stay in the archive when it is pinned.
 */
function endedBy({ pinned, archived, group_id }: ThreadPatch): readonly ('pinned' | 'archived')[] {
  if (pinned) return archived === undefined ? ['archived'] : [];
  return pinned === undefined && (archived || group_id) ? ['pinned'] : [];
}

/** One edit in place of two, after which the server has the chat as it would after both. */
export function mergeThreadPatch(pending: ThreadPatch, patch: ThreadPatch): ThreadPatch {
  const merged = { ...pending };
  for (const field of endedBy(patch)) delete merged[field];
  for (const field of fieldsOf(patch)) Object.assign(merged, { [field]: patch[field] });
  // What the earlier edit ends stays ended, also when the later one has taken its reason back.
  const nowEnded = endedBy(merged);
  for (const field of endedBy(pending)) if (!nowEnded.includes(field)) merged[field] ??= false;
  return merged;
}
