import type { SessionRef } from '../../../shared/engine-session.ts';
import { type Result, refusal, success } from '../../../shared/result.ts';
import type { TablesWait } from '../../../shared/tables-wait.ts';
import type { DocumentWait, FailedDocument, PreparedMessage } from '../../composer/attachments/message-preparation.ts';
import { turnActivity } from '../../engine/turn-activity.ts';
import { bridge, refusalOf } from '../../page-bridge.ts';
import { createObservable, type Observable } from '../../state/observable.ts';
import type { Attachment } from '../../thread-runtime/attachment.ts';
import type { Question } from '../../thread-runtime/thread.ts';
import {
  createMessageDelivery,
  type DeliveryDeps,
  type MessageDelivery,
  type OutgoingMessage,
  type ReplacedQuestion,
  type SendOutcome,
  type SentMessage,
} from './message-delivery.ts';
import { stopEngine, stopped } from './turn-stop.ts';

export const PREPARATION_TICK_MS = 1000;

export interface LeavingMessage extends Question {
  readonly id: string;
  /** A message that got nowhere, of which this one was made. */
  readonly insteadOf?: string;
}

/** Keeps the person's messages until the engine has them. */
export interface MessageKeeper {
  /** A message sets out; the session is null while its chat is only being made. */
  leave(message: LeavingMessage, session: SessionRef | null): void;
  /** The engine has it. */
  arrived(messageId: string): void;
  /** The engine didn't get it, as far as is known: it is the person's again. */
  comeBack(messageId: string, way: WayBack): void;
}

interface WayBack {
  /** An open thread shows it, with the reason. */
  readonly isShown: boolean;
  /** It stands there in the place of an earlier message, and can be asked again there. */
  readonly isInPlace: boolean;
}

/** One message on its way to the engine. It goes on when its chat is left. */
export interface OutgoingSend extends PreparedMessage {
  /** Shown where the chat is opened meanwhile. */
  readonly message: SentMessage;
  readonly replaces: ReplacedQuestion | null;
  /** Null while it is on its way. */
  readonly outcome: SendOutcome | null;
  readonly done: Promise<SendOutcome>;
  readonly decided: Promise<void>;
  /** Somebody tells the person how it goes. */
  watched: boolean;
  /** Called right before the engine is asked, each time. */
  onLeave: (() => void) | null;
  continueWithoutFiles(): void;
  /** Settles once the engine has been told, if it knows of the message. */
  cancel(): Promise<void>;
  /** After a stop: whether it came too late, and the engine has the message all the same. */
  arrived(): Promise<boolean>;
}

interface SendInput extends Omit<OutgoingMessage, 'startedAt' | 'onLeave'> {
  /** For files of the message that aren't ready yet. */
  readonly wait: DocumentWait | null;
  /** Null for a question that the engine has and is asked anew. */
  readonly keeper: MessageKeeper | null;
  /** It is to stand in the place of an earlier message. */
  readonly isInPlace: boolean;
}

export function beginSend(deps: DeliveryDeps, input: SendInput): OutgoingSend {
  const send = new Sending(deps, input);
  registerSend(send);
  return send;
}

/** Refused messages wait for their chats to be opened again; a long day of them must not fill the page. */
const KEPT_REFUSED = 20;

/** By session, the latest last. A message outlives the view that sent it. */
const outgoingSends = new Map<string, OutgoingSend>();

/** The chat's message that is on its way, or was refused while nobody looked. */
export function outgoingSend(sessionID: string): OutgoingSend | null {
  return outgoingSends.get(sessionID) ?? null;
}

function registerSend(send: OutgoingSend): void {
  const { sessionID } = send.session;
  outgoingSends.delete(sessionID);
  outgoingSends.set(sessionID, send);
  const refused = [...outgoingSends.values()].filter(({ outcome }) => outcome !== null);
  for (const oldest of refused.slice(0, -KEPT_REFUSED)) forgetSend(oldest);
}

export function forgetSend(send: OutgoingSend): void {
  const { sessionID } = send.session;
  if (outgoingSends.get(sessionID) === send) outgoingSends.delete(sessionID);
}

const decisions = createObservable<{ readonly sessions: readonly string[] }>({ sessions: [] });

/** The chats whose message waits until the person decides about its files. */
export const fileDecisions: Observable<{ readonly sessions: readonly string[] }> = decisions;

function noteDecision(sessionID: string, waits: boolean): void {
  const { sessions } = decisions.state;
  if (sessions.includes(sessionID) === waits) return;
  decisions.set({ sessions: waits ? [...sessions, sessionID] : sessions.filter((other) => other !== sessionID) });
}

