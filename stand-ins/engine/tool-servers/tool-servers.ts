import type { EngineTool } from '../tools/engine-tool.ts';

/** The remote tool servers of the configuration. Each of their tools is named `<server>_<tool>`. */
export interface ToolServers {
  /** What they offer now; a server that can't be reached offers nothing. */
  tools(): readonly EngineTool[];
  /** What each server says about itself, for the model. */
  instructions(): readonly { readonly server: string; readonly text: string }[];
  /** Connects a server anew and reads its list again; false for a name that the configuration lacks. */
  connect(server: string): Promise<boolean>;
  dispose(): Promise<void>;
}
