import { createRequire, register } from 'node:module';
import { pathToFileURL } from 'node:url';
import type { ToolDefinition, tool } from '@opencode-ai/plugin';
import { isJsonObject } from '../../../src/contract/json-object.ts';
import { messageOf } from '../../../src/shared/message-of.ts';
import { defineTool, type EngineTool } from '../tools/engine-tool.ts';
import type { Hooks, HookTypes, PluginClient, PluginHooks, Plugins } from './plugin-hooks.ts';

const PLUGIN_PACKAGE = '@opencode-ai/plugin';
const PLUGIN_MARK = '#plugin';

/** Plugins lie beside a package description that doesn't call them ES modules, and are ones all the same. */
const READ_AS_MODULES = `export const load = (url, context, next) =>
  next(url, url.endsWith('${PLUGIN_MARK}') ? { ...context, format: 'module' } : context);`;

interface PluginsDeps {
  /** Their hooks are called in this order. */
  readonly paths: readonly string[];
  readonly client: PluginClient;
}

/** Fails when one of them can't be loaded: without it the engine would lack a guard or its access. */
export async function loadPlugins({ paths, client }: PluginsDeps): Promise<Plugins> {
  if (paths.length > 0) register(`data:text/javascript,${encodeURIComponent(READ_AS_MODULES)}`);
  const plugins: PluginHooks[] = [];
  const tools: EngineTool[] = [];
  for (const path of paths) {
    try {
      const hooks = await startPlugins(path, client);
      plugins.push(...hooks);
      for (const each of hooks) if (each.tool) tools.push(...(await toolsOf(path, each.tool)));
    } catch (error) {
      throw new Error(`The plugin ${path} can't be used: ${messageOf(error)}`, { cause: error });
    }
  }

  return {
    tools,
    async run<Hook extends keyof HookTypes>(
      hook: Hook,
      input: HookTypes[Hook]['input'],
      output: HookTypes[Hook]['output'],
    ) {
      for (const hooks of plugins as readonly Hooks[]) await hooks[hook]?.(input, output);
    },
    tell(event) {
      for (const plugin of plugins) {
        Promise.resolve({ event })
          .then(plugin.event)
          .catch((error: unknown) => console.error(`A plugin failed on the event ${event.type}:`, error));
      }
    },
  };
}

/** Every exported record with a `server` is a plugin; that function gives its hooks. */
async function startPlugins(path: string, client: PluginClient): Promise<readonly PluginHooks[]> {
  const module: object = await import(/* @vite-ignore */ pathToFileURL(path).href + PLUGIN_MARK);
  const servers = Object.values(module).flatMap((exported: unknown) =>
    isJsonObject(exported) && typeof exported.server === 'function' ? [exported.server] : [],
  );
  if (servers.length === 0) throw new Error('it exports no plugin');
  return Promise.all(servers.map((start) => start({ client })));
}

/** The package that the plugin itself imports. */
async function toolsOf(path: string, definitions: Readonly<Record<string, ToolDefinition>>) {
  const place = pathToFileURL(createRequire(path).resolve(PLUGIN_PACKAGE)).href;
  const plugin: { readonly tool: typeof tool } = await import(/* @vite-ignore */ place);
  return Object.entries(definitions).map(([id, { description, args, execute }]) =>
    defineTool(
      {
        id,
        description,
        args,
        async execute(given, { sessionID, messageID, agent, directory, abort, ask, show }) {
          const result = await execute(given, { sessionID, messageID, agent, directory, abort, ask, metadata: show });
          return typeof result === 'string' ? { output: result } : result;
        },
      },
      plugin.tool.schema,
    ),
  );
}
