import { plantedTemporary } from '../../../contract/chat-metadata.ts';
import type { CheckpointDevice, ThreadWatermark } from '../../../contract/checkpoint.ts';
import { asJsonObject, type JsonObject } from '../../../contract/json-object.ts';
import { messageOf } from '../../../shared/message-of.ts';
import type { Logger } from '../../log/logger.ts';
import type { ThreadPresence } from '../threads/thread-ledger-store.ts';
import type { MirrorReader } from './box-mirror-reader.ts';
import type { CheckpointOutcome, DeliverCheckpoint } from './checkpoint-delivery.ts';
import { buildEnvelope, withMessageTombstones } from './checkpoint-envelope.ts';
import type { EngineThread, ThreadRef } from './engine-thread.ts';
import type { ForkLink } from './fork-store.ts';
import { mirroredThread } from './mirrored-thread.ts';
import type { ServerCopies } from './server-copies.ts';
import type { TooLargeMessages } from './too-large-messages.ts';

export interface ThreadCheckpointsDeps {
  readonly device: CheckpointDevice;
  readonly chatsRoot: string;
  readonly reader: { read(sessionID: string, directory: string): Promise<EngineThread | null> };
  readonly mirror: MirrorReader;
  forkLink(sessionID: string): ForkLink | null;
  /** Whether the record is one of a temporary chat. */
  readonly coversRecord?: (session: JsonObject) => boolean;
  /** Whether the server gets nothing more of the chat. */
  isLeftAlone(threadID: string): boolean;
  readonly deliver: DeliverCheckpoint;
  readonly copies: ServerCopies;
  readonly presence: Pick<ThreadPresence, 'has'>;
  readonly tooLarge: TooLargeMessages;
  onSynced(threadID: string): void;
  onDeletedElsewhere(threadID: string): void;
  /** The server refuses the chat, and asking again won't help. */
  onUnsyncable(threadID: string): void;
  readonly logger: Logger;
}

type Place = Pick<ThreadRef, 'sessionID' | 'directory'>;
type Done = 'Mirrored' | 'Reconciled' | 'Backfilled';

interface ReadThread extends EngineThread {
  readonly id: string;
  readonly readAt: number;
  /** Messages that the chat has and the server won't take. */
  readonly leftOut: ReadonlySet<unknown>;
}

/** Null when there was nothing to send, "unread" when the engine couldn't give the chat now. */
export type SendingOutcome = CheckpointOutcome | 'unread' | null;

/** Sends whole chats to the server. Each operation runs in the chat's lane; none fails. */
export class ThreadCheckpoints {
  readonly #deps: ThreadCheckpointsDeps;

  constructor(deps: ThreadCheckpointsDeps) {
    this.#deps = deps;
  }

  async afterTurn(place: Place): Promise<SendingOutcome> {
    const { copies, presence } = this.#deps;
    // Just after a start nobody has looked yet what the server holds: it may be more than the chat still has.
    if (presence.has(place.sessionID) && !copies.isKnown(place.sessionID)) return this.sendAnew(place);
    const thread = await this.#read(place);
    if (!thread || thread === 'unread') return thread;
    return this.#send(thread, copies.messageIds(thread.id), 'Mirrored');
  }

