import { abortedByEngine, type RelayedEvent } from '../../../shared/engine-event.ts';
import { ENGINE_LOST_EVENT } from '../../engine/engine-event-hub.ts';
import { recordOf, stampOf, textOf } from '../../engine/engine-record.ts';
import { isConnectionLost, isServerAway, readTurnTrouble } from '../../engine/turn-trouble.ts';
import type { MessageFailure } from '../../thread-runtime/thread-message.ts';
import { COMPACTION_LIMIT_FAILURE } from '../messages/context-fill.ts';
import { TurnAccumulator } from '../messages/turn-accumulator.ts';
import { turnFailure } from '../messages/turn-failure.ts';
import { TextSeams } from './text-seams.ts';
import type { TurnContent, TurnProgress } from './turn-progress.ts';

const TURN_EVENTS = new Set(['message.updated', 'message.part.updated', 'message.part.delta', 'message.part.removed']);

const ENGINE_LOST_FAILURE = 'Ассистент остановился посреди ответа. Отправьте сообщение ещё раз — он запустится заново.';
const SERVER_GONE_FAILURE = 'нет связи с сервером Orvanta';

/** How long the engine may go on trying to reach the model's server. */
const SERVER_GONE_GIVE_UP_MS = 120_000;

/** What an event means for the answer. */
interface News {
  /** To be shown at once. */
  readonly step?: TurnProgress;
  readonly over?: true;
  /** Behind an error this shows only once the turn has gone on. */
  readonly changed?: boolean;
}

/** One turn, as its events tell it. */
export class FollowedTurn {
  readonly #answer = new TurnAccumulator();
  readonly #errors = new ErrorAfterwards();
  readonly #seams = new TextSeams();
  /** What comes before the turn's first sign of life is the rest of the one before, stopped a moment ago. */
  #begun = false;
  #serverGoneSince: number | null = null;
  /** Why the engine tries again, in its own words. */
  #trouble = '';

  /** The error that was shown last may be the turn's last word. */
  get failed(): boolean {
    return this.#errors.pending;
  }

  running(): TurnProgress {
    return { status: 'running', ...this.#soFar() };
  }

  cancelled(): TurnProgress {
    return { status: 'cancelled', ...this.#soFar() };
  }

  serverLost(): TurnProgress {
    if (isServerAway(this.#trouble)) return this.#failure(SERVER_GONE_FAILURE);
    return this.#failure(turnFailure({ error: { data: { message: this.#trouble } } }));
  }

  /** An end that was read from the history; what the person has seen stays where that has nothing. */
  ended(read: TurnProgress): TurnProgress {
    return read.content.length > 0 ? read : { ...read, ...this.#soFar() };
  }

  /** Infinite while the model's server answers. */
  msUntilGivenUp(): number {
    if (this.#serverGoneSince === null) return Number.POSITIVE_INFINITY;
    return Math.max(0, this.#serverGoneSince + SERVER_GONE_GIVE_UP_MS - Date.now());
  }

  /** Takes up a turn from what the history has of it. */
  replay(recorded: readonly RelayedEvent[]): void {
    this.#begun = true;
    this.#errors.clear();
    this.#serverGoneSince = null;
    this.#seams.begin(recorded);
    for (const event of recorded) this.#errors.note(event);
    this.#answer.replay(recorded);
  }

  take(event: RelayedEvent): News {
    if (event === ENGINE_LOST_EVENT) return { step: this.#failure(ENGINE_LOST_FAILURE), over: true };
    this.#begun ||= startsTurn(event);
    if (!this.#begun) return {};
    if (event.type === 'session.idle') {
      return this.failed ? { over: true } : { step: this.#ending('complete'), over: true };
    }
    if (event.type === 'session.error') {
      if (abortedByEngine(event.properties)) return { step: this.#ending('cancelled'), over: true };
      this.#errors.failed();
      return { step: this.#failure(turnFailure(event.properties)) };
    }
    const wentOn = this.#errors.wentOn(event);
    this.#noteTrouble(event);
    if (!TURN_EVENTS.has(event.type)) return { changed: wentOn };
    this.#errors.note(event);
    this.#answer.ingest(this.#seams.fit(event));
    return { changed: true };
  }

  #noteTrouble(event: RelayedEvent): void {
    const now = Date.now();
    const told = readTurnTrouble(event, now);
    if (!told) return;
    this.#trouble = told.trouble?.reason ?? '';
    this.#serverGoneSince = isConnectionLost(this.#trouble) ? (this.#serverGoneSince ?? now) : null;
  }

  #soFar(): TurnContent {
    const usedTokens = this.#answer.usedTokens();
    const soFar = { content: this.#answer.content(), timing: this.#answer.timing() };
    return usedTokens === null ? soFar : { ...soFar, usedTokens };
  }

  #failure(error: string | MessageFailure): TurnProgress {
    return { status: 'error', error, ...this.#soFar() };
  }

  #ending(status: 'complete' | 'cancelled'): TurnProgress {
    if (this.#answer.overCompactionLimit()) return this.#failure(COMPACTION_LIMIT_FAILURE);
    return { status, ...this.#soFar() };
  }
}

function startsTurn(event: RelayedEvent): boolean {
  if (event.type === 'session.error') return !abortedByEngine(event.properties);
  if (event.type !== 'message.updated') return busyStatus(event);
  const info = recordOf(event.properties.info);
  return info?.role === 'user' || stampOf(recordOf(info?.time)?.completed) === null;
}

/** Tells whether the engine got past an error it reported: the turn may go on with a new attempt. */
class ErrorAfterwards {
  readonly #seen = new Set<string>();
  #seenAtError: ReadonlySet<string> | null = null;

  get pending(): boolean {
    return this.#seenAtError !== null;
  }

  note(event: RelayedEvent): void {
    const id = assistantMessageId(event);
    if (id !== null) this.#seen.add(id);
  }

  failed(): void {
    this.#seenAtError = new Set(this.#seen);
  }

  /** Whether this event shows that the turn went on after the error, which then is no longer pending. */
  wentOn(event: RelayedEvent): boolean {
    if (this.#seenAtError === null) return false;
    const id = assistantMessageId(event);
    const startedAgain = id !== null && !this.#seenAtError.has(id);
    if (!startedAgain && !busyStatus(event)) return false;
    this.clear();
    return true;
  }

  clear(): void {
    this.#seenAtError = null;
  }
}

function assistantMessageId({ type, properties }: RelayedEvent): string | null {
  const info = type === 'message.updated' ? recordOf(properties.info) : null;
  return info?.role === 'assistant' ? textOf(info.id) || null : null;
}

function busyStatus({ type, properties }: RelayedEvent): boolean {
  return type === 'session.status' && recordOf(properties.status)?.type === 'busy';
}
