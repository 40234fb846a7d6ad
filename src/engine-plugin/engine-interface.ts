import type { z } from 'zod';
import type { JsonObject } from '../contract/json-object.ts';
import type { EngineClient } from './engine-conversations.ts';

// What the engine gives its plugins and takes from them, as far as ours uses it.

export interface ToolAttachment {
  readonly type: string;
  readonly mime: string;
  readonly url: string;
  readonly filename?: string;
}

export type ToolResult =
  | string
  | { readonly output: string; readonly metadata?: JsonObject; readonly attachments?: readonly ToolAttachment[] };

export interface PermissionQuestion {
  readonly permission: string;
  readonly patterns: readonly string[];
  readonly always: readonly string[];
  readonly metadata: JsonObject;
}

/** One call of a tool. */
export interface ToolContext {
  /** The conversation that makes the call; it may be a subtask. */
  readonly sessionID: string;
  /** The model's message that makes the call. */
  readonly messageID: string;
  readonly directory: string;
  readonly abort: AbortSignal;
  /** Fails when the person refuses. */
  ask(question: PermissionQuestion): Promise<void>;
  /** What the running call shows. */
  metadata(live: { readonly metadata: JsonObject }): unknown;
}

export type SchemaBuilder = typeof z;

export interface ToolDefinition {
  readonly description: string;
  readonly args: Readonly<Record<string, z.ZodType>>;
  /** A failure's message is what the model reads. */
  execute(args: JsonObject, context: ToolContext): Promise<ToolResult>;
}

export interface ToolMaker {
  (definition: ToolDefinition): unknown;
  readonly schema: SchemaBuilder;
}

export interface EnginePart {
  readonly type: string;
  readonly text?: string;
  /** Written by a program, not by the person. */
  readonly synthetic?: boolean;
  readonly mime?: string;
  readonly url?: string;
  readonly filename?: string;
  readonly tool?: string;
  readonly state?: {
    readonly status: string;
    readonly input?: JsonObject;
    readonly output?: string;
    readonly metadata?: JsonObject;
    readonly attachments?: readonly ToolAttachment[];
    readonly time?: { readonly compacted?: number };
  };
}

export interface EngineMessage {
  readonly info: { readonly sessionID: string };
  readonly parts: readonly EnginePart[];
}

export interface EngineEvent {
  readonly type: string;
  readonly properties: JsonObject;
}

/** Each hook may change its output in place. */
export interface PluginHooks {
  'experimental.chat.messages.transform'(input: unknown, output: { messages: EngineMessage[] }): Promise<void>;
  'experimental.chat.system.transform'(
    input: { readonly sessionID?: string },
    output: { system: string[] },
  ): Promise<void>;
  'tool.definition'(
    input: { readonly toolID: string },
    output: { readonly description?: string; readonly jsonSchema?: unknown },
  ): Promise<void>;
  event(input: { readonly event: EngineEvent }): Promise<void>;
  'tool.execute.before'(
    input: { readonly tool: string; readonly sessionID: string },
    output: { readonly args: unknown },
  ): Promise<void>;
  readonly tool: Readonly<Record<string, unknown>>;
}

export interface EnginePlugin {
  readonly id: string;
  server(context: { readonly client: EngineClient }): Promise<PluginHooks>;
}
