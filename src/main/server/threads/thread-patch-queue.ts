import { THREAD_BULK_PATCH_MAX } from '../../../contract/thread-limits.ts';
import type { ThreadMutationRefusalCode, ThreadPatch } from '../../../contract/threads.ts';
import type { InLane } from '../../../shared/lanes.ts';
import { type Limited, limitRunning } from '../../../shared/limit-running.ts';
import { messageOf } from '../../../shared/message-of.ts';
import type { ThreadEdit, ThreadEditOutcome, ThreadEdits } from '../../../shared/thread-list.ts';
import type { Logger } from '../../log/logger.ts';
import { BackOff } from './back-off.ts';
import { type DeliveryVerdict, readBulkDelivery, readDelivery, type ThreadWriter } from './box-threads.ts';
import { holdLanes } from './hold-lanes.ts';
import { type AskedEdit, EditAnswers, fieldsOf, PendingEdits, QUEUED, type SentEdit } from './pending-edits.ts';
import type { ThreadLedgerStore, ThreadPresence } from './thread-ledger-store.ts';

const APPLIED: ThreadEditOutcome = { state: 'applied' };
const NOT_FOUND: ThreadEditOutcome = { state: 'refused', code: 'not_found' };

const DEFAULT_CONCURRENCY = 4;

const DEFAULT_TIMING = {
  /** How long whoever made an edit waits to hear what came of it. */
  fastReplyMs: 1500,
  /** The same for an edit of many chats. Its notice offers to take it back until some time after the server's answer. */
  bulkReplyMs: 20_000,
  /** The first wait after a failure; each further one is twice as long, up to the longest. */
  drainBaseMs: 1000,
  drainMaxMs: 300_000,
  localCacheMs: 1000,
  /** How long an edit of many chats waits for those that are busy. */
  laneWaitMs: 1000,
};

export interface ThreadPatchQueueDeps {
  /** Keeps the edits that wait. */
  readonly ledger: Pick<ThreadLedgerStore, 'get' | 'set' | 'pending'>;
  readonly presence: Pick<ThreadPresence, 'has' | 'confirm' | 'isDeleted'>;
  readonly lane: InLane;
  readonly sender: Pick<ThreadWriter, 'patch' | 'patchMany'>;
  /** Temporary chats never reach the server. */
  isTemporary?(threadId: string): boolean;
  /** The chats that the engine holds on this device. Rejects when the engine can't tell. */
  localThreads(): Promise<ReadonlySet<string>>;
  /** The server has made what was changed about the chat, and nothing of it waits. */
  onApplied(threadId: string): void;
  onRefused(threadId: string, code: ThreadMutationRefusalCode, fields: readonly string[]): void;
  readonly logger: Logger;
  readonly timing?: Partial<typeof DEFAULT_TIMING>;
  readonly concurrency?: number;
}

/**
 * Carries what the person changes about chats (pinned, archived, group, read) to the server. What can't go now waits in
 * the ledger: until the chat's first checkpoint when the server doesn't know it, else for the next try.
 */
export class ThreadPatchQueue {
  readonly #deps: ThreadPatchQueueDeps;
  readonly #timing: typeof DEFAULT_TIMING;
  readonly #edits: PendingEdits;
  readonly #answers = new EditAnswers();
  readonly #backOff: BackOff;
  readonly #localThreads: SharedAnswer<ReadonlySet<string>>;
  readonly #limited: Limited;
  /** Chats whose delivery has its place in their lane and hasn't begun. */
  readonly #due = new Set<string>();
  #isDisposed = false;

  constructor(deps: ThreadPatchQueueDeps) {
    const timing = { ...DEFAULT_TIMING, ...deps.timing };
    this.#deps = deps;
    this.#timing = timing;
    this.#edits = new PendingEdits(deps.ledger);
    this.#backOff = new BackOff(timing, () => this.drain());
    this.#localThreads = new SharedAnswer(() => deps.localThreads(), timing.localCacheMs);
    this.#limited = limitRunning(deps.concurrency ?? DEFAULT_CONCURRENCY);
  }

