import { z } from 'zod';
import type { JsonObject } from '../../../src/contract/json-object.ts';
import type { FileContent } from '../conversations/conversation.ts';

/** A failure's message is what the model reads, so it says what to do. */
export interface EngineTool {
  readonly id: string;
  readonly description: string;
  /** A JSON schema; the tool itself refuses arguments that don't fit it. */
  readonly parameters: JsonObject;
  execute(args: JsonObject, call: ToolCall): Promise<ToolAnswer>;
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

interface DescribedTool<Arguments extends z.ZodRawShape> {
  readonly id: string;
  readonly description: string;
  readonly args: Arguments;
  execute(args: z.output<z.ZodObject<Arguments>>, call: ToolCall): Promise<ToolAnswer>;
}

/** Arguments of a plugin are made with its own copy of zod, and only that one can read them. */
export function defineTool<Arguments extends z.ZodRawShape>(tool: DescribedTool<Arguments>, copy = z): EngineTool {
  const { id, description, args } = tool;
  const schema = copy.object(args);
  return {
    id,
    description,
    parameters: copy.toJSONSchema(schema, { io: 'input' }),
    async execute(given, call) {
      const fitting = schema.safeParse(given);
      if (fitting.success) return tool.execute(fitting.data, call);
      const issues = copy.prettifyError(fitting.error);
      throw new Error(`The arguments don't fit ${id}. Correct them and call it again:\n${issues}`);
    },
  };
}
