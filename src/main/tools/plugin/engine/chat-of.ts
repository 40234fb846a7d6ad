/*
 * Climbs from a session through parentID to the conversation without a usable parent, and returns
 * its id.
 */
import { type EngineClient, readConversation } from './engine-conversations.ts';

const MAX_PARENT_HOPS = 8;
const CHAT_NOT_FOUND = 'Orvanta browser could not find the chat this session belongs to';

/** The chat's own conversation: a subtask acts in the name of the chat that began it. */
export async function chatOf(client: EngineClient, sessionID: string, abort: AbortSignal): Promise<string> {
  let current = sessionID;
  // The bound also ends a loop such as A, B, A. Eight reads find a chat seven levels up; eight
  // levels throw.
  for (let hop = 0; hop < MAX_PARENT_HOPS; hop += 1) {
    abort.throwIfAborted();
    const conversation = await readConversation(client, current, abort);
    if (!conversation.ok) throw new Error(`${CHAT_NOT_FOUND}; try again`);
    const { parentID } = conversation.value;
    if (typeof parentID !== 'string' || parentID === '' || parentID === current) return current;
    current = parentID;
  }
  throw new Error(`${CHAT_NOT_FOUND}: subtasks nest too deep`);
}