  async patch(threadId: string, patch: ThreadPatch): Promise<ThreadEditOutcome> {
    if (this.#isTemporary(threadId)) return NOT_FOUND;
    const outcome = this.#record(threadId, patch, this.#timing.fastReplyMs);
    this.#deliver(threadId);
    return outcome;
  }

  /** However many they are, all are kept before the first is sent. Temporary chats come first in the answer. */
  async patchMany(threadIds: readonly string[], patch: ThreadPatch): Promise<ThreadEdits['results']> {
    const { bulkReplyMs } = this.#timing;
    const temporary = threadIds.filter((id) => this.#isTemporary(id));
    const lasting = threadIds.filter((id) => !temporary.includes(id));
    const outcomes = lasting.map(async (id) => ({ id, ...(await this.#record(id, patch, bulkReplyMs)) }));
    const held = lasting.filter((id) => this.#deps.presence.has(id));
    const together = new Set(held.length > 1 ? held : []);
    for (let start = 0; start < together.size; start += THREAD_BULK_PATCH_MAX) {
      void this.#deliverTogether(held.slice(start, start + THREAD_BULK_PATCH_MAX), patch);
    }
    for (const id of lasting) if (!together.has(id)) this.#deliver(id);
    return [...temporary.map((id) => ({ id, ...NOT_FOUND })), ...(await Promise.all(outcomes))];
  }

  /** The server holds the chat now. */
  release(threadId: string): void {
    if (this.#edits.of(threadId)) this.#deliver(threadId);
  }

  /** The chat will never reach the server. */
  abandon(threadId: string): void {
    if (!this.#edits.of(threadId) || this.#deps.presence.has(threadId)) return;
    this.#deps.logger.warn(`Thread edit of ${threadId} dropped: the thread does not sync`);
    this.#drop(threadId, 'not_found');
  }

  /** Another device has deleted the chat. */
  forgetDeleted(threadId: string): void {
    this.#drop(threadId, 'thread_deleted');
  }

  /** The chats whose edits wait until the server knows the chat. */
  parked(): readonly string[] {
    const waiting = this.#deps.ledger.pending().map(({ threadID }) => threadID);
    return waiting.filter((id) => !this.#deps.presence.has(id));
  }

  /** What the server hasn't taken yet. */
  waiting(): readonly ThreadEdit[] {
    return this.#deps.ledger.pending().map(({ threadID, patch }) => ({ id: threadID, patch }));
  }

  /** Tries everything that waits. */
  drain(): void {
    if (this.#isDisposed) return;
    for (const { threadID } of this.#deps.ledger.pending()) this.#deliver(threadID);
  }

  /** What is under way runs to its end; nothing is tried again. */
  dispose(): void {
    this.#isDisposed = true;
    this.#backOff.dispose();
  }

  #isTemporary(threadId: string): boolean {
    return this.#deps.isTemporary?.(threadId) ?? false;
  }

  #record(threadId: string, patch: ThreadPatch, patienceMs: number): Promise<ThreadEditOutcome> {
    // The engine's list may be older than a chat that has just begun.
    if (!this.#deps.presence.has(threadId)) this.#localThreads.forget();
    const number = this.#edits.record(threadId, patch);
    return this.#answers.wait({ threadId, number, fields: fieldsOf(patch) }, patienceMs);
  }

  /** Sends what waits for the chat, once its lane is free. Until then, further edits join it. */
  #deliver(threadId: string): void {
    if (this.#due.has(threadId)) return;
    this.#due.add(threadId);
    const whenFree = async () => {
      if (this.#due.delete(threadId)) await this.#deliverNow(threadId);
    };
    this.#deps.lane(threadId, whenFree).catch((error: unknown) => {
      this.#deps.logger.warn(`Thread edit of ${threadId} failed: ${messageOf(error)}`);
      this.#keep(threadId);
    });
  }

  async #deliverNow(threadId: string): Promise<void> {
    const place = await this.#placeOf(threadId);
    if (place === 'unknown') return this.#keep(threadId);
    if (place === 'device') return this.#answers.give(threadId, QUEUED);
    await this.#limited(() => this.#send(threadId));
  }

  async #send(threadId: string): Promise<void> {
    const patch = this.#edits.of(threadId);
    // An earlier request carried it, and who made it has heard; or it went with its deleted chat, and they hear now.
    if (!patch) return this.#answers.give(threadId, NOT_FOUND);
    const sent = { patch, upTo: this.#edits.latest };
    const answer = await this.#deps.sender.patch(threadId, patch);
    this.#conclude(threadId, sent, readDelivery(threadId, answer, this.#deps.logger));
  }

  /** Where the chat is. One that nobody here knows may still be at the server: its answer decides. */
  async #placeOf(threadId: string): Promise<'server' | 'device' | 'unknown'> {
    const { presence } = this.#deps;
    // Only the server can say what becomes of an edit made since it deleted the chat.
    if (presence.has(threadId) || presence.isDeleted(threadId)) return 'server';
    try {
      const isLocal = (await this.#localThreads.get()).has(threadId);
      // The server may have told of the chat in the meantime.
      return isLocal && !presence.has(threadId) ? 'device' : 'server';
    } catch {
      return 'unknown';
    }
  }

  /** One request for all chats that wait for just this edit. Where more waits, it has to go together. */
  async #deliverTogether(threadIds: readonly string[], patch: ThreadPatch): Promise<void> {
    const { lane, sender, logger } = this.#deps;
    let carried: readonly string[] = [];
    const send = async (held: readonly string[]) => {
      carried = held.filter((id) => this.#edits.isJust(id, patch));
      if (carried.length === 0) return;
      const sent = { patch, upTo: this.#edits.latest };
      const verdictOn = readBulkDelivery(await sender.patchMany(carried, patch), logger);
      for (const id of carried) this.#conclude(id, sent, verdictOn(id));
    };
    try {
      // The place comes first: while lanes are held, nothing else of these chats moves.
      await this.#limited(() => holdLanes(lane, threadIds, this.#timing.laneWaitMs, send));
      for (const id of threadIds) if (!carried.includes(id)) this.#deliver(id);
    } catch (error) {
      logger.warn(`Bulk thread edit failed: ${messageOf(error)}`);
      for (const id of threadIds) this.#keep(id);
    }
  }

  #conclude(threadId: string, sent: SentEdit, verdict: DeliveryVerdict): void {
    if (verdict.kind === 'kept') this.#keep(threadId);
    else if (verdict.kind === 'delivered') this.#delivered(threadId, sent);
    else this.#refused(threadId, sent, verdict.code);
  }

  #delivered(threadId: string, sent: SentEdit): void {
    this.#edits.settle(threadId, sent);
    this.#deps.presence.confirm(threadId);
    this.#backOff.succeeded();
    this.#answers.give(threadId, APPLIED, ({ number }) => number <= sent.upTo);
    // Lists keep to what the person has done since, until the last of it is there.
    if (!this.#edits.of(threadId)) this.#deps.onApplied(threadId);
  }

  #refused(threadId: string, sent: SentEdit, code: ThreadMutationRefusalCode): void {
    const fields: readonly string[] = fieldsOf(sent.patch);
    this.#deps.logger.warn(`Thread edit of ${threadId} refused: ${code}`);
    // A missing group says nothing against the rest. But something must be refused, or it would be sent for ever.
    const refused = code === 'group_not_found' && fields.includes('group_id') ? ['group_id'] : fields;
    this.#edits.settle(threadId, sent, refused);
    // An edit of which nothing was sent had been ended by a later one, and shares its fate.
    const isRefused = (edit: AskedEdit) =>
      edit.fields.some((field) => refused.includes(field)) || !edit.fields.some((field) => fields.includes(field));
    this.#answers.give(threadId, { state: 'refused', code }, (edit) => edit.number <= sent.upTo && isRefused(edit));
    const waiting = this.#edits.of(threadId);
    // What has been set anew since then isn't taken back.
    const lost = refused.filter((field) => !(waiting && field in waiting));
    this.#deps.onRefused(threadId, code, lost);
    if (waiting) this.#deliver(threadId);
  }

  /** Leaves the edit for the next try. A delivery that was asked for meanwhile is dropped: it would fail as well. */
  #keep(threadId: string): void {
    this.#due.delete(threadId);
    this.#backOff.schedule();
    this.#answers.give(threadId, QUEUED);
  }

  #drop(threadId: string, code: ThreadMutationRefusalCode): void {
    const fields = this.#edits.drop(threadId);
    this.#answers.give(threadId, { state: 'refused', code });
    this.#deps.onRefused(threadId, code, fields);
  }
}

/** One answer for everybody who asks at about the same time. A failed one is asked for again. */
class SharedAnswer<Value> {
  readonly #ask: () => Promise<Value>;
  readonly #lifeMs: number;
  #last: { readonly askedAt: number; readonly answer: Promise<Value> } | null = null;

  constructor(ask: () => Promise<Value>, lifeMs: number) {
    this.#ask = ask;
    this.#lifeMs = lifeMs;
  }

  get(): Promise<Value> {
    if (this.#last && performance.now() - this.#last.askedAt <= this.#lifeMs) return this.#last.answer;
    const asked = { askedAt: performance.now(), answer: this.#ask() };
    this.#last = asked;
    asked.answer.catch(() => {
      if (this.#last === asked) this.#last = null;
    });
    return asked.answer;
  }

  /** Something has changed: whoever asks from now on must not get an earlier answer. */
  forget(): void {
    this.#last = null;
  }
}
