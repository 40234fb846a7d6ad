/*
 * Makes a whole user message out of bare parts, with new ids that tie them together, and hands it
 * to the conversation.
 */
import type { Entry, ModelName, PartContent, UserMessage } from './conversation.ts';
import type { Conversations } from './conversations.ts';
import { identifier } from './identifier.ts';

interface NewUserMessage {
  readonly sessionID: string;
  readonly parts: readonly PartContent[];
  readonly model?: ModelName | undefined;
  /** For its turn, at the end of the conversation. */
  readonly waits?: boolean;
}

/**
 * The entry comes back even if its conversation is gone, in which case `addMessage` drops it: a
 * returned entry doesn't prove that anything was written.
 */
export function saveUserMessage(conversations: Conversations, message: NewUserMessage): Entry<UserMessage> {
  const { sessionID, parts, model, waits = false } = message;
  const info: UserMessage = {
    id: identifier('msg'),
    sessionID,
    role: 'user',
    time: { created: Date.now() },
    ...(model && { model }),
  };
  const entry = {
    info,
    parts: parts.map((part) => ({ ...part, id: identifier('prt'), sessionID, messageID: info.id })),
  };
  conversations.addMessage(entry, { waits });
  return entry;
}
