import type { ChatResult } from '../../../shared/chat-result.ts';
import type { SessionRef } from '../../../shared/chat-session.ts';
import { bridge } from '../../bridge.ts';
import { refusalOf } from '../../refusal-of.ts';
import { deliveredQuestions } from '../../thread-runtime/delivered-questions.ts';
import type { ThreadMessage } from '../../thread-runtime/thread-message.ts';
import { userMessageIds } from '../messages/engine-message-order.ts';
import { stopEngine } from './stop-engine.ts';

/** Takes the last of these messages back, with all that followed it, so that it can be asked anew. */
export async function rewind(session: SessionRef, messages: readonly ThreadMessage[]): Promise<ChatResult<null>> {
  const { chat } = bridge();
  try {
    const history = await chat.loadMessages(session);
    if (!history.ok) return history;
    const messageID = planRewind(messages, userMessageIds(history.value));
    if (messageID === null) return { ok: true, value: null };
    await stopEngine(session);
    return await chat.revert({ ...session, messageID });
  } catch (error) {
    return refusalOf(error);
  }
}

/** The engine's question that stands where the last of these messages does, or null when it has none there. */
function planRewind(messages: readonly ThreadMessage[], engineUserIds: readonly string[]): string | null {
  return engineUserIds[deliveredQuestions(messages.slice(0, -1))] ?? null;
}
