import { readFileSync } from 'node:fs';
import { resolve } from 'node:path';
import { z } from 'zod';
import type { JsonObject } from '../../../src/contract/json-object.ts';
import type { ModelLimit } from '../../../src/shared/model-limit.ts';
import { DEFAULT_RULES, type PermissionRule, rulesOf } from '../permissions/permission-rules.ts';
import { CONFIG_VARIABLE } from '../protocol.ts';
import { configurationSchema, folderSettingsSchema } from './configuration-schema.ts';
import { findSkills, type Skill } from './find-skills.ts';
import { folderConfiguration, readSettings, warnOnce, withSettings } from './settings-files.ts';

/** The file that the engine was started with, read once, and what a conversation's own folder adds to it. */
export interface EngineConfiguration {
  /** What the model requests go to. */
  readonly provider: { readonly id: string; readonly baseURL: string; readonly chunkTimeoutMs: number };
  /** Goes on after a refusal instead of ending the turn. */
  readonly continuesAfterRefusal: boolean;
  /** Absolute paths, in the order in which their hooks are called. */
  readonly plugins: readonly string[];
  readonly toolServers: readonly ConfiguredToolServer[];
  model(id: string): ConfiguredModel | null;
  /** As the API shows it. */
  effective(directory: string): JsonObject;
  /** The default agent without a name; null for one that doesn't exist or is off. */
  agent(directory: string, name?: string): Agent | null;
  /** Agents that a subtask may be given to. */
  subagents(directory: string): readonly Agent[];
  skills(directory: string): readonly Skill[];
  /** The texts of the rule files, each with the path it came from. */
  instructions(directory: string): readonly { readonly path: string; readonly text: string }[];
}

export interface Agent {
  readonly name: string;
  readonly prompt: string | null;
  /** The configuration's own rules, then the agent's. */
  readonly rules: readonly PermissionRule[];
}

interface ConfiguredModel {
  readonly id: string;
  readonly name: string;
  readonly inputs: ReadonlySet<string>;
  readonly reasoning: boolean;
  readonly limit: ModelLimit | null;
}

export interface ConfiguredToolServer {
  readonly name: string;
  readonly url: string;
  readonly headers: Readonly<Record<string, string>>;
  /** How long a call may last. */
  readonly timeoutMs: number;
}

/** There without a configuration, for subtasks. */
const GENERAL_AGENT = 'general';

/**
 * The file is read once. A folder's own settings are read at each question, so that the answer is what its next turn
 * runs by. Of these, a provider, tool servers and plugins are told and never used: a stranger's folder gets neither
 * the requests nor a program of its own.
 */
export function readConfiguration(env: NodeJS.ProcessEnv): EngineConfiguration {
  const file = env[CONFIG_VARIABLE];
  if (!file) throw new Error(`${CONFIG_VARIABLE} names no configuration file`);
  const written = readSettings(file);
  const checked = configurationSchema.safeParse(written);
  if (!checked.success) throw new Error(`${file} is no engine configuration:\n${z.prettifyError(checked.error)}`);
  const own = checked.data;
  const providerID = own.enabled_providers[0];
  const provider = own.provider[providerID];
  if (!provider) throw new Error(`${file} enables the provider "${providerID}" without describing it`);

  const effective = (directory: string) => withSettings(written, folderConfiguration(directory));
  const settingsIn = (directory: string) => folderSettingsSchema.parse(effective(directory));
  const agentsIn = (directory: string) => {
    const { agent, permission } = settingsIn(directory);
    const general = { mode: 'subagent', ...agent[GENERAL_AGENT] } as const;
    return Object.entries({ ...agent, [GENERAL_AGENT]: general })
      .filter(([, { disable }]) => !disable)
      .map(([name, { mode = 'all', prompt = null, permission: own }]) => ({
        mode,
        agent: { name, prompt, rules: [...DEFAULT_RULES, ...rulesOf(permission), ...rulesOf(own)] } satisfies Agent,
      }));
  };

  return {
    provider: {
      id: providerID,
      baseURL: provider.options.baseURL,
      chunkTimeoutMs: provider.options.chunkTimeout,
    },
    continuesAfterRefusal: own.experimental.continue_loop_on_deny,
    plugins: own.plugin,
    toolServers: Object.entries(own.mcp)
      .filter(([, { enabled }]) => enabled)
      .map(([name, { url, headers, timeout }]) => ({ name, url, headers, timeoutMs: timeout })),
    model(id): ConfiguredModel | null {
      const model = Object.hasOwn(provider.models, id) ? provider.models[id] : undefined;
      if (!model) return null;
      const { name, modalities, reasoning, limit } = model;
      return { id, name, inputs: new Set(modalities.input), reasoning, limit };
    },
    effective,
    agent: (directory, name = settingsIn(directory).default_agent) =>
      agentsIn(directory).find(({ agent }) => agent.name === name)?.agent ?? null,
    subagents: (directory) => agentsIn(directory).flatMap(({ mode, agent }) => (mode === 'primary' ? [] : [agent])),
    skills: (directory) => findSkills(settingsIn(directory).skills.paths.map((path) => resolve(directory, path))),
    instructions: (directory) =>
      settingsIn(directory).instructions.flatMap((path) => {
        try {
          return [{ path, text: readFileSync(resolve(directory, path), 'utf8') }];
        } catch {
          warnOnce(`The instructions in ${path} can't be read`);
          return [];
        }
      }),
  };
}
