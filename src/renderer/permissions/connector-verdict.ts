import { effectiveToolDecision } from '../../contract/effective-tool-decision.ts';
import type { ConnectorView } from '../connectors/connector-list.ts';
import { type ToolDecisions, toolKey } from '../connectors/tool-decisions.ts';
import type { ConnectorVerdict } from './permission-request.ts';

export interface ConnectorKnowledge {
  readonly connectors: readonly Pick<ConnectorView, 'id' | 'slug' | 'name' | 'tools'>[];
  /** Null while they can't be read. */
  readonly decisions: ToolDecisions | null;
}

export const NO_CONNECTORS: ConnectorKnowledge = { connectors: [], decisions: new Map() };

/** The engine cuts long names, and ends them with a mark of eight digits. */
const SHORTENED = /^(.*)-[\da-f]{8}$/s;

/** What is known of the tool that a call names. A tool that nobody knows may change data. */
export function connectorVerdict(name: string, { connectors, decisions }: ConnectorKnowledge): ConnectorVerdict {
  const dash = name.indexOf('-');
  const slug = dash > 0 ? name.slice(0, dash) : name;
  const rest = dash > 0 ? name.slice(dash + 1) : '';
  const connector = connectors.find((known) => known.slug === slug);
  const tool = connector?.tools.find((known) => known.name === rest) ?? shortenedTool(connector?.tools ?? [], rest);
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

function shortenedTool(tools: ConnectorView['tools'], name: string) {
  const stem = SHORTENED.exec(name)?.[1];
  const candidates = stem === undefined ? [] : tools.filter((tool) => tool.name.startsWith(stem));
  return candidates.length === 1 ? candidates[0] : undefined;
}
