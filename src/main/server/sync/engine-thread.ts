import type { JsonObject } from '../../../contract/json-object.ts';

/** A chat as the engine keeps it, in the engine's own records and order. */
export interface EngineThread {
  readonly session: JsonObject;
  readonly messages: readonly { readonly info: JsonObject; readonly parts: readonly unknown[] }[];
}

/** One of the engine's chats, as its list names it. */
export interface ThreadRef {
  readonly sessionID: string;
  readonly directory: string;
  /** Null for a chat; a part of the work that the agent gave to another agent has the chat as its parent. */
  readonly parentID: string | null;
  readonly temporary: boolean;
}
