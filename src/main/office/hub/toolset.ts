import type { CallToolResult, Tool } from '@modelcontextprotocol/sdk/types.js';
import type { DocumentRegistry } from './document-registry.ts';

/** What one reading gives the model, in characters. */
export const DEFAULT_READ_CHARS = 20_000;
export const MAX_READ_CHARS = 60_000;
export const READ_TIMEOUT_MS = 30_000;
export const EDIT_TIMEOUT_MS = 60_000;

/** What the hub passes with each call. */
export interface HubContext {
  readonly registry: DocumentRegistry;
  readonly readTimeoutMs?: number;
  readonly editTimeoutMs?: number;
}

export type ToolArguments = Readonly<Record<string, unknown>>;

/** The tools for one of the person's programs. */
export interface Toolset {
  readonly names: ReadonlySet<string>;
  /** The tools that its connected drivers can answer now. */
  offered(registry: DocumentRegistry): readonly Tool[];
  answer(name: string, args: ToolArguments, context: HubContext): Promise<CallToolResult>;
}
