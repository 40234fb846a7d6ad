import type { SessionRef } from '../../../shared/chat-session.ts';
import { bridge } from '../../bridge.ts';
import { deliveredQuestions } from '../../thread-runtime/delivered-questions.ts';
import type { Thread } from '../../thread-runtime/thread.ts';
import type { MessageRecord } from '../../thread-runtime/thread-message.ts';
import { historyToThreadMessages } from '../messages/history-to-messages.ts';
import { withKnownIds } from './known-ids.ts';

/**
 * Shows what the engine has, unless an answer has begun or nobody wants it any more. A failure changes nothing: whoever
 * asks does so again when there is more to show.
 */
export async function reloadThread(
  thread: Thread,
  session: SessionRef,
  isWanted: (fresh: readonly MessageRecord[]) => boolean,
): Promise<void> {
  const history = await bridge()
    .chat.loadMessages(session)
    .catch(() => null);
  if (!history?.ok || thread.state.running) return;
  const fresh = historyToThreadMessages(history.value);
  if (isWanted(fresh)) thread.reset(withKnownIds(fresh, thread.state.messages));
}

/** The engine has more questions than the thread shows. */
export function hasMissed(thread: Thread, fresh: readonly MessageRecord[]): boolean {
  return deliveredQuestions(fresh) > deliveredQuestions(thread.state.messages);
}
