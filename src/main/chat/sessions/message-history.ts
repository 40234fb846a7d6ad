/*
 * Loads a chat's messages with one GET to the engine, hands a failed request on as it came, and
 * refuses a body that isn't an array.
 */
import type { ChatResult } from '../../../shared/chat-result.ts';
import type { EngineMessage, SessionRef } from '../../../shared/chat-session.ts';
import { refusal, success } from '../../../shared/result.ts';
import { type EngineRequests, sessionPath } from '../engine-requests.ts';

export type LoadMessages = (session: SessionRef) => Promise<ChatResult<readonly EngineMessage[]>>;

const NO_LIST = refusal('Engine answered without a list of messages');

/**
 * Just the outer shape is checked: the cast takes the elements as messages unseen, so a caller
 * can't rely on their fields having been verified.
 */
export const createMessageHistory =
  (requests: EngineRequests): LoadMessages =>
  async ({ sessionID, directory }) => {
    const path = `${sessionPath(sessionID)}/message`;
    const reply = await requests.ask('to load messages', { method: 'GET', path, query: { directory } });
    if (!reply.ok) return reply;
    // Taken for an empty one, the chat would be shown without its history and gone on with.
    return Array.isArray(reply.value) ? success(reply.value as EngineMessage[]) : NO_LIST;
  };
