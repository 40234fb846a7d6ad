import type { SessionRef } from '../../../shared/chat-session.ts';
import type { ActiveChat } from '../../shell/workspace/active-chat.ts';

/** The engine's session of a chat that can go on here, or null. */
export function followedSession({ id, directory, readOnly, draft = false }: ActiveChat): SessionRef | null {
  return readOnly || draft || id === '' ? null : { sessionID: id, directory };
}
