/*
 * Finds the words in which a tool call is told to the person. A table keyed by exact tool name is
 * asked first, then the connectors' wording, and last a general phrase that just names the tool,
 * so every call gets some wording.
 */
import { GATEWAY_PREFIX, HUB_PREFIX } from '../../../contract/tool-names.ts';
import type { ToolWording, WordingContext } from './tool-wording.ts';
import { APPLICATION_TOOLS } from './wording/application-tools.ts';
import { BROWSER_TOOLS } from './wording/browser-tools.ts';
import { describeConnectorTool } from './wording/connector-tool.ts';
import type { DescribedCall } from './wording/described-call.ts';
import { ENGINE_TOOLS } from './wording/engine-tools.ts';
import { OFFICE_TOOLS } from './wording/office-tools.ts';
import { facts, phrased } from './wording/phrases.ts';
import { spelled } from './wording/spoken-names.ts';

/**
 * When two groups share a name, the one spread later wins. A Map finds no inherited keys, which a
 * plain object would for a name like "constructor".
 */
const TOOLS = new Map(Object.entries({ ...ENGINE_TOOLS, ...APPLICATION_TOOLS, ...OFFICE_TOOLS, ...BROWSER_TOOLS }));

/** How a tool call is told to the person. */
export function describeTool(
  toolName: string,
  args: DescribedCall['args'],
  context: WordingContext,
  site: string | null = null,
  result?: string,
): ToolWording {
  const call = { args, context, site, result };
  // A wording that returns null or undefined also falls through to the next source.
  return TOOLS.get(toolName)?.(call) ?? describeConnectorTool(toolName, call) ?? describeOtherTool(toolName);
}

/** Whether a tool acts in the chat's browser. */
export const hasBrowserLabel = (toolName: string) => Object.hasOwn(BROWSER_TOOLS, toolName);

function describeOtherTool(toolName: string): ToolWording {
  // The gateway prefix is taken off first, so the hub prefix is found only at the start of what
  // remains.
  const name = spelled(withoutPrefix(withoutPrefix(toolName, GATEWAY_PREFIX), HUB_PREFIX));
  return {
    ...phrased(['Использую инструмент', 'Использовал инструмент'], name),
    object: null,
    tally: null,
    facts: facts(['Инструмент', name]),
  };
}

const withoutPrefix = (name: string, prefix: string) => (name.startsWith(prefix) ? name.slice(prefix.length) : name);
