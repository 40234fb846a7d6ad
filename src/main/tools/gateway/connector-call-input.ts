import { asJsonObject, isJsonObject, type JsonObject } from '../../../contract/json-object.ts';
import type { ConnectorCall, EngineConnectorTool } from '../../../shared/connector-call.ts';

/** States of a tool call in which its input is complete. */
const WRITTEN_STATES: ReadonlySet<unknown> = new Set(['running', 'completed', 'error']);

/** The input of one tool call, as far as the chat's messages hold it already. */
export function argumentsOfCall(
  messages: readonly unknown[],
  engineTool: string,
  messageID: string,
  callID: string,
): JsonObject | null {
  for (const message of messages) {
    const { parts } = asJsonObject(message);
    for (const part of Array.isArray(parts) ? parts.map(asJsonObject) : []) {
      if (part.tool !== engineTool || part.callID !== callID || part.messageID !== messageID) continue;
      const { status, input } = asJsonObject(part.state);
      if (WRITTEN_STATES.has(status)) return isJsonObject(input) ? input : null;
    }
  }
  return null;
}

/** Null when the input of the general tool names no call. */
export function connectorCallOf(tool: EngineConnectorTool, input: JsonObject): ConnectorCall | null {
  if (tool.via === 'direct') return { name: tool.name, arguments: input };
  const { name, arguments: given = {} } = input;
  return typeof name === 'string' && name !== '' && isJsonObject(given) ? { name, arguments: given } : null;
}
