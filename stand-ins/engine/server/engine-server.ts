/*
 * Builds the engine's parts in the order in which they need each other, then serves them over HTTP
 * behind a password. All parts share one event feed and one conversation store. Requests pass the
 * guard, reach a route and act on the turns, the desks or the store, and what happens comes back
 * through the feed. Closing goes the other way: work first, then the feed, then the server.
 */
import { createHash, timingSafeEqual } from 'node:crypto';
import { join } from 'node:path';
import { type LocalServer, type Routes, startLocalServer } from '../../local-server.ts';
import { readConfiguration } from '../configuration/engine-configuration.ts';
import { createConversations } from '../conversations/conversations.ts';
import { addExampleConversations, type ExampleConversations } from '../conversations/example-conversations.ts';
import { createPermissionDesk } from '../permissions/permission-desk.ts';
import { loadPlugins } from '../plugins/load-plugins.ts';
import { pluginClient } from '../plugins/plugin-hooks.ts';
import { BASIC_AUTH_USER, ENGINE_VERSION } from '../protocol.ts';
import { connectToolServers } from '../tool-servers/tool-servers.ts';
import { createQuestionDesk } from '../tools/question-desk.ts';
import { createToolbox } from '../tools/toolbox.ts';
import { createAnswering } from '../turns/answer-question.ts';
import { subtaskTool } from '../turns/subtask-tool.ts';
import { createTurns, type Turns } from '../turns/turns.ts';
import { conversationRoutes } from './conversation-routes.ts';
import { createEventFeed } from './event-feed.ts';
import { answer, directoryOf, done, notFound } from './replies.ts';
import { deskRoutes, turnRoutes } from './turn-routes.ts';

interface EngineServerOptions {
  /**
   * The tests pass 0 and take the address from the server's `origin`.
   */
  readonly port: number;
  readonly password: string;
  readonly dataFolder: string;
  readonly environment: NodeJS.ProcessEnv;
  readonly examples?: ExampleConversations;
  readonly keepsMetadata?: boolean;
}

/**
 * The whole engine, put together. What the application may ask of it stands in the routes, here and in the files beside
 * this one; what it is told stands in event-feed.ts.
 */
export async function startEngineServer(options: EngineServerOptions): Promise<LocalServer> {
  const { port, password, dataFolder, environment, examples, keepsMetadata } = options;
  const configuration = readConfiguration(environment);
  const events = createEventFeed();
  const conversations = createConversations({ folder: join(dataFolder, 'sessions'), events, keepsMetadata });
  if (examples) addExampleConversations(conversations, examples);
  const permissions = createPermissionDesk({ events, folder: dataFolder });
  const questions = createQuestionDesk({ events });
  // Plugins and tool servers start side by side, and the toolbox below needs both. A rejection of
  // either fails the whole start.
  const [plugins, toolServers] = await Promise.all([
    loadPlugins({ paths: configuration.plugins, client: pluginClient(conversations) }),
    connectToolServers({ configuration }),
  ]);
  // From here on plugins hear the feed; what was published earlier, such as while the examples
  // were added, doesn't reach them.
  events.listen((event) => plugins.tell(event));
  // The parts form a circle: turns need the answering, which needs the toolbox, which needs this
  // tool, which needs the turns. The function breaks it by reading `turns` when it is called.
  // Called before the constant below is set, it would throw.
  const own = [subtaskTool({ configuration, conversations, turns: () => turns })];
  const toolbox = createToolbox({ configuration, questions, plugins, toolServers, own });
  const answering = createAnswering({ configuration, conversations, permissions, plugins, toolServers, toolbox });
  const turns: Turns = createTurns({ conversations, events, answering });

  const endWork = async () => {
    // Turns are stopped before the tool servers go, as a running turn may still be using a tool.
    await Promise.all(Object.keys(turns.statuses()).map((id) => turns.stop(id)));
    await toolServers.dispose();
  };

  const routes: Routes = {
    'GET /global/health': () => answer({ healthy: true, version: ENGINE_VERSION }),
    'GET /global/event': () => events.subscribe,
    'GET /config': (call) => answer(configuration.effective(directoryOf(call))),
    'GET /skill': (call) => answer(configuration.skills(directoryOf(call))),
    'POST /mcp/{name}/connect': async ({ params: { name = '' } }) =>
      (await toolServers.connect(name)) ? done : notFound(`tool server ${name}`),
    // The application ends the process right after the answer.
    'POST /instance/dispose': async () => {
      // Awaited before the reply, so that the turns and tool servers have ended by the time the
      // application ends the process.
      await endWork();
      return done;
    },
    ...conversationRoutes({ conversations, turns, permissions, questions }),
    ...turnRoutes(conversations, turns),
    ...deskRoutes(permissions, questions),
  };

  // Worked out once, as the digest of the whole header that a right request carries, so the guard
  // compares digest with digest.
  const credentials = digest(`Basic ${Buffer.from(`${BASIC_AUTH_USER}:${password}`).toString('base64')}`);
  const server = await startLocalServer({
    port,
    routes,
    // `timingSafeEqual` throws on inputs of different lengths. Digests have 32 bytes each, so a
    // short, long or absent header gives a plain 401.
    guard: ({ headers }) =>
      timingSafeEqual(digest(headers.authorization ?? ''), credentials) ? null : { status: 401, body: {} },
  });
  return {
    ...server,
    // Stands after the spread, so it replaces the server's own `close` and calls it last. Work
    // ends while the feed and server are still up, so subscribers can hear how the turns end.
    async close() {
      await endWork();
      events.dispose();
      await server.close();
    },
  };
}

const digest = (text: string) => createHash('sha256').update(text).digest();
