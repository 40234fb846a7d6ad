import type { SessionRef } from '../../../shared/engine-session.ts';
import { messageOf } from '../../../shared/message-of.ts';
import { type Result, refusal, success } from '../../../shared/result.ts';
import { bridge, refusalOf } from '../../page-bridge.ts';
import type { Attachment } from '../../thread-runtime/attachment.ts';
import {
  detached,
  type Question,
  type RunRequest,
  type RunResult,
  type ThreadAdapter,
} from '../../thread-runtime/thread.ts';
import { deliveredQuestions, type ThreadMessage } from '../../thread-runtime/thread-message.ts';
import { userMessageIds } from '../messages/session-history.ts';
import { followSend } from './follow-answer.ts';
import type { DeliveryDeps, ReplacedQuestion } from './message-delivery.ts';
import type { DocumentWait } from './message-preparation.ts';
import { beginSend } from './outgoing-send.ts';
import { userText } from './prompt-parts.ts';
import { CANCELLED_RESULT, failed } from './turn-progress.ts';
import { stopped } from './turn-stop.ts';

export interface AdapterDeps extends DeliveryDeps {
  /** The engine session of this chat, created at the first call. */
  session(): Promise<SessionRef>;
  getModelId(): string | null;
  /** Null when none of them has to be waited for. */
  documentsReady?(attachments: readonly Attachment[]): DocumentWait | null;
  /** Remembers a message until the returned function is called; the session is null while it is only being made. */
  keepUnsent?(message: Question, session: SessionRef | null): () => void;
  /** The engine never got the message, which is the person's again. */
  onNotSent?(message: Question, why: NotSent): void;
  /** In its place once the chat's view is gone, and with it the thread that would tell the reason. */
  onSendFailedUnseen?(message: Question, reason: string): void;
  onSent?(sessionID: string, message: Question): void;
}

export interface NotSent {
  /** By the person. */
  readonly stopped: boolean;
  /** It stands in the thread in the place of an earlier message, with the reason, and can be asked again there. */
  readonly inPlace: boolean;
}

/** The one place where the page sends a person's message to the agent engine. */
export function createOpencodeAdapter(deps: AdapterDeps): ThreadAdapter {
  return { run: (request) => run(deps, request) };
}

async function* run(deps: AdapterDeps, request: RunRequest): AsyncGenerator<RunResult> {
  const { messages, reason, signal } = request;
  const question = messages.at(-1);
  if (!question) return;
  // The engine still has a question that is to be answered again, whatever comes of it.
  const unsent = reason === 'reload' && !question.undelivered ? null : questionOf(question);
  const keep = (session: SessionRef | null) => (unsent && deps.keepUnsent?.(unsent, session)) ?? (() => {});
  const onNotSent = (isStopped: boolean) => {
    if (unsent) deps.onNotSent?.(unsent, { stopped: isStopped, inPlace: !isStopped && reason !== 'new' });
  };
  const forgetText = keep(null);
  const ready = await makeReady(deps, request);
  if (ready === 'cancelled' || !ready.ok) {
    if (ready === 'cancelled' || !detached(signal)) onNotSent(ready === 'cancelled');
    else if (unsent) deps.onSendFailedUnseen?.(unsent, ready.reason);
    forgetText();
    yield { ...(ready === 'cancelled' ? CANCELLED_RESULT : failed(ready.reason)), undelivered: true };
    return;
  }
  const onTextSafe = keep(ready.value.session);
  forgetText();
  const { id, role, content, attachments = [], metadata } = question;
  const message = { id, role, content, attachments, ...(metadata && { metadata }) };
  const wait = deps.documentsReady?.(attachments) ?? null;
  yield* followSend(beginSend(deps, { ...ready.value, message, unsent, wait, onTextSafe }), signal, onNotSent);
}

function questionOf({ content, attachments }: ThreadMessage): Question {
  return { text: userText(content), ...(attachments && { attachments }) };
}

interface ReadyChat {
  readonly session: SessionRef;
  readonly modelID: string;
  readonly replaces: ReplacedQuestion | null;
}

/** All that comes before the sending. */
async function makeReady(
  deps: AdapterDeps,
  { messages, reason, signal }: RunRequest,
): Promise<'cancelled' | Result<ReadyChat>> {
  const modelID = deps.getModelId();
  if (modelID === null) return refusal('Модель не выбрана.');
  let session: SessionRef | 'cancelled';
  try {
    session = await Promise.race([deps.session(), stopped(signal)]);
  } catch (error) {
    return refusal(`Не удалось создать чат: ${messageOf(error)}`);
  }
  if (session === 'cancelled') return session;
  const question = messages.at(-1);
  if (question) deps.onSent?.(session.sessionID, questionOf(question));
  const replaced =
    reason === 'new' ? success(null) : await Promise.race([questionInPlace(session, messages), stopped(signal)]);
  if (replaced === 'cancelled') return replaced;
  if (!replaced.ok) return refusal(`Не удалось перемотать историю: ${replaced.reason}`);
  return success({ session, modelID, replaces: replaced.value });
}

/** What the engine has in the place of the last of these messages: null when the message never got there. */
async function questionInPlace(
  session: SessionRef,
  messages: readonly ThreadMessage[],
): Promise<Result<ReplacedQuestion | null>> {
  const history = await bridge().chat.loadMessages(session).catch(refusalOf);
  if (!history.ok) return history;
  const place = deliveredQuestions(messages.slice(0, -1));
  const messageID = userMessageIds(history.value)[place];
  return success(messageID === undefined ? null : { messageID, place });
}
