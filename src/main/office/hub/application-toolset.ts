import type { CallToolResult, Tool } from '@modelcontextprotocol/sdk/types.js';
import type { DriverProfile } from '../../../contract/document-driver.ts';
import { refusalAnswer } from './tool-answer.ts';
import type { HubContext, ToolArguments, Toolset } from './toolset.ts';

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
