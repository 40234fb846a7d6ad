import type { SessionRef } from '../../../../shared/chat-session.ts';
import type { ActiveChat } from '../active-chat.ts';

/**
 * Gives the engine session of one chat. That of a draft is made when it is first needed, once for all who ask meanwhile; a
 * failure is tried again by the next.
 */
export function createSessionResolver(
  chat: ActiveChat,
  materialize: (viewKey: string) => Promise<SessionRef>,
): () => Promise<SessionRef> {
  const { id, directory, draft, viewKey = '' } = chat;
  let session: Promise<SessionRef> | null = draft ? null : Promise.resolve({ sessionID: id, directory });
  return () => {
    session ??= materialize(viewKey).catch((error: unknown) => {
      session = null;
      throw error;
    });
    return session;
  };
}
