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
  const judged = called.map(({ name: toolName, group, alwaysAsk }) => {
    const stored = connector && decisions?.get(toolKey(connector.id, toolName));
    return effectiveToolDecision(stored, group, alwaysAsk);
  });
  return {
    connectorId: connector && tool ? connector.id : null,
    connectorName: connector?.name ?? slug,
    tool: tool?.name ?? rest,
    group: strictest(
      called.map(({ group }) => group),
      ['destructive', 'write', 'read'],
      'write',
    ),
    alwaysAsk: called.some(({ alwaysAsk }) => alwaysAsk),
    // The person may have forbidden it.
    decision: decisions ? strictest(judged, ['block', 'ask', 'allow'], 'ask') : 'ask',
  };
}

/** Of what holds for each tool that may be meant. */
const strictest = <Value>(values: readonly Value[], order: readonly Value[], unknown: Value): Value =>
  order.find((value) => values.includes(value)) ?? unknown;

/** Whether no connector of the list has such a tool. */
export function isMissingTool(name: string, { connectors }: ConnectorKnowledge): boolean {
  const { slug, rest } = partsOf(name);
  const connector = connectors.find((known) => known.slug === slug);
  return !connector || toolsCalled(connector, rest).length === 0;
}

function partsOf(name: string) {
  const dash = name.indexOf('-');
  return dash > 0 ? { slug: name.slice(0, dash), rest: name.slice(dash + 1) } : { slug: name, rest: '' };
}

/** Not every sign of a tool's name can stand in what the engine calls it. */
const engineSpelling = (name: string) => name.replace(/[^\w-]/g, '_');

/** More than one when the engine's spelling leaves open which is meant. */
function toolsCalled({ tools }: Pick<ConnectorView, 'tools'>, name: string): readonly ConnectorTool[] {
  const exact = tools.find((tool) => tool.name === name);
  if (exact) return [exact];
  const alike = tools.filter((tool) => engineSpelling(tool.name) === name);
  const stem = SHORTENED.exec(name)?.[1];
  if (alike.length > 0 || stem === undefined) return alike;
  return tools.filter((tool) => engineSpelling(tool.name).startsWith(stem));
}
