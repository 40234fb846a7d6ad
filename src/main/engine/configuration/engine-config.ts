import { basename } from 'node:path';
import { GATEWAY_SERVER_ID, HUB_SERVER_ID } from '../../../contract/tool-names.ts';
import type { CatalogModel } from '../../../shared/catalog-model.ts';
import { TOKEN_SECRET_HEADER } from '../../tools/endpoint/loopback-endpoint.ts';
import { ENGINE_CONFIG_FILE, ENGINE_CONFIG_SCHEMA_URL } from '../engine-names.ts';
import { ASSISTANT_AGENT, type EngineAgent, renderAssistantAgents } from './assistant-agents.ts';
import { gatewayTimeoutMs } from './call-chain-timeout.ts';
import { ENGINE_PROVIDER_ID, type EngineModels, renderEngineModels } from './engine-models.ts';
import { type PermissionTable, renderPermissions } from './engine-permissions.ts';

const INFERENCE_BASE_PATH = '/v1/inference';
/** The longest silence within a model's answer. */
const INFERENCE_CHUNK_TIMEOUT_MS = 120_000;
const HUB_TIMEOUT_MS = 120_000;

/** A server of tools on the application's own endpoint, with the secret that opens it. */
export interface ToolServerAccess {
  readonly url: string;
  readonly secret: string;
}

export interface EngineConfigInput {
  readonly serverOrigin: string;
  readonly models: readonly CatalogModel[];
  readonly pluginPath: string;
  readonly browserPluginPath: string;
  readonly skillsPath: string;
  readonly systemSkillsPath: string;
  readonly gateway: ToolServerAccess;
  /** Null while the tools for open documents are off. */
  readonly hub: ToolServerAccess | null;
  readonly callChainTimeoutMs: number | null;
  /** Rule files that every chat's instructions begin with. */
  readonly instructions?: readonly string[];
}

export interface ToolServer {
  readonly type: 'remote';
  readonly url: string;
  readonly enabled: true;
  readonly headers: Readonly<Record<string, string>>;
  readonly oauth: false;
  readonly timeout: number;
}

/** All that the engine is told of how to behave, in the order of its file. */
export interface EngineConfig {
  readonly $schema: string;
  readonly share: 'disabled';
  readonly autoupdate: false;
  readonly default_agent: string;
  readonly agent: Readonly<Record<string, EngineAgent>>;
  readonly permission: PermissionTable;
  readonly plugin: readonly string[];
  readonly enabled_providers: readonly string[];
  readonly provider: {
    readonly [ENGINE_PROVIDER_ID]: {
      readonly npm: string;
      readonly name: string;
      readonly options: { readonly baseURL: string; readonly chunkTimeout: number };
      readonly models: EngineModels;
    };
  };
  readonly mcp: Readonly<Record<string, ToolServer>>;
  readonly skills: { readonly paths: readonly string[] };
  readonly experimental: { readonly continue_loop_on_deny: true };
  readonly instructions?: readonly string[];
}

export function renderEngineConfig(input: EngineConfigInput): EngineConfig {
  const { models, pluginPath, browserPluginPath, gateway, hub, instructions = [] } = input;
  if (models.length === 0) throw new Error('Model catalog is empty; the engine cannot be configured without models');
  return {
    $schema: ENGINE_CONFIG_SCHEMA_URL,
    share: 'disabled',
    autoupdate: false,
    default_agent: ASSISTANT_AGENT,
    agent: renderAssistantAgents(),
    permission: renderPermissions([ENGINE_CONFIG_FILE, basename(pluginPath), basename(browserPluginPath)]),
    plugin: [pluginPath, browserPluginPath],
    enabled_providers: [ENGINE_PROVIDER_ID],
    provider: {
      [ENGINE_PROVIDER_ID]: {
        npm: '@ai-sdk/openai-compatible',
        name: 'Orvanta',
        options: { baseURL: input.serverOrigin + INFERENCE_BASE_PATH, chunkTimeout: INFERENCE_CHUNK_TIMEOUT_MS },
        models: renderEngineModels(models),
      },
    },
    // Declared also for a person without connectors: connecting the first needs no new start.
    mcp: {
      [GATEWAY_SERVER_ID]: renderToolServer(gateway, gatewayTimeoutMs(input.callChainTimeoutMs)),
      ...(hub && { [HUB_SERVER_ID]: renderToolServer(hub, HUB_TIMEOUT_MS) }),
    },
    skills: { paths: [input.skillsPath, input.systemSkillsPath] },
    // A refused tool call is an answer to the model, not the end of its turn.
    experimental: { continue_loop_on_deny: true },
    ...(instructions.length > 0 && { instructions }),
  };
}

function renderToolServer({ url, secret }: ToolServerAccess, timeout: number): ToolServer {
  return { type: 'remote', url, enabled: true, headers: { [TOKEN_SECRET_HEADER]: secret }, oauth: false, timeout };
}
