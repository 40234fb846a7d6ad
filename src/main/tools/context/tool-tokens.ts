import { isJsonObject } from '../../../contract/json-object.ts';
import { CALL_TOOL_NAME, SEARCH_TOOLS_NAME } from '../../../contract/tool-names.ts';
import type { NamedTokens } from '../../../shared/context-breakdown.ts';
import { contextTokens } from '../plugin/context/context-tokens.ts';

/** The gateway's own tools, which belong to no connector. */
const GATEWAY_SERVICE_TOOLS: ReadonlySet<string> = new Set([SEARCH_TOOLS_NAME, CALL_TOOL_NAME]);
const SEARCH_TOOLS_PART = 'orvanta:search';
/** Ends the connector's part of a tool's name. */
const SLUG_END = '-';

/** What the model reads of a tool, or null for what is none. */
export function toolTokens(tool: unknown): NamedTokens | null {
  if (!isJsonObject(tool) || typeof tool.name !== 'string' || tool.name === '') return null;
  return { name: tool.name, tokens: contextTokens(JSON.stringify(tool)) };
}

/** One row a connector, in the order of their first tools. */
export function byConnector(tools: readonly unknown[]): readonly NamedTokens[] {
  const rows = new Map<string, number>();
  for (const tool of tools) {
    const sized = toolTokens(tool);
    if (!sized) continue;
    const connector = GATEWAY_SERVICE_TOOLS.has(sized.name) ? SEARCH_TOOLS_PART : sized.name.split(SLUG_END, 1)[0]!;
    rows.set(connector, (rows.get(connector) ?? 0) + sized.tokens);
  }
  return Array.from(rows, ([name, tokens]) => ({ name, tokens }));
}
