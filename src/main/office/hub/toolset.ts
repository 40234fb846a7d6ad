import type { CallToolResult, Tool } from '@modelcontextprotocol/sdk/types.js';
import type { DriverProfile } from '../../../contract/document-driver.ts';
import type { DocumentRegistry } from './document-registry.ts';
import { refusalAnswer } from './tool-answer.ts';

export const READ_TIMEOUT_MS = 30_000;
export const EDIT_TIMEOUT_MS = 60_000;

/** What the hub passes with each call. */
export interface HubContext {
  readonly registry: DocumentRegistry;
  readonly readTimeoutMs?: number;
  readonly editTimeoutMs?: number;
  /** Aborted once the engine no longer waits for the answer. */
  readonly signal?: AbortSignal;
}

export type ToolArguments = Readonly<Record<string, unknown>>;

/** The tools for one of the person's programs. */
export interface Toolset {
  readonly names: ReadonlySet<string>;
  /** The tools that its connected drivers can answer now. */
  offered(registry: DocumentRegistry): readonly Tool[];
  answer(name: string, args: ToolArguments, context: HubContext): Promise<CallToolResult>;
}

export interface ApplicationTool {
  readonly name: string;
  /** What a connected driver must declare. */
  readonly needs: string | null;
  /** Put together when it is offered, by what the drivers can do: the start has no time for it. */
  describe(declared: ReadonlySet<string>): Omit<Tool, 'name'>;
  answer(args: ToolArguments, context: HubContext): Promise<CallToolResult>;
}

interface ApplicationTools {
  readonly profile: DriverProfile;
  readonly tools: readonly ApplicationTool[];
  /** What the model hears while no driver is connected. */
  readonly connectHint: string;
}

/** The tools of a program that are there only while it is connected. */
export function applicationToolset({ profile, tools, connectHint }: ApplicationTools): Toolset {
  return {
    names: new Set(tools.map(({ name }) => name)),
    offered(registry) {
      const { editors } = registry.snapshot(profile);
      if (editors.length === 0) return [];
      const declared = new Set(editors.flatMap(({ capabilities }) => capabilities));
      const able = tools.filter(({ needs }) => needs === null || declared.has(needs));
      return able.map(({ name, describe }) => ({ name, ...describe(declared) }));
    },
    async answer(name, args, context) {
      if (context.registry.snapshot(profile).editors.length === 0) {
        return refusalAnswer('editor_not_connected', connectHint);
      }
      const called = tools.find((tool) => tool.name === name);
      return called?.answer(args, context) ?? refusalAnswer('unknown_tool', `${name} is not a ${profile} tool.`);
    },
  };
}
