import { z } from 'zod';
import type { EngineTool, ToolAnswer, ToolCall } from './engine-tool.ts';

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
