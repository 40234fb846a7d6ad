import type { ToolDefinition } from '@opencode-ai/plugin';
import type { JsonObject } from '../../../src/contract/json-object.ts';
import type { Entry, Part, Session } from '../conversations/conversation.ts';
import type { Conversations } from '../conversations/conversations.ts';
import type { FeedEvent } from '../server/event-feed.ts';
import type { EngineTool } from '../tools/engine-tool.ts';

/** What each hook is told, and what it may change in place. */
export interface HookTypes {
  'tool.definition': {
    readonly input: { readonly toolID: string };
    readonly output: { description: string; jsonSchema: JsonObject };
  };
  'experimental.chat.messages.transform': {
    readonly input: JsonObject;
    readonly output: { messages: Entry[] };
  };
  'experimental.chat.system.transform': {
    readonly input: { readonly sessionID: string };
    readonly output: { system: string[] };
  };
  'chat.headers': {
    readonly input: { readonly sessionID: string; readonly agent: string; readonly modelID: string };
    readonly output: { headers: Record<string, string> };
  };
  'tool.execute.before': {
    readonly input: { readonly tool: string; readonly sessionID: string; readonly callID: string };
    readonly output: { args: JsonObject };
  };
}

export type Hooks = {
  readonly [Hook in keyof HookTypes]?: (input: HookTypes[Hook]['input'], output: HookTypes[Hook]['output']) => unknown;
};

/** What a plugin's `server` gives the engine. */
export interface PluginHooks extends Hooks {
  readonly event?: (input: { readonly event: FeedEvent }) => unknown;
  /** By name, made with the plugin package. */
  readonly tool?: Readonly<Record<string, ToolDefinition>>;
}

export interface Plugins {
  readonly tools: readonly EngineTool[];
  /** Calls the hook of every plugin in the order of the configuration; fails with the first failure. */
  run<Hook extends keyof HookTypes>(
    hook: Hook,
    input: HookTypes[Hook]['input'],
    output: HookTypes[Hook]['output'],
  ): Promise<void>;
  /** Gives `{ event }` to the `event` hook of every plugin; nobody waits for what it does with it. */
  tell(event: FeedEvent): void;
}

interface ClientAnswer<Data> {
  readonly data?: Data;
  readonly error?: unknown;
  readonly response: { readonly status: number };
}

/** The engine's own API, as plugins are given it. It answers every status and fails only when it is stopped. */
export interface PluginClient {
  readonly session: {
    get(request: { readonly sessionID: string; readonly signal?: AbortSignal }): Promise<ClientAnswer<Session>>;
    /** The rules are added to those that the conversation has. */
    update(request: {
      readonly sessionID: string;
      readonly permission: Session['permission'];
      readonly signal?: AbortSignal;
    }): Promise<ClientAnswer<Session>>;
    message(request: {
      readonly sessionID: string;
      readonly messageID: string;
      readonly signal?: AbortSignal;
    }): Promise<ClientAnswer<{ readonly info: Entry['info']; readonly parts: readonly Part[] }>>;
  };
}

/** What the application's plugin reads and writes, without a way over the network. */
export function pluginClient(conversations: Conversations): PluginClient {
  const reply = async <Data>(signal: AbortSignal | undefined, data: Data | undefined) => {
    signal?.throwIfAborted();
    return data === undefined
      ? { error: { name: 'NotFoundError' }, response: { status: 404 } }
      : { data, response: { status: 200 } };
  };
  return {
    session: {
      get: ({ sessionID, signal }) => reply(signal, conversations.session(sessionID)),
      async update({ sessionID, permission = [], signal }) {
        signal?.throwIfAborted();
        const rules = [...(conversations.session(sessionID)?.permission ?? []), ...permission];
        return reply(signal, conversations.change(sessionID, { permission: rules }));
      },
      message: ({ sessionID, messageID, signal }) =>
        reply(
          signal,
          conversations.entries(sessionID).find(({ info }) => info.id === messageID),
        ),
    },
  };
}
