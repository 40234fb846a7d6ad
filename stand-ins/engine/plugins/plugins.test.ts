/*
 * Loads real plugin files from a temporary folder, so that module format, package lookup and hook
 * order are tested as they work on disk. Each plugin is written as source text, loaded with
 * `loadPlugins`, and then driven through `run`, `tell` and its tools.
 */
import { cpSync, mkdtempSync, realpathSync, writeFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { expect, test, vi } from 'vitest';
import type { ToolCall } from '../tools/engine-tool.ts';
import { loadPlugins } from './load-plugins.ts';
import type { PluginClient } from './plugin-hooks.ts';

const PACKAGE = '@opencode-ai/plugin';
const require = createRequire(import.meta.url);

/** As the application leaves it: the package and what it needs, beside a description that names no module type. */
function pluginFolder(): string {
  const folder = mkdtempSync(join(tmpdir(), 'orvanta-plugins-'));
  for (const name of [PACKAGE, 'zod']) {
    // Links are followed first, so the real folder is copied rather than a link to it.
    const source = realpathSync(dirname(require.resolve(name)));
    cpSync(source, join(folder, 'node_modules', name), { recursive: true });
  }
  // Without a `type` field Node doesn't take `.js` files here for ES modules by this description;
  // the loader has to set the format.
  writeFileSync(join(folder, 'package.json'), JSON.stringify({ dependencies: { [PACKAGE]: '1.18.4' } }));
  return folder;
}

test('a plugin file brings hooks and tools, and is given the client', async () => {
  const folder = pluginFolder();
  const first = join(folder, 'first.js');
  writeFileSync(
    first,
    `import { tool } from '${PACKAGE}';
    export const First = { id: 'first', server: async ({ client }) => ({
      'chat.headers': async (input, { headers }) => { headers.authorization = 'Bearer ' + input.agent; },
      event: ({ event }) => { if (event.type === 'ping') client.session.get({ sessionID: event.id }); },
      tool: { count: tool({
        description: 'Counts',
        args: { upTo: tool.schema.number().int().min(1).describe('The last number'), loud: tool.schema.boolean().optional() },
        async execute({ upTo }, context) {
          await context.ask({ permission: 'count', patterns: [context.directory], always: [], metadata: {} });
          return { output: String(upTo), metadata: { agent: context.agent } };
        },
      }) },
    }) };`,
  );
  // Appends to what the first plugin set, which makes the order visible: the other way round, the
  // first would overwrite the `!`.
  const second = join(folder, 'second.js');
  writeFileSync(
    second,
    `export const Second = { server: async () => ({
      'chat.headers': (input, { headers }) => { headers.authorization += '!'; },
    }) };`,
  );
  const get = vi.fn();
  const client = { session: { get } } as unknown as PluginClient;
  const plugins = await loadPlugins({ paths: [first, second], client });

  const output = { headers: {} };
  // Hooks return nothing of use; they change `output` in place.
  await plugins.run('chat.headers', { sessionID: 'ses', agent: 'orvanta', modelID: 'small' }, output);
  expect(output.headers).toEqual({ authorization: 'Bearer orvanta!' });
  plugins.tell({ id: 'evt', type: 'ping', properties: {} });
  // `tell` returns before the hook has run, so the call is polled for.
  await vi.waitFor(() => expect(get).toHaveBeenCalledWith({ sessionID: 'evt' }));

  const [count] = plugins.tools;
  // `loud` is optional and therefore missing from `required`.
  expect(count?.parameters).toMatchObject({
    properties: { upTo: { type: 'integer', minimum: 1, description: 'The last number' } },
    required: ['upTo'],
  });
  const ask = vi.fn();
  // Only what this tool reads from its context is filled in; the directory comes back as the
  // pattern it asks for.
  const call = { directory: '/chat', agent: 'orvanta', ask } as unknown as ToolCall;
  expect(await count!.execute({ upTo: 3 }, call)).toEqual({ output: '3', metadata: { agent: 'orvanta' } });
  expect(ask).toHaveBeenCalledWith(expect.objectContaining({ permission: 'count', patterns: ['/chat'] }));
  // 0 is below the minimum of 1. The error has to name the tool and then the argument, and the `s`
  // flag lets them stand on different lines.
  await expect(count!.execute({ upTo: 0 }, call)).rejects.toThrow(/don't fit count.*upTo/s);
});

test('a plugin that is missing is named', async () => {
  const path = join(tmpdir(), 'missing.js');
  // The import fails, and the loader wraps that error in one that holds the path.
  await expect(loadPlugins({ paths: [path], client: {} as PluginClient })).rejects.toThrow(path);
});
