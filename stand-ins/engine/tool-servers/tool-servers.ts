import { setTimeout as pause } from 'node:timers/promises';
import type { EngineConfiguration } from '../configuration/engine-configuration.ts';
import type { EngineTool } from '../tools/engine-tool.ts';
import { createToolServer } from './tool-server.ts';

/** The remote tool servers of the configuration. Each of their tools is named `<server>_<tool>`. */
export interface ToolServers {
  /** What they offer now; a server that can't be reached offers nothing. */
  tools(): readonly EngineTool[];
  /** What each server says about itself, for the model. */
  instructions(): readonly { readonly server: string; readonly text: string }[];
  /** Connects a server anew and reads its list again; false for a name that the configuration lacks. */
  connect(server: string): Promise<boolean>;
  dispose(): Promise<void>;
}

/** So long does the engine's start wait for them; later they join the conversations as they come. */
const FIRST_WAIT_MS = 2000;

interface ToolServersDeps {
  readonly configuration: Pick<EngineConfiguration, 'toolServers'>;
}

export async function connectToolServers({ configuration }: ToolServersDeps): Promise<ToolServers> {
  const servers = new Map(configuration.toolServers.map((server) => [server.name, createToolServer(server)]));
  const all = [...servers.values()];
  const connected = Promise.all(all.map((server) => server.connect()));
  await Promise.race([connected, pause(FIRST_WAIT_MS, undefined, { ref: false })]);

  return {
    tools: () => all.flatMap((server) => server.tools()),
    instructions: () =>
      [...servers].flatMap(([name, server]) => {
        const text = server.instructions();
        return text ? [{ server: name, text }] : [];
      }),
    async connect(name) {
      const server = servers.get(name);
      await server?.connect();
      return server !== undefined;
    },
    dispose: async () => {
      await Promise.all(all.map((server) => server.dispose()));
    },
  };
}
