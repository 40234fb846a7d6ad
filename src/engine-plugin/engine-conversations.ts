import { asJsonObject, isJsonObject } from '../contract/json-object.ts';
import { firstText } from '../shared/first-text.ts';
import { type Result, refusal, success } from '../shared/result.ts';

// All that the plugin asks of the engine's own client goes through this file.

/** How long a call waits until it is known which chat it belongs to. */
export const SESSION_CHECK_MS = 10_000;

const MAX_PARENT_HOPS = 8;
const CHAT_NOT_FOUND = 'Orvanta browser could not find the chat this session belongs to';
const MAYBE_FOR_GOOD =
  "If that fails too, Orvanta's tools can't work with this engine: tell the person to ask their administrator for another.";

interface ClientAnswer {
  readonly data?: unknown;
  readonly error?: unknown;
  readonly response?: { readonly status: number };
}

interface ConversationRequest {
  readonly sessionID: string;
  readonly signal: AbortSignal;
}

export interface EngineClient {
  readonly session: {
    get(request: ConversationRequest): Promise<ClientAnswer>;
    update(request: ConversationRequest & { readonly permission: readonly PermissionRule[] }): Promise<ClientAnswer>;
    message(request: ConversationRequest & { readonly messageID: string }): Promise<ClientAnswer>;
  };
}

export interface PermissionRule {
  readonly permission: string;
  readonly pattern: string;
  readonly action: 'allow' | 'ask' | 'deny';
}

export interface Conversation {
  /** The conversation that began this one as a subtask. */
  readonly parentID?: string;
  /** Of several rules that fit, the last one counts. */
  readonly permission?: readonly PermissionRule[];
}

export async function readConversation(
  client: EngineClient,
  sessionID: string,
  signal: AbortSignal,
): Promise<Result<Conversation, 'absent' | 'unreadable'>> {
  // Within a function of its own: a client that expects something else may fail before it gives a promise.
  const ask = async () => client.session.get({ sessionID, signal });
  const { data, error, response } = await ask().catch((failure): ClientAnswer => {
    signal.throwIfAborted();
    return { error: failure };
  });
  if (isJsonObject(data) && !error) return success(data);
  return refusal(response?.status === 404 ? 'absent' : 'unreadable');
}

/** The chat's own conversation: a subtask acts in the name of the chat that began it. */
export async function chatOf(client: EngineClient, sessionID: string, abort: AbortSignal): Promise<string> {
  let current = sessionID;
  for (let hop = 0; hop < MAX_PARENT_HOPS; hop += 1) {
    abort.throwIfAborted();
    const conversation = await readConversation(client, current, abort);
    if (!conversation.ok) throw new Error(`${CHAT_NOT_FOUND}; try again. ${MAYBE_FOR_GOOD}`);
    const { parentID } = conversation.value;
    if (typeof parentID !== 'string' || parentID === '' || parentID === current) return current;
    current = parentID;
  }
  throw new Error(`${CHAT_NOT_FOUND}: subtasks nest too deep`);
}

/** Adds the rules to those that the conversation has; false when the engine didn't. */
export async function addRules(
  client: EngineClient,
  sessionID: string,
  permission: readonly PermissionRule[],
  signal: AbortSignal,
): Promise<boolean> {
  const { data, error } = await client.session.update({ sessionID, permission, signal });
  return isJsonObject(data) && !error;
}

interface CallingMessage {
  readonly sessionID: string;
  readonly messageID: string;
  readonly abort: AbortSignal;
}

interface CallOrigin {
  readonly model: string | null;
  /** The message that opened the turn. */
  readonly turn: string | null;
}

/** Where a call comes from; null stands for what nobody can tell, and the route decides what that means. */
export async function originOf(
  client: EngineClient,
  { sessionID, messageID, abort: signal }: CallingMessage,
): Promise<CallOrigin> {
  const { data } = await client.session.message({ sessionID, messageID, signal }).catch((): ClientAnswer => ({}));
  const { modelID, parentID } = asJsonObject(asJsonObject(data).info);
  return { model: firstText(modelID), turn: firstText(parentID) };
}
