/*
 * Gives tests a catalog model and a rendered configuration, complete by default and changed just
 * where a test asks. The configuration comes from the real `renderEngineConfig`, so its errors
 * reach the test as well.
 */
import type { CatalogModel } from '../../../shared/catalog-model.ts';
import { type EngineConfigInput, renderEngineConfig } from './engine-config.ts';

export const GATEWAY_SECRET = 'a1'.repeat(32);
/** Of the endpoint's own routes: in the plugins, not in the configuration. */
export const PLUGIN_SECRET = 'b2'.repeat(32);

export function catalogModel(model: Partial<CatalogModel> = {}): CatalogModel {
  return {
    id: 'writer',
    name: 'Writer',
    description: null,
    acceptsImage: false,
    acceptsPdf: false,
    capabilitiesVerifiedAt: null,
    ...model,
  };
}

/**
 * The overrides are spread last and replace whole members, without merging: a `gateway` needs both
 * url and secret, and a null `hub` does switch it off.
 */
export function testConfig(input: Partial<EngineConfigInput> = {}) {
  return renderEngineConfig({
    serverOrigin: 'https://box.example',
    models: [catalogModel()],
    pluginPath: '/engine/orvanta-token-plugin.js',
    browserPluginPath: '/engine/мои дела/orvanta-browser-plugin.js',
    skillsPath: '/engine/skills',
    systemSkillsPath: '/engine/system-skills',
    gateway: { url: 'http://127.0.0.1:5/mcp', secret: GATEWAY_SECRET },
    hub: { url: 'http://127.0.0.1:5/hub', secret: 'c3'.repeat(32) },
    callChainTimeoutMs: 60_000,
    instructions: ['/engine/system-skills/rules.md'],
    ...input,
  });
}
