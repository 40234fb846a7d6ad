/*
 * Builds the object that answers questions about the configuration. The file named by the
 * environment is read and checked up front, and a fault there throws. The provider, its models,
 * the plugins and the tool servers come from that checked copy, whereas agents, skills and
 * instructions go through settingsIn, which merges the folder's settings over the file and parses
 * the result anew at each call.
 */
import { readFileSync } from 'node:fs';
import { resolve } from 'node:path';
import { z } from 'zod';
import { DEFAULT_RULES, rulesOf } from '../permissions/permission-rules.ts';
import { CONFIG_VARIABLE } from '../protocol.ts';
import { configurationSchema, folderSettingsSchema } from './configuration-schema.ts';
import type { Agent, ConfiguredModel, EngineConfiguration } from './engine-configuration.ts';
import { findSkills } from './find-skills.ts';
import { folderConfiguration } from './folder-configuration.ts';
import { readSettings, withSettings } from './settings-file.ts';
import { warnOnce } from './warn-once.ts';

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
  // The first enabled provider counts; others in the list are not used.
  const providerID = own.enabled_providers[0];
  const provider = own.provider[providerID];
  if (!provider) throw new Error(`${file} enables the provider "${providerID}" without describing it`);

  // Merges onto the file as written, not onto the checked copy. Lists grow: with "a.md" as
  // instructions in the file and "/w/b.md" from the folder, both hold, the file's first.
  const effective = (directory: string) => withSettings(written, folderConfiguration(directory));
  const settingsIn = (directory: string) => folderSettingsSchema.parse(effective(directory));
  const agentsIn = (directory: string) => {
    const { agent, permission } = settingsIn(directory);
    // What the configuration says of this agent is spread last, so a mode given there replaces
    // this one, and `disable` removes the agent like any other.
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
      // The own-property check makes an id such as "constructor" give null instead of something
      // inherited from Object.prototype.
      const model = Object.hasOwn(provider.models, id) ? provider.models[id] : undefined;
      if (!model) return null;
      const { name, modalities, reasoning, limit } = model;
      return { id, name, inputs: new Set(modalities.input), reasoning, limit };
    },
    effective,
    agent: (directory, name = settingsIn(directory).default_agent) =>
      agentsIn(directory).find(({ agent }) => agent.name === name)?.agent ?? null,
    // An agent without a mode has become 'all' by now, so it is offered as well.
    subagents: (directory) => agentsIn(directory).flatMap(({ mode, agent }) => (mode === 'primary' ? [] : [agent])),
    // Relative paths start from the conversation's directory; absolute ones stay as they are.
    skills: (directory) => findSkills(settingsIn(directory).skills.paths.map((path) => resolve(directory, path))),
    instructions: (directory) =>
      settingsIn(directory).instructions.flatMap((path) => {
        // Read one by one, so that an unreadable file costs its own text and not the others.
        try {
          return [{ path, text: readFileSync(resolve(directory, path), 'utf8') }];
        } catch {
          warnOnce(`The instructions in ${path} can't be read`);
          return [];
        }
      }),
  };
}
