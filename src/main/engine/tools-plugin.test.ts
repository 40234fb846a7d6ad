import { mkdirSync, mkdtempSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join, resolve } from 'node:path';
import { json } from 'node:stream/consumers';
import { expect, it, onTestFinished } from 'vitest';
import { loadPlugins } from '../../../stand-ins/engine/plugins/load-plugins.ts';
import type { PluginClient } from '../../../stand-ins/engine/plugins/plugin-hooks.ts';
import { testHost } from '../../engine-plugin/test-host.ts';
import { createContextBreakdownStore } from '../tools/context/context-breakdown-store.ts';
import { createContextRoute } from '../tools/context/context-route.ts';
import { startTokenEndpoint } from '../tools/endpoint/start-token-endpoint.ts';
import { createSkillsRoute } from '../tools/skill-search/skills-route.ts';
import { ENGINE_PLUGIN_PACKAGE } from './engine-names.ts';
import { renderToolsPlugin } from './tools-plugin.ts';

/** Written beside the package that it imports, as in the engine's own folder. */
function pluginFile(text: string): string {
  const folder = mkdtempSync(join(tmpdir(), 'orvanta-plugin-'));
  const packageFolder = join(folder, 'node_modules', ENGINE_PLUGIN_PACKAGE);
  mkdirSync(dirname(packageFolder), { recursive: true });
  symlinkSync(resolve('stand-ins/engine/plugin-package'), packageFolder);
  writeFileSync(join(folder, 'package.json'), '{}');
  const path = join(folder, 'plugin.js');
  writeFileSync(path, text);
  return path;
}

it('leads the engine to the application: its tools, its skills and what it wants to know of each request', async () => {
  const calls: unknown[] = [];
  const breakdowns = createContextBreakdownStore({});
  const endpoint = await startTokenEndpoint({
    getToken: () => null,
    gatewayUrl: 'http://127.0.0.1/v1/mcp',
    context: createContextRoute(breakdowns),
    skills: createSkillsRoute({ current: async () => ({ search: true, keep: ['kept'] }) }),
    browser: {
      async handle(request, response) {
        calls.push(await json(request));
        response.write('{"progress":{"step":1}}\n\n');
        response.end('{"output":"The page"}\n');
      },
    },
  });
  onTestFinished(endpoint.close);
  const { host, context } = await testHost();
  const plugins = await loadPlugins({
    paths: [pluginFile(renderToolsPlugin(endpoint))],
    client: host.client as unknown as PluginClient,
  });

  const look = plugins.tools.find(({ id }) => id === 'look')!;
  const shown: unknown[] = [];
  const call = { ...context, callID: 'call', agent: 'orvanta', show: (live: unknown) => void shown.push(live) };
  expect(await look.execute({ tabId: 't1' }, call)).toMatchObject({ output: 'The page' });
  expect(calls).toMatchObject([{ sessionID: 'chat', tool: 'look', args: { tabId: 't1' } }]);
  expect(shown).toEqual([{ metadata: { step: 1 } }]);

  const place = { id: 'm', sessionID: 'chat' };
  const part = { ...place, messageID: 'm', type: 'text', text: 'x'.repeat(40) } as const;
  const entry = { info: { ...place, role: 'user', time: { created: 0 } } as const, parts: [part] };
  const skills = ['kept', 'other'].map((name) => `<skill><name>${name}</name></skill>`);
  const system = [`<env></env>Skills provide specialized help<available_skills>${skills.join('')}</available_skills>`];
  await plugins.run('experimental.chat.messages.transform', {}, { messages: [entry] });
  await plugins.run('experimental.chat.system.transform', { sessionID: 'chat' }, { system });
  expect(system[0]).not.toContain('other');
  await expect
    .poll(() => breakdowns.read('chat')?.estimate)
    .toMatchObject({
      messages: 10,
      skills: [{ name: 'kept' }],
    });
});

it('is a module for any text in an address or a secret', async () => {
  const odd = '"\'`\\$\n\u2028</script>*/';
  const text = renderToolsPlugin({ browserUrl: odd, artifactUrl: odd, browserSecret: odd });
  const { host } = await testHost();
  const client = host.client as unknown as PluginClient;
  expect((await loadPlugins({ paths: [pluginFile(text)], client })).tools).toHaveLength(17);
});
