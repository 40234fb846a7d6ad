import type { CallToolResult, Tool } from '@modelcontextprotocol/sdk/types.js';
import type { DocumentRegistry } from './document-registry.ts';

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
