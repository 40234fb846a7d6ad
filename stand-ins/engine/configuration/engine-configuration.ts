import type { JsonObject } from '../../../src/contract/json-object.ts';
import type { ModelLimit } from '../../../src/shared/model-limit.ts';
import type { PermissionRule } from '../permissions/permission-rule.ts';

export interface Agent {
  readonly name: string;
  readonly prompt: string | null;
  /** The configuration's own rules, then the agent's. */
  readonly rules: readonly PermissionRule[];
}

export interface ConfiguredModel {
  readonly id: string;
  readonly name: string;
  readonly inputs: ReadonlySet<string>;
  readonly reasoning: boolean;
  readonly limit: ModelLimit | null;
}

export interface Skill {
  readonly name: string;
  readonly description: string;
  /** The path of its SKILL.md. */
  readonly location: string;
}

export interface ConfiguredToolServer {
  readonly name: string;
  readonly url: string;
  readonly headers: Readonly<Record<string, string>>;
  /** How long a call may last. */
  readonly timeoutMs: number;
}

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
