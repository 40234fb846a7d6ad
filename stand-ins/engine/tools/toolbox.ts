import type { PermissionRule } from '../permissions/permission-rule.ts';
import type { EngineTool } from './engine-tool.ts';

export interface Toolbox {
  /** What the model is offered under these rules in this folder, plugins and tool servers included. */
  offered(turn: { readonly directory: string; readonly rules: readonly PermissionRule[] }): readonly EngineTool[];
}
