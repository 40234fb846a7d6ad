import type { ChatResult } from '../../../shared/chat-result.ts';
import type { SessionRef } from '../../../shared/chat-session.ts';
import { messageOf } from '../../../shared/message-of.ts';
import { type Result, refusal, success } from '../../../shared/result.ts';
import { bridge, refusalOf } from '../../page-bridge.ts';
import type { Attachment } from '../../thread-runtime/attachment.ts';
import { detached, type RunRequest, type RunResult, type ThreadAdapter } from '../../thread-runtime/thread.ts';
import { deliveredQuestions, type ThreadMessage } from '../../thread-runtime/thread-message.ts';
import { userMessageIds } from '../messages/session-history.ts';
import { followSend } from './follow-answer.ts';
import type { DeliveryDeps } from './message-delivery.ts';
import type { DocumentWait } from './message-preparation.ts';
import { beginSend } from './outgoing-send.ts';
import { userText } from './prompt-parts.ts';
import { CANCELLED_RESULT, failed } from './turn-progress.ts';
import { stopEngine, stopped } from './turn-stop.ts';

export interface AdapterDeps extends DeliveryDeps {
  /** The engine session of this chat, created at the first call. */
  session(): Promise<SessionRef>;
  getModelId(): string | null;
  /** Null when none of them has to be waited for. */
  documentsReady?(attachments: readonly Attachment[]): DocumentWait | null;
  /** Puts the text of a message that the engine never got back into the composer. */
  onSendFailed?(text: string): void;
  /** In its place once the chat's view is gone, and with it the thread that would tell the reason. */
  onSendFailedUnseen?(text: string, reason: string): void;
  onSent?(sessionID: string, text: string): void;
}

/** The one place where the page sends a person's message to the agent engine. */
export function createOpencodeAdapter(deps: AdapterDeps): ThreadAdapter {
  return { run: (request) => run(deps, request) };
}

async function* run(deps: AdapterDeps, request: RunRequest): AsyncGenerator<RunResult> {
  const { messages, reason, signal } = request;
  const question = messages.at(-1);
  if (!question) return;
  const ready = await makeReady(deps, request);
  if (ready === 'cancelled' || !ready.ok) {
    // The engine still has a question that was to be answered again.
    const kept = reason === 'reload' && !question.undelivered;
    if (ready !== 'cancelled') {
      const text = userText(question.content);
      if (!kept && detached(signal)) deps.onSendFailedUnseen?.(text, ready.reason);
      // An edited question stands in the thread, where it can be asked again in its own place.
      else if (reason === 'new') deps.onSendFailed?.(text);
    }
    const ending = ready === 'cancelled' ? CANCELLED_RESULT : failed(ready.reason);
    yield kept ? ending : { ...ending, undelivered: true };
    return;
  }
  const { id, role, content, attachments = [], metadata } = question;
  const message = { id, role, content, attachments, ...(metadata && { metadata }) };
  const wait = deps.documentsReady?.(attachments) ?? null;
  yield* followSend(beginSend(deps, { ...ready.value, message, wait }), signal, deps.onSendFailed);
}

interface ReadyChat {
  readonly session: SessionRef;
  readonly modelID: string;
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
  deps.onSent?.(session.sessionID, userText(messages.at(-1)?.content ?? []));
  const rewound = reason === 'new' ? null : await rewind(session, messages);
  if (rewound && !rewound.ok) return refusal(`Не удалось перемотать историю: ${rewound.reason}`);
  return success({ session, modelID });
}

/** Takes the last of these messages back, with all that followed it, so that it can be asked anew. */
async function rewind(session: SessionRef, messages: readonly ThreadMessage[]): Promise<ChatResult<null>> {
  const { chat } = bridge();
  try {
    const history = await chat.loadMessages(session);
    if (!history.ok) return history;
    // The engine has no question in its place when the message never got there.
    const messageID = userMessageIds(history.value)[deliveredQuestions(messages.slice(0, -1))];
    if (messageID === undefined) return success(null);
    await stopEngine(session);
    return await chat.revert({ ...session, messageID });
  } catch (error) {
    return refusalOf(error);
  }
}
