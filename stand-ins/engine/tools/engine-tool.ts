import type { JsonObject } from '../../../src/contract/json-object.ts';
import type { FileContent } from '../conversations/conversation.ts';

export interface ToolAnswer {
  readonly output: string;
  readonly title?: string;
  readonly metadata?: JsonObject;
  readonly attachments?: readonly FileContent[];
}

/** What a tool wants to do, and asks the person for. */
export interface PermissionQuestion {
  readonly permission: string;
  /** What it concerns, matched by the rules: paths, addresses, names. */
  readonly patterns: readonly string[];
  /** What a lasting yes would cover. */
  readonly always: readonly string[];
  readonly metadata: JsonObject;
}

/** One call, as its tool sees it. */
export interface ToolCall {
  readonly sessionID: string;
  /** The model's message that makes the call. */
  readonly messageID: string;
  readonly callID: string;
  readonly agent: string;
  /** The conversation's folder. */
  readonly directory: string;
  readonly abort: AbortSignal;
  /** Done once it is allowed; fails with `PermissionRefused`. */
  ask(question: PermissionQuestion): Promise<void>;
  /** Changes what the running call shows. */
  show(live: { readonly title?: string; readonly metadata?: JsonObject }): void;
}

/** A failure's message is what the model reads, so it says what to do. */
export interface EngineTool {
  readonly id: string;
  readonly description: string;
  /** A JSON schema; the tool itself refuses arguments that don't fit it. */
  readonly parameters: JsonObject;
  execute(args: JsonObject, call: ToolCall): Promise<ToolAnswer>;
}
