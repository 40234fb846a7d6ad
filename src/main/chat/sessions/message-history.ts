import type { ChatResult } from '../../../shared/chat-result.ts';
import type { EngineMessage, SessionRef } from '../../../shared/chat-session.ts';
import { success } from '../../../shared/result.ts';
import { type EngineRequests, sessionPath } from '../engine-requests.ts';

export type LoadMessages = (session: SessionRef) => Promise<ChatResult<readonly EngineMessage[]>>;

export const createMessageHistory =
  (requests: EngineRequests): LoadMessages =>
  async ({ sessionID, directory }) => {
    const path = `${sessionPath(sessionID)}/message`;
    const reply = await requests.ask('to load messages', { method: 'GET', path, query: { directory } });
    if (!reply.ok) return reply;
    return success(Array.isArray(reply.value) ? (reply.value as EngineMessage[]) : []);
  };
