import { GATEWAY_PREFIX } from '../contract/tool-names.ts';

export interface ConnectorToolName {
  readonly slug: string;
  readonly tool: string;
}

/** A slug holds no dash, so the first one ends it. */
export function connectorToolOf(toolName: string): ConnectorToolName | null {
  const name = toolName.startsWith(GATEWAY_PREFIX) ? toolName.slice(GATEWAY_PREFIX.length) : toolName;
  const dash = name.indexOf('-');
  return dash > 0 ? { slug: name.slice(0, dash), tool: name.slice(dash + 1) } : null;
}
