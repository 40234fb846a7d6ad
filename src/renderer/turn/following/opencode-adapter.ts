import type { SessionRef } from '../../../shared/engine-session.ts';
import { messageOf } from '../../../shared/message-of.ts';
import { type Result, refusal, success } from '../../../shared/result.ts';
import type { DocumentWait } from '../../composer/attachments/message-preparation.ts';
import { bridge, refusalOf } from '../../page-bridge.ts';
import type { Attachment } from '../../thread-runtime/attachment.ts';
import {
  detached,
  type Question,
  type RunRequest,
  type RunResult,
  type ThreadAdapter,
} from '../../thread-runtime/thread.ts';
import { type ThreadMessage, userText } from '../../thread-runtime/thread-message.ts';
import { historyToThreadMessages } from '../messages/history-to-messages.ts';
import { isSameQuestion, questionInPlace } from '../messages/known-messages.ts';
import { followSend } from './follow-answer.ts';
import type { DeliveryDeps, ReplacedQuestion } from './message-delivery.ts';
import { beginSend, type LeavingMessage, type MessageKeeper } from './outgoing-send.ts';
import { noteParts } from './prompt-parts.ts';
import { cancelled, failed } from './turn-progress.ts';
import { stopped } from './turn-stop.ts';

export interface AdapterDeps extends DeliveryDeps {
  /** The engine session of this chat, created at the first call. */
  session(): Promise<SessionRef>;
  getModelId(): string | null;
  /** Null when none of them has to be waited for. */
  documentsReady?(attachments: readonly Attachment[]): DocumentWait | null;
  readonly keeper?: MessageKeeper;
  /** The person has stopped a message before the engine got it. */
  onStopped?(): void;
  /**
   * A message comes back after its chat's view has gone, and with that the thread that would tell the reason. The session is
   * null when the chat couldn't be made.
   */
  onFailedUnseen?(reason: string, session: SessionRef | null): void;
  onSent?(sessionID: string, message: Question): void;
}

/** The one place where the page sends a person's message to the agent engine. */
export function createOpencodeAdapter(deps: AdapterDeps): ThreadAdapter {
  return { run: (request) => run(deps, request) };
}

async function* run(deps: AdapterDeps, request: RunRequest): AsyncGenerator<RunResult> {
  const { messages, reason, signal, insteadOf } = request;
  const question = messages.at(-1);
  if (!question) return;
  const leaving = { ...questionOf(question), ...(insteadOf && { insteadOf }) };
  // The engine still has a question that is to be answered again, whatever comes of it.
  const keeper = (reason === 'reload' && !question.undelivered ? null : deps.keeper) ?? null;
  const onStopped = keeper ? deps.onStopped : undefined;
  const isInPlace = reason !== 'new';
  keeper?.leave(leaving, null);
  const ready = await makeReady(deps, request);
  if (ready === 'cancelled' || !ready.ok) {
    const isStopped = ready === 'cancelled';
    keeper?.comeBack(question.id, { isShown: !detached(signal), isInPlace: isInPlace && !isStopped });
    if (isStopped) onStopped?.();
    else if (keeper && detached(signal)) deps.onFailedUnseen?.(ready.reason, null);
    yield { ...(isStopped ? cancelled(null) : failed(ready.reason)), undelivered: true };
    return;
  }
  keeper?.leave(leaving, ready.value.session);
  const { id, role, content, attachments = [], metadata } = question;
  const message = { id, role, content, attachments, ...(metadata && { metadata }) };
  const wait = deps.documentsReady?.(attachments) ?? null;
  const send = beginSend(deps, { ...ready.value, message, wait, keeper, isInPlace });
  void send.done.then((outcome) => {
    const isRefused = outcome !== 'cancelled' && !outcome.ok;
    if (isRefused && keeper && !send.watched) deps.onFailedUnseen?.(outcome.reason, send.session);
  });
  yield* followSend(send, signal, onStopped);
}

function questionOf({ id, content, attachments }: ThreadMessage): LeavingMessage {
  return { id, text: userText(content), ...(attachments && { attachments }) };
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
    reason === 'new' ? success(null) : await Promise.race([replacedQuestion(session, messages), stopped(signal)]);
  if (replaced === 'cancelled') return replaced;
  if (!replaced.ok) return refusal(`Не удалось перемотать историю: ${replaced.reason}`);
  return success({ session, modelID, replaces: replaced.value });
}

/** What the engine has in the place of the last of these messages: null when the message never got there. */
async function replacedQuestion(
  session: SessionRef,
  messages: readonly ThreadMessage[],
): Promise<Result<ReplacedQuestion | null>> {
  const history = await bridge().chat.loadMessages(session).catch(refusalOf);
  if (!history.ok) return history;
  const asked = messages.at(-1);
  const known = historyToThreadMessages(history.value);
  const replaced = questionInPlace(known, messages);
  if (replaced?.id === undefined || replaced.engineId === undefined) return success(null);
  const { id, engineId: messageID } = replaced;
  const isNote = asked?.metadata?.custom.note !== undefined;
  const parts = isNote ? noteParts(history.value.find(({ info }) => info.id === messageID)?.parts ?? [], asked.id) : [];
  const before = known.slice(0, known.indexOf(replaced)).findLast(({ role }) => role === 'user');
  const place = {
    after: before?.engineId ?? null,
    isAskedAnew: asked !== undefined && isSameQuestion(asked, replaced),
  };
  return success({ id, messageID, ...place, ...(parts.length > 0 && { parts }) });
}
