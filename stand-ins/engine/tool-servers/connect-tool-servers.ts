/*
 * Connects the configured tool servers and offers their tools and instructions as one. Both are
 * gathered afresh at each call, so a server that connects late can still join.
 */
import { setTimeout as pause } from 'node:timers/promises';
import type { EngineConfiguration } from '../configuration/engine-configuration.ts';
import { createToolServer } from './tool-server.ts';
import type { ToolServers } from './tool-servers.ts';

/** So long does the engine's start wait for them; later they join the conversations as they come. */
const FIRST_WAIT_MS = 2000;

interface ToolServersDeps {
  readonly configuration: Pick<EngineConfiguration, 'toolServers'>;
}

export async function connectToolServers({ configuration }: ToolServersDeps): Promise<ToolServers> {
  // Keyed by name: of two entries with the same name, the later one stays.
  const servers = new Map(configuration.toolServers.map((server) => [server.name, createToolServer(server)]));
  const all = [...servers.values()];
  const connected = Promise.all(all.map((server) => server.connect()));
  // After the wait the connecting goes on in the background. The timer doesn't keep the process
  // alive.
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
      // True means that the name is configured; an unknown one gives false.
      return server !== undefined;
    },
    dispose: async () => {
      await Promise.all(all.map((server) => server.dispose()));
    },
  };
}
