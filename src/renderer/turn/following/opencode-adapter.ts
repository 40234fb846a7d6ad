import type { SessionRef } from '../../../shared/chat-session.ts';
import { messageOf } from '../../../shared/message-of.ts';
import type { RunRequest, RunResult, ThreadAdapter } from '../../thread-runtime/thread.ts';
import type { ThreadMessage } from '../../thread-runtime/thread-message.ts';
import { beginSend, followSend } from './outgoing-send.ts';
import { CANCELLED, failed, result } from './turn-progress.ts';

export interface AdapterDeps {
  /** The engine session of this chat, created at the first call. */
  session(): Promise<SessionRef>;
  getModelId(): string | null;
  /** Puts the text of a message that the engine never got back into the composer. */
  onSendFailed(text: string): void;
}

/** The one place where the page sends a person's message to the agent engine. */
export function createOpencodeAdapter(deps: AdapterDeps): ThreadAdapter {
  return { run: (request) => run(deps, request) };
}

async function* run(deps: AdapterDeps, { messages, signal }: RunRequest): AsyncGenerator<RunResult> {
  const modelID = deps.getModelId();
  if (modelID === null) {
    yield failed('Модель не выбрана.');
    return;
  }
  const text = userText(messages.at(-1));
  let session: SessionRef | null;
  try {
    session = await Promise.race([deps.session(), stopped(signal)]);
  } catch (error) {
    deps.onSendFailed(text);
    yield failed(`Не удалось создать чат: ${messageOf(error)}`);
    return;
  }
  if (session === null) {
    yield result([], CANCELLED);
    return;
  }
  yield* followSend(beginSend(session, text, modelID), signal, deps.onSendFailed);
}

function stopped(signal: AbortSignal): Promise<null> {
  return new Promise((resolve) => {
    if (signal.aborted) resolve(null);
    signal.addEventListener('abort', () => resolve(null), { once: true });
  });
}

function userText(message: ThreadMessage | undefined): string {
  const texts = message?.content.map((part) => (part.type === 'text' ? part.text : '')) ?? [];
  return texts.join('').trim();
}
