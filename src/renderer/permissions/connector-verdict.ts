import { effectiveToolDecision } from '../../contract/effective-tool-decision.ts';
import type { ConnectorTool, ConnectorView } from '../connectors/connector-list.ts';
import { type ToolDecisions, toolKey } from '../connectors/tool-decisions.ts';
import type { ConnectorVerdict } from './permission-request.ts';

export interface ConnectorKnowledge {
  readonly connectors: readonly Pick<ConnectorView, 'id' | 'slug' | 'name' | 'tools'>[];
  /** Null while they can't be read. */
  readonly decisions: ToolDecisions | null;
  /** They were read after the agent had asked, so that a tool that isn't among them isn't the person's. */
  readonly isCurrent?: boolean;
}

export const NO_CONNECTORS: ConnectorKnowledge = { connectors: [], decisions: new Map() };

/** The engine cuts long names, and ends them with a mark of eight digits. */
const SHORTENED = /^(.*)-[\da-f]{8}$/s;

/** What is known of the tool that a call names. A tool that nobody knows may change data. */
export function connectorVerdict(name: string, { connectors, decisions }: ConnectorKnowledge): ConnectorVerdict {
  const { slug, rest } = partsOf(name);
  const connector = connectors.find((known) => known.slug === slug);
  const called = connector ? toolsCalled(connector, rest) : [];
  const tool = called.length === 1 ? called[0] : undefined;
  const group = tool?.group ?? 'write';
  const alwaysAsk = tool?.alwaysAsk ?? false;
  const stored = connector && tool && decisions?.get(toolKey(connector.id, tool.name));
  return {
    connectorId: connector && tool ? connector.id : null,
    connectorName: connector?.name ?? slug,
    tool: tool?.name ?? rest,
    group,
    alwaysAsk,
    // The person may have forbidden it.
    decision: decisions ? effectiveToolDecision(stored, group, alwaysAsk) : 'ask',
  };
}

/** Whether no connector of the list has such a tool. */
export function isMissingTool(name: string, { connectors }: ConnectorKnowledge): boolean {
  const { slug, rest } = partsOf(name);
  const connector = connectors.find((known) => known.slug === slug);
  // Not every sign of a tool's name can stand in what the engine calls it.
  const isSpelledAlike = (tool: ConnectorTool) => tool.name.replace(/[^\w-]/g, '_') === rest;
  return !connector || (toolsCalled(connector, rest).length === 0 && !connector.tools.some(isSpelledAlike));
}

function partsOf(name: string) {
  const dash = name.indexOf('-');
  return dash > 0 ? { slug: name.slice(0, dash), rest: name.slice(dash + 1) } : { slug: name, rest: '' };
}

/** More than one when the name was shortened, and too much so. */
function toolsCalled({ tools }: Pick<ConnectorView, 'tools'>, name: string): readonly ConnectorTool[] {
  const exact = tools.find((tool) => tool.name === name);
  if (exact) return [exact];
  const stem = SHORTENED.exec(name)?.[1];
  return stem === undefined ? [] : tools.filter((tool) => tool.name.startsWith(stem));
}
