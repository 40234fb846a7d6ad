import { isJsonObject } from '../contract/json-object.ts';
import { GATEWAY_SEARCH_TOOL } from '../contract/tool-names.ts';
import { CLIENT_MISFIT, checkClient } from './client-check.ts';
import { createContextMeter } from './context/context-meter.ts';
import type { EnginePlugin, ToolMaker } from './engine-interface.ts';
import { narrowToolSearch } from './guards/narrow-tool-search.ts';
import { guardSubtask } from './guards/subtask-guard.ts';
import { dropOldScreenshots } from './old-screenshots.ts';
import type { PluginSettings } from './plugin-settings.ts';
import { trimSkillsForSearch } from './skill-search.ts';
import { toolRegistry } from './tools/tool-registry.ts';

/** The engine's own tool that begins subtasks and takes them up again. */
const ENGINE_TASK = 'task';

/** The application's hand in the engine: its tools, and a word in each request to the model. */
export function orvantaBrowser(tool: ToolMaker, settings: PluginSettings): EnginePlugin {
  const context = createContextMeter(settings);
  return {
    id: 'orvanta-browser',
    async server({ client }) {
      const host = { client, settings };
      const clientCheck = checkClient(client, () => console.error(CLIENT_MISFIT));
      const tools = Object.entries(toolRegistry(tool, host));
      return {
        'experimental.chat.messages.transform': async (_, output) => {
          await quietly(() => dropOldScreenshots(output.messages));
          await quietly(() => context.noteMessages(output.messages));
        },
        'experimental.chat.system.transform': async (input, output) => {
          await quietly(() => trimSkillsForSearch(settings, output.system));
          await quietly(() => context.noteSystem(input.sessionID, output.system));
        },
        'tool.definition': (input, output) => quietly(() => context.noteTool(input.toolID, output)),
        async event(input) {
          await quietly(() => clientCheck.noteEvent(input.event));
          await quietly(() => context.noteEvent(input.event));
        },
        async 'tool.execute.before'({ tool: name, sessionID }, { args }) {
          if (!isJsonObject(args)) return;
          if (name === GATEWAY_SEARCH_TOOL) await narrowToolSearch(host, sessionID, args);
          if (name === ENGINE_TASK) await guardSubtask(client, sessionID, args);
        },
        tool: Object.fromEntries(tools.map(([name, definition]) => [name, tool(definition)])),
      };
    },
  };
}

/** What only saves room or informs: whatever goes wrong with it, the request goes on. */
async function quietly(step: () => unknown): Promise<void> {
  try {
    await step();
  } catch {
    // The model is sent a little more, or the context card shows the figures of the request before.
  }
}
