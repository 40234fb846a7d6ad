/*
 * Merges the groups of tools into one record keyed by name, leaving out those whose setting is
 * off. The page tools arrive without an execute and get one here that forwards the call under the
 * tool's name; the other groups bring their own.
 */
import type { ToolHost } from '../calls/ask-application.ts';
import { forward } from '../calls/call-browser.ts';
import type { ToolDefinition, ToolMaker } from '../engine-interface.ts';
import { dashboardTool } from './dashboard-tool.ts';
import { kernelTool } from './kernel-tool.ts';
import { libraryTools } from './library-tools.ts';
import { signalTool } from './signal-tool.ts';
import { taskTools } from './task-tools.ts';
import { actingTools, readingTools } from './website-tools.ts';

/** All tools of the application that the model is offered, in this order. */
export function toolRegistry({ schema: z }: Pick<ToolMaker, 'schema'>, host: ToolHost): Record<string, ToolDefinition> {
  const { actions, libraryUrl, kernelUrl, tasksUrl } = host.settings;
  // Spreading false or null adds no keys, so a group that is off simply disappears.
  const pageTools = Object.entries({ ...readingTools(z), ...(actions && actingTools(z)) });
  // With equal names the later group would replace the earlier one, so names must differ across
  // groups.
  return {
    ...signalTool(z, host.settings),
    ...Object.fromEntries(
      pageTools.map(([name, definition]) => [
        name,
        { ...definition, execute: (args, context) => forward(host, name, args, context) } satisfies ToolDefinition,
      ]),
    ),
    ...dashboardTool(z, host),
    ...(libraryUrl && libraryTools(z, host, libraryUrl)),
    ...(kernelUrl && kernelTool(z, host, kernelUrl)),
    ...(tasksUrl && taskTools(z, host, tasksUrl)),
  };
}
