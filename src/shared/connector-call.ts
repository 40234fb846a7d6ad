import type { JsonObject } from '../contract/json-object.ts';
import { CALL_TOOL_NAME, GATEWAY_PREFIX, SEARCH_TOOLS_NAME } from '../contract/tool-names.ts';

/** Where the metadata of a permission question hold the connector call that it is about. */
export const CONNECTOR_CALL_METADATA = 'connectorCall';

export interface ConnectorCall {
  /** As the connector names the tool. */
  readonly name: string;
  readonly arguments: JsonObject;
  /** What the call will send couldn't be found out. */
  readonly argumentsMissing?: true;
}

/** A connector's tool is called by its own name, or through the tool that calls any other by name. */
export type EngineConnectorTool = { readonly via: 'call_tool' } | { readonly via: 'direct'; readonly name: string };

/** The connector tool that a permission is named after, or null when it is about something else. */
export function engineConnectorTool(permission: string): EngineConnectorTool | null {
  if (!permission.startsWith(GATEWAY_PREFIX)) return null;
  const name = permission.slice(GATEWAY_PREFIX.length);
  if (name === '' || name === SEARCH_TOOLS_NAME) return null;
  return name === CALL_TOOL_NAME ? { via: 'call_tool' } : { via: 'direct', name };
}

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
