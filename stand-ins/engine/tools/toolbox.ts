import type { EngineConfiguration } from '../configuration/engine-configuration.ts';
import { isSwitchedOff, type PermissionRule } from '../permissions/permission-rules.ts';
import type { Plugins } from '../plugins/plugin-hooks.ts';
import type { ToolServers } from '../tool-servers/tool-servers.ts';
import { editTool, writeTool } from './edit-files.ts';
import type { EngineTool } from './engine-tool.ts';
import { practiceRequests } from './practice-requests.ts';
import { type QuestionDesk, questionTool } from './question-desk.ts';
import { readTool } from './read-file.ts';
import { globTool, grepTool, listTool } from './search-files.ts';
import { skillTool } from './skill.ts';
import { todowriteTool } from './todowrite.ts';
import { webfetchTool, websearchTool } from './web.ts';

export interface Toolbox {
  /** What the model is offered under these rules, plugins and tool servers included. */
  offered(rules: readonly PermissionRule[]): readonly EngineTool[];
}

interface ToolboxDeps {
  readonly configuration: EngineConfiguration;
  readonly questions: QuestionDesk;
  readonly plugins: Pick<Plugins, 'tools'>;
  readonly toolServers: Pick<ToolServers, 'tools'>;
  /** Tools that need the engine's turns. */
  readonly own: readonly EngineTool[];
}

/** There is no shell among them, whatever a configuration says. */
export function createToolbox({ configuration, questions, plugins, toolServers, own }: ToolboxDeps): Toolbox {
  const files = [readTool, writeTool, editTool, listTool, globTool, grepTool];
  const others = [webfetchTool, websearchTool, todowriteTool, questionTool(questions), skillTool(configuration)];
  const fixed = [...files, ...others, ...own, ...plugins.tools];
  return {
    offered(rules) {
      const real = [...fixed, ...toolServers.tools()];
      // A tool server may bring the tool itself.
      const practice = practiceRequests.filter(({ id }) => !real.some((tool) => tool.id === id));
      return [...real, ...practice].filter(({ id }) => !isSwitchedOff(rules, id));
    },
  };
}
