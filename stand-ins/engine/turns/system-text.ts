import type { Agent, EngineConfiguration } from '../configuration/engine-configuration.ts';
import { actionFor, type PermissionRule } from '../permissions/permission-rules.ts';
import type { ToolServers } from '../tool-servers/tool-servers.ts';

interface SystemTextInput {
  readonly configuration: EngineConfiguration;
  readonly toolServers: ToolServers;
  readonly directory: string;
  readonly agent: Agent;
  readonly rules: readonly PermissionRule[];
  /** What the application says with the question. */
  readonly words: string | undefined;
}

/**
 * What the model is told before the conversation. The application's plugin measures and trims this text: it looks for
 * the tags env, mcp_instructions and available_skills, and for the words that the list of skills begins with.
 */
export function systemText(input: SystemTextInput): string[] {
  const { configuration, toolServers, directory, agent, rules, words } = input;
  const skills = configuration.skills(directory).filter(({ name }) => actionFor(rules, 'skill', name) !== 'deny');
  const instructions = toolServers.instructions();
  return [
    agent.prompt,
    environment(directory),
    ...configuration.instructions(directory).map(({ path, text }) => `Instructions from ${path}:\n${text}`),
    instructions.length > 0 &&
      tagged(
        'mcp_instructions',
        instructions.map(({ server, text }) => `${server}: ${text}`),
      ),
    skills.length > 0 &&
      [
        'Skills provide specialized instructions for particular tasks. Load one with the skill tool when its description fits the task.',
        tagged(
          'available_skills',
          skills.map(({ name, description }) => {
            return `<skill>\n<name>${name}</name>\n<description>${description}</description>\n</skill>`;
          }),
        ),
      ].join('\n'),
    words,
  ].filter((text): text is string => Boolean(text));
}

const environment = (directory: string) =>
  tagged('env', [
    `Working folder: ${directory}`,
    `Platform: ${process.platform}`,
    `Today: ${new Date().toLocaleDateString('en-CA')}`,
  ]);

const tagged = (tag: string, lines: readonly string[]) => [`<${tag}>`, ...lines, `</${tag}>`].join('\n');
