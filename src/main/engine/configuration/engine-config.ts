import { basename } from 'node:path';
import { z } from 'zod';
import assistantPrompt from '../../../../resources/agent/assistant-prompt.md?raw';
import {
  BLENDER_RUN_PYTHON,
  BROWSER_SITE,
  GATEWAY_PREFIX,
  GATEWAY_SERVER_ID,
  HUB_SERVER_ID,
  LIBRARY_FILE_PERMISSION,
  LOCAL_FILE_UPLOAD_PERMISSION,
  REPORT_SIGNAL_TOOL,
  SPREADSHEET_OVERWRITE_PERMISSION,
} from '../../../contract/tool-names.ts';
import type { BoxReply } from '../../../shared/box-reply.ts';
import type { CatalogModel } from '../../../shared/catalog-model.ts';
import { TOKEN_SECRET_HEADER } from '../../loopback/loopback-endpoint.ts';
import { ENGINE_CONFIG_FILE, ENGINE_CONFIG_SCHEMA_URL, ENGINE_CONFIG_SKILL } from '../engine-names.ts';
import { ENGINE_PROVIDER_ID, type EngineModels, renderEngineModels } from './engine-models.ts';

const INFERENCE_BASE_PATH = '/v1/inference';
/** The longest silence within a model's answer. */
const INFERENCE_CHUNK_TIMEOUT_MS = 120_000;
const HUB_TIMEOUT_MS = 120_000;
const ASSISTANT_AGENT = 'orvanta';

/** A server of tools on the application's own endpoint, with the secret that opens it. */
interface ToolServerAccess {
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

export interface EngineAgent {
  readonly mode?: 'primary';
  readonly description?: string;
  readonly prompt?: string;
  readonly permission?: PermissionTable;
  readonly disable?: true;
}

type PermissionAction = 'allow' | 'ask' | 'deny';
/** By permission; a table within it is by pattern, of which the last that fits counts. */
export type PermissionTable = Readonly<Record<string, PermissionAction | Readonly<Record<string, PermissionAction>>>>;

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

function renderAssistantAgents(): Readonly<Record<string, EngineAgent>> {
  const skill = { [ENGINE_CONFIG_SKILL]: 'deny' } as const;
  return {
    [ASSISTANT_AGENT]: {
      mode: 'primary',
      description: 'Orvanta work assistant',
      prompt: assistantPrompt,
      permission: { question: 'allow', skill },
    },
    // Runs subtasks, under the rules of the chat's turn; but signals are counted by chat, and a subtask is one of its own.
    general: { prompt: assistantPrompt, permission: { skill, [REPORT_SIGNAL_TOOL]: 'deny' } },
    build: { disable: true },
    plan: { disable: true },
    explore: { disable: true },
  };
}

/** Whatever is asked reaches the application: only it knows a chat's folders and what the person has allowed. */
function renderPermissions(secretFileNames: readonly string[]): PermissionTable {
  const secretFiles = Object.fromEntries(secretFileNames.map((name) => [`*${name}`, 'deny' as const]));
  const askedWrites = { '*': 'ask', ...secretFiles } as const;
  return {
    read: secretFiles,
    edit: askedWrites,
    // No answer that a person could give makes a generated command safe.
    bash: 'deny',
    write: askedWrites,
    webfetch: 'ask',
    [BROWSER_SITE]: 'ask',
    [BLENDER_RUN_PYTHON]: 'ask',
    [LIBRARY_FILE_PERMISSION]: 'ask',
    [LOCAL_FILE_UPLOAD_PERMISSION]: 'ask',
    [SPREADSHEET_OVERWRITE_PERMISSION]: 'ask',
    [`${GATEWAY_PREFIX}*`]: 'ask',
  };
}

function renderToolServer({ url, secret }: ToolServerAccess, timeout: number): ToolServer {
  return { type: 'remote', url, enabled: true, headers: { [TOKEN_SECRET_HEADER]: secret }, oauth: false, timeout };
}

const GATEWAY_TIMEOUT_SLACK_MS = 5000;
export const FALLBACK_GATEWAY_TIMEOUT_MS = 125_000;

/** The engine waits a little longer than the server, whose answer says what went wrong. */
function gatewayTimeoutMs(callChainTimeoutMs: number | null): number {
  return callChainTimeoutMs === null ? FALLBACK_GATEWAY_TIMEOUT_MS : callChainTimeoutMs + GATEWAY_TIMEOUT_SLACK_MS;
}

const connectorsSchema = z.object({ callChainTimeoutMs: z.int().positive() });

/** How long the server lets a connector's call take in all; null where it doesn't say. */
export async function readCallChainTimeout(readConnectors: () => Promise<BoxReply>): Promise<number | null> {
  const reply = await readConnectors();
  if (reply.outcome !== 'response' || reply.status !== 200) return null;
  return connectorsSchema.safeParse(reply.body).data?.callChainTimeoutMs ?? null;
}
