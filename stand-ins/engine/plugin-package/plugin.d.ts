/*
 * Types the package with which plugins describe their tools. At run time `tool` returns its
 * definition unchanged; its generic signature is what ties the arguments of `execute` to the
 * schema in `args`.
 */
import type { z } from 'zod';

export interface ToolAttachment {
  readonly type: 'file';
  readonly mime: string;
  readonly url: string;
  readonly filename?: string;
}

/**
 * A plain string is short for a result with only `output`; the loader wraps it.
 */
export type ToolResult =
  | string
  | {
      readonly output: string;
      readonly metadata?: Record<string, unknown>;
      readonly attachments?: readonly ToolAttachment[];
    };

export interface ToolContext {
  /** The conversation that makes the call; it may be a subtask. */
  readonly sessionID: string;
  readonly messageID: string;
  readonly agent: string;
  readonly directory: string;
  readonly abort: AbortSignal;
  /** Fails when the person refuses. */
  ask(question: {
    readonly permission: string;
    readonly patterns: readonly string[];
    readonly always: readonly string[];
    readonly metadata: Record<string, unknown>;
  }): Promise<void>;
  metadata(live: { readonly title?: string; readonly metadata?: Record<string, unknown> }): void;
}

export interface ToolDefinition<Arguments extends z.ZodRawShape = z.ZodRawShape> {
  readonly description: string;
  readonly args: Arguments;
  execute(args: z.infer<z.ZodObject<Arguments>>, context: ToolContext): Promise<ToolResult>;
}

export declare const tool: {
  <Arguments extends z.ZodRawShape>(definition: ToolDefinition<Arguments>): ToolDefinition<Arguments>;
  /**
   * The loader passes this same `z` to `defineTool`, so that a tool's schema is handled by the
   * library that built it.
   */
  readonly schema: typeof z;
};
