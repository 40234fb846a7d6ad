import type { PermissionRule } from '../permissions/permission-rule.ts';
import type { EngineTool } from './engine-tool.ts';

export interface Toolbox {
  /** What the model is offered under these rules, plugins and tool servers included. */
  offered(rules: readonly PermissionRule[]): readonly EngineTool[];
}
