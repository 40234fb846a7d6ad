import { isJsonObject } from '../../../contract/json-object.ts';
import { GATEWAY_SEARCH_TOOL } from '../../../contract/tool-names.ts';
import { createContextMeter } from './context/context-meter.ts';
import type { EnginePlugin, ToolMaker } from './engine/engine-interface.ts';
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
      const tools = Object.entries(toolRegistry(tool, host));
      return {
        async 'experimental.chat.messages.transform'(_, { messages }) {
          if (!Array.isArray(messages)) return;
          dropOldScreenshots(messages);
          quietly(() => context.noteMessages(messages));
        },
        async 'experimental.chat.system.transform'({ sessionID }, { system }) {
          if (!Array.isArray(system)) return;
          await trimSkillsForSearch(settings, system);
          quietly(() => context.noteSystem(sessionID, system));
        },
        async 'tool.definition'({ toolID }, definition) {
          quietly(() => context.noteTool(toolID, definition));
        },
        async event({ event }) {
          quietly(() => context.noteEvent(event));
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

/** The figures only inform: whatever goes wrong with them, the request goes on. */
function quietly(measure: () => void): void {
  try {
    measure();
  } catch {
    // The context card shows the figures of the request before.
  }
}
