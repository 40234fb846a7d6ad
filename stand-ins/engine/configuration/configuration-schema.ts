import { z } from 'zod';
import { permissionTableSchema } from '../permissions/permission-rules.ts';

const agentSchema = z.object({
  /** Who may start it: the person, another agent by way of a subtask, or both. */
  mode: z.enum(['primary', 'subagent', 'all']).optional(),
  prompt: z.string().optional(),
  permission: permissionTableSchema.optional(),
  disable: z.boolean().optional(),
});

/** What a conversation's folder may set anew for its conversations. */
export const folderSettingsSchema = z.object({
  default_agent: z.string().optional(),
  agent: z.record(z.string(), agentSchema).default({}),
  permission: permissionTableSchema.default({}),
  skills: z.object({ paths: z.array(z.string()).default([]) }).default({ paths: [] }),
  /** Paths of texts that stand in every system prompt. */
  instructions: z.array(z.string()).default([]),
});

const modelSchema = z.object({
  name: z.string(),
  modalities: z.object({ input: z.array(z.string()) }),
  reasoning: z.boolean().default(false),
  limit: z.object({ context: z.number(), output: z.number() }).nullable().default(null),
});

const providerSchema = z.object({
  options: z.object({ baseURL: z.string(), chunkTimeout: z.number() }),
  models: z.record(z.string(), modelSchema),
});

const toolServerSchema = z.object({
  url: z.string(),
  enabled: z.boolean().default(true),
  headers: z.record(z.string(), z.string()).default({}),
  timeout: z.number(),
});

/** The whole file that the engine is started with. */
export const configurationSchema = folderSettingsSchema.extend({
  default_agent: z.string(),
  plugin: z.array(z.string()).default([]),
  /** The first one gets every model request. */
  enabled_providers: z.tuple([z.string()], z.string()),
  provider: z.record(z.string(), providerSchema),
  mcp: z.record(z.string(), toolServerSchema).default({}),
  experimental: z
    .object({ continue_loop_on_deny: z.boolean().default(false) })
    .default({ continue_loop_on_deny: false }),
});