  /** Whether the server's copy is another one than the chat; its watermark was asked for at that moment. */
  async hasDiverged(place: Place, watermark: ThreadWatermark, askedAt: number): Promise<boolean> {
    const { copies } = this.#deps;
    if (copies.isInDoubt(place.sessionID)) return true;
    if (copies.agreesSince(place.sessionID, askedAt)) return false;
    const thread = await this.#read(place);
    if (!thread) return false;
    if (thread === 'unread' || differs(thread, watermark) || (await this.#hasOtherTime(thread, watermark))) return true;
    copies.agree(thread.id, messageIdsOf(thread), thread.readAt);
    return false;
  }

  /** Makes the server's copy like the chat, whatever the server has. */
  async sendAnew(place: Place): Promise<SendingOutcome> {
    const { mirror, onUnsyncable, logger } = this.#deps;
    const thread = await this.#read(place);
    if (!thread || thread === 'unread') return thread;
    let heldIds: readonly string[];
    try {
      heldIds = (await mirror.manifest(thread.id))?.messages.map(({ id }) => id) ?? [];
    } catch (error) {
      logger.warn(`Reconcile could not read manifest of ${thread.id}: ${messageOf(error)}`);
      return 'failed';
    }
    const outcome = await this.#send(thread, heldIds, 'Reconciled');
    if (outcome === 'terminal') onUnsyncable(thread.id);
    return outcome;
  }

  /** Sends a chat that the server has never had, unless it turns out to have it by the time the chat is read. */
  async sendFirst(place: Place): Promise<SendingOutcome> {
    const { presence, onUnsyncable } = this.#deps;
    if (presence.has(place.sessionID)) return null;
    const thread = await this.#read(place);
    if (thread === 'unread') return thread;
    if (!thread || thread.messages.length === 0 || presence.has(thread.id)) return null;
    const outcome = await this.#send(thread, [], 'Backfilled');
    if (outcome === 'terminal') onUnsyncable(thread.id);
    return outcome;
  }

  /**
   * A chat changed after the clock was set back seems older than the server's copy. So may every chat, where the server
   * goes by a clock of its own: only the record that it has can tell.
   */
  async #hasOtherTime({ id, session }: ReadThread, { updated_ms }: ThreadWatermark): Promise<boolean> {
    const updated = updatedAt(session);
    if (updated === null || updated === updated_ms) return false;
    const held = await this.#deps.mirror.session(id).catch(() => null);
    return held === null || updatedAt(held) !== updated;
  }

  async #read({ sessionID: id, directory }: Place): Promise<ReadThread | 'unread' | null> {
    const { reader, chatsRoot, coversRecord, isLeftAlone, tooLarge, logger } = this.#deps;
    if (isLeftAlone(id)) return null;
    const readAt = performance.now();
    try {
      const thread = await reader.read(id, directory);
      if (!thread || plantedTemporary(thread.session.metadata) || coversRecord?.(thread.session)) return null;
      const { session, messages } = await mirroredThread(thread, chatsRoot);
      const leftOut = messages.filter((message) => tooLarge.has(id, message));
      return {
        id,
        session,
        messages: messages.filter((message) => !leftOut.includes(message)),
        leftOut: new Set(leftOut.map(({ info }) => info.id)),
        readAt,
      };
    } catch (error) {
      logger.warn(`Sync could not read thread ${id}: ${messageOf(error)}`);
      return 'unread';
    }
  }

  async #send(thread: ReadThread, heldIds: readonly string[], done: Done): Promise<CheckpointOutcome> {
    const { device, forkLink, deliver, copies, onSynced, onDeletedElsewhere, logger } = this.#deps;
    const { id, readAt, leftOut } = thread;
    const envelope = await buildEnvelope(thread, device, forkLink(id));
    // What the server still has of an earlier form of such a message stays there.
    const compared = heldIds.filter((messageID) => !leftOut.has(messageID));
    const outcome = await deliver(withMessageTombstones(envelope, compared));
    if (outcome === 'ok') {
      copies.agree(id, messageIdsOf(thread), readAt);
      logger.info(`${done} thread ${id}`);
      onSynced(id);
    } else if (outcome === 'deleted') onDeletedElsewhere(id);
    else copies.doubt(id, messageIdsOf(thread));
    return outcome;
  }
}

function messageIdsOf({ messages }: Pick<EngineThread, 'messages'>): readonly string[] {
  return messages.flatMap(({ info: { id } }) => (typeof id === 'string' ? [id] : []));
}

function differs({ session, messages }: EngineThread, watermark: ThreadWatermark): boolean {
  return (
    messages.length !== watermark.message_count ||
    messages.reduce((count, { parts }) => count + parts.length, 0) !== watermark.part_count ||
    (updatedAt(session) ?? 0) > watermark.updated_ms
  );
}

function updatedAt(session: JsonObject): number | null {
  const { updated } = asJsonObject(session.time);
  return typeof updated === 'number' ? updated : null;
}