class Sending implements OutgoingSend {
  readonly session: SessionRef;
  message: SentMessage;
  readonly replaces: ReplacedQuestion | null;
  readonly startedAt = Date.now();
  readonly documents: boolean;
  readonly done: Promise<SendOutcome>;
  readonly decided: Promise<void>;
  filesAwaited: readonly string[] | null;
  documentsFailed: readonly FailedDocument[] | null = null;
  status: TablesWait | null = null;
  outcome: SendOutcome | null = null;
  watched = false;
  onLeave: OutgoingSend['onLeave'] = null;
  readonly #wait: DocumentWait | null;
  readonly #delivery: MessageDelivery;
  readonly #stop = new AbortController();
  readonly #poll = setInterval(() => void this.#readStatus().catch(() => {}), PREPARATION_TICK_MS);
  readonly #keeper: MessageKeeper | null;
  readonly #isInPlace: boolean;
  #hasLeft = false;
  #late: Promise<boolean> | null = null;
  #decide = () => {};

  constructor(deps: DeliveryDeps, { wait, keeper, isInPlace, ...outgoing }: SendInput) {
    this.session = outgoing.session;
    this.message = outgoing.message;
    this.replaces = outgoing.replaces;
    this.#keeper = keeper;
    this.#isInPlace = isInPlace;
    this.filesAwaited = wait?.names ?? null;
    this.documents = wait?.documents ?? false;
    this.#wait = wait;
    const onLeave = () => {
      this.#hasLeft = true;
      this.onLeave?.();
    };
    const message = { ...outgoing, startedAt: this.startedAt, onLeave };
    this.#delivery = createMessageDelivery(deps, message, this.#stop.signal);
    this.decided = new Promise((resolve) => {
      this.#decide = resolve;
    });
    this.done = this.#deliver().then((outcome) => this.#settle(outcome));
  }

  continueWithoutFiles(): void {
    this.documentsFailed = null;
    this.#noteDecision();
    this.#decide();
  }

  async cancel(): Promise<void> {
    this.#stop.abort();
    this.#wait?.cancel();
    // Until then it is a task's answer, if any, that the engine writes.
    if (this.#hasLeft) await stopEngine(this.session);
  }

  arrived(): Promise<boolean> {
    this.#late ??= this.#arrivedLate();
    return this.#late;
  }

  async #arrivedLate(): Promise<boolean> {
    const arrived = await this.#delivery.arrived();
    // The stop may have reached the engine before the message did.
    if (arrived) await stopEngine(this.session);
    if (arrived) this.#keeper?.arrived(this.message.id);
    else this.#keeper?.comeBack(this.message.id, { isShown: this.watched, isInPlace: false });
    return arrived;
  }

  async #deliver(): Promise<SendOutcome> {
    try {
      const attachments = await this.#readyAttachments();
      if (attachments === null) return 'cancelled';
      return attachments.ok ? await this.#delivery.send(attachments.value) : attachments;
    } catch (error) {
      return refusalOf(error);
    }
  }

  /** Null when the message was stopped meanwhile. */
  async #readyAttachments(): Promise<Result<readonly Attachment[]> | null> {
    if (!this.#wait) return success(this.message.attachments ?? []);
    const stop = stopped(this.#stop.signal);
    const settled = await Promise.race([this.#wait.settled, stop]);
    if (settled === 'cancelled') return null;
    this.filesAwaited = null;
    if (settled.refused !== undefined) return refusal(settled.refused);
    if (settled.failed.length > 0) {
      this.documentsFailed = settled.failed;
      this.#noteDecision();
      turnActivity().end(this.session.sessionID);
      if ((await Promise.race([this.decided, stop])) === 'cancelled') return null;
      turnActivity().begin(this.session.sessionID);
    }
    return success(settled.ready);
  }

  #settle(outcome: SendOutcome): SendOutcome {
    clearInterval(this.#poll);
    this.outcome = outcome;
    this.#noteDecision();
    const { sessionID } = this.session;
    const refused = outcome !== 'cancelled' && !outcome.ok;
    if (outcome === 'cancelled') void this.arrived();
    else if (outcome.ok) this.#keeper?.arrived(this.message.id);
    else this.#keeper?.comeBack(this.message.id, { isShown: this.watched, isInPlace: this.#isInPlace });
    if (refused || outcome === 'cancelled') turnActivity().end(sessionID);
    else if (this.status?.stage === 'refused') turnActivity().begin(sessionID);
    // A refusal that nobody has seen waits for the chat to be opened again, and the words are in the field there.
    if (!refused || this.watched) forgetSend(this);
    else if (this.#keeper) this.message = { ...this.message, isTakenBack: true };
    return outcome;
  }

  async #readStatus(): Promise<void> {
    const { sessionID } = this.session;
    if (outgoingSend(sessionID) !== this) clearInterval(this.#poll);
    else if (this.documentsFailed) turnActivity().end(sessionID);
    else if (!this.filesAwaited) {
      const status = await bridge().chat.tablesWaitStatus(sessionID);
      if (this.outcome !== null) return;
      // A table that can't be put together waits for the person, so the chat doesn't count as working.
      if (status?.stage === 'refused') turnActivity().end(sessionID);
      else if (this.status?.stage === 'refused') turnActivity().begin(sessionID);
      this.status = status;
      this.#noteDecision();
    }
  }

  #noteDecision(): void {
    const asks = this.documentsFailed !== null || this.status?.stage === 'refused';
    noteDecision(this.session.sessionID, this.outcome === null && asks);
  }
}
