import type { JsonObject } from '../../../src/contract/json-object.ts';
import type { PermissionRule } from '../permissions/permission-rules.ts';

/** One conversation, as the engine's API shows it. */
export interface Session {
  readonly id: string;
  /** The conversation that began this one as a subtask. */
  readonly parentID?: string;
  /** What holds for this conversation on top of the configuration; a later rule beats an earlier one. */
  readonly permission?: readonly PermissionRule[];
  readonly projectID: string;
  readonly directory: string;
  readonly title: string;
  readonly version: string;
  readonly metadata: Readonly<Record<string, unknown>>;
  /** From this message on everything is taken back: hidden now, and gone with the next message. */
  readonly revert?: { readonly messageID: string };
  readonly time: { readonly created: number; readonly updated: number };
}

export interface ModelName {
  readonly providerID: string;
  readonly modelID: string;
}

export interface UserMessage {
  readonly id: string;
  readonly sessionID: string;
  readonly role: 'user';
  readonly time: { readonly created: number };
  /** A note that asks nothing names no model. */
  readonly model?: ModelName;
}

export interface TokenCount {
  readonly total: number;
  readonly input: number;
  readonly output: number;
  readonly reasoning: number;
  readonly cache: { readonly read: number; readonly write: number };
}

/** Why an answer ended early. The application words it by the name, the status, the body and the code. */
export interface MessageError {
  readonly name: string;
  readonly data: {
    readonly message: string;
    readonly statusCode?: number;
    readonly responseBody?: string;
    readonly metadata?: { readonly code: string };
  };
}

/** One step of the model: an answer that calls tools takes several of them. */
export interface AssistantMessage extends ModelName {
  readonly id: string;
  readonly sessionID: string;
  readonly role: 'assistant';
  /** The message that this one answers. */
  readonly parentID: string;
  readonly agent: string;
  /** Stands for everything before it once the conversation was compacted. */
  readonly summary?: true;
  /** Without `completed` the step still runs, or was cut off. */
  readonly time: { readonly created: number; readonly completed?: number };
  readonly tokens: TokenCount;
  readonly finish?: string;
  readonly error?: MessageError;
}

export type Message = UserMessage | AssistantMessage;

interface PartPlace {
  readonly id: string;
  readonly sessionID: string;
  readonly messageID: string;
}

interface Span {
  readonly start: number;
  readonly end?: number;
}

export interface TextContent {
  readonly type: 'text';
  readonly text: string;
  /** Written by a program, not by the person. */
  readonly synthetic?: boolean;
  /** Not for the model. */
  readonly ignored?: boolean;
  readonly metadata?: Readonly<Record<string, unknown>>;
  readonly time?: Span;
}

export interface ReasoningContent {
  readonly type: 'reasoning';
  readonly text: string;
  readonly time: Span;
}

export interface FileContent {
  readonly type: 'file';
  readonly mime: string;
  readonly url: string;
  readonly filename?: string;
}

export type ToolState =
  /** The model is still writing the call. */
  | { readonly status: 'pending'; readonly input: JsonObject }
  | {
      readonly status: 'running';
      readonly input: JsonObject;
      readonly title?: string;
      readonly metadata?: JsonObject;
      readonly time: { readonly start: number };
    }
  | {
      readonly status: 'completed';
      readonly input: JsonObject;
      readonly output: string;
      readonly title: string;
      readonly metadata: JsonObject;
      readonly attachments?: readonly FileContent[];
      readonly time: { readonly start: number; readonly end: number };
    }
  | {
      readonly status: 'error';
      readonly input: JsonObject;
      readonly error: string;
      readonly metadata?: JsonObject;
      readonly time: { readonly start: number; readonly end: number };
    };

export interface ToolContent {
  readonly type: 'tool';
  readonly tool: string;
  readonly callID: string;
  readonly state: ToolState;
}

/** Asks for a summary of the conversation so far. */
export interface CompactionContent {
  readonly type: 'compaction';
  /** False when the person asked for it. */
  readonly auto: boolean;
  /** The conversation no longer fitted the model; the question is asked again afterwards. */
  readonly overflow?: true;
  /** The first message that the model goes on seeing beside the summary. */
  readonly tail_start_id?: string;
}

export type PartContent = TextContent | ReasoningContent | FileContent | ToolContent | CompactionContent;

export type Part = PartPlace & PartContent;
export type PartOf<Type extends PartContent['type']> = Extract<Part, { readonly type: Type }>;

export interface Entry<Info extends Message = Message> {
  readonly info: Info;
  readonly parts: readonly Part[];
}

export function isAnswer(entry: Entry): entry is Entry<AssistantMessage> {
  return entry.info.role === 'assistant';
}
