import type { SessionRef } from '../../../../../shared/engine-session.ts';
import { bridge } from '../../../../page-bridge.ts';
import type { Thread } from '../../../../thread-runtime/thread.ts';
import type { MessageRecord } from '../../../../thread-runtime/thread-message.ts';
import { recognise, withKnownIds } from '../../../../turn/messages/known-messages.ts';
import { restingMessages } from '../../../../turn/messages/latest-turn.ts';
import type { ActiveChat } from '../../active-chat.ts';

/**
 * Shows what the engine has, unless an answer has begun or nobody wants it any more. False when that couldn't be read, which
 * changes nothing: whoever asks does so again when there is more to show.
 */
export async function reloadThread(
  thread: Thread,
  session: SessionRef,
  isWanted: (fresh: readonly MessageRecord[]) => boolean,
): Promise<boolean> {
  if (!(await thread.whole())) return false;
  const history = await bridge()
    .chat.loadMessages(session)
    .catch(() => null);
  if (!history?.ok || thread.state.running) return false;
  const fresh = restingMessages(history.value);
  if (isWanted(fresh)) thread.reset(withKnownIds(fresh, thread.state.messages));
  return true;
}

/** The engine has more questions than the thread knows of. */
export function hasMissed(thread: Thread, fresh: readonly MessageRecord[]): boolean {
  return recognise(fresh, thread.newest()).some(({ known }) => known === null);
}

/** The engine's session of a chat that can go on here, or null. */
export function followedSession({ id, directory, readOnly, draft = false }: ActiveChat): SessionRef | null {
  return readOnly || draft || id === '' ? null : { sessionID: id, directory };
}
