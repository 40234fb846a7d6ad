/*
 * Works out what the permissions panel shows: the tools of a group, the decision in force for a
 * tool or a whole group, and the matches of a search.
 */
import type { ConnectorToolGroup, ToolDecision } from '../../../contract/connectors.ts';
import { effectiveToolDecision } from '../../../contract/effective-tool-decision.ts';
import type { ConnectorTool } from '../connector-list.ts';
import { type ToolDecisions, toolKey } from '../tool-decisions.ts';

export const GROUP_HINTS = {
  read: 'Только смотрит данные — по умолчанию без вопросов',
  write: 'Меняет данные — по умолчанию спрашивает',
  destructive: 'Удаляет или публикует — по умолчанию спрашивает',
} satisfies Record<ConnectorToolGroup, string>;

export const toolsOfGroup = (tools: readonly ConnectorTool[], group: ConnectorToolGroup) =>
  tools.filter((tool) => tool.group === group);

/** What holds for a tool's next call. */
export function decisionOfTool(
  connectorId: string,
  { name, group, alwaysAsk }: ConnectorTool,
  decisions: ToolDecisions,
): ToolDecision {
  // A tool without a decision of its own passes undefined here, which leaves the group and
  // `alwaysAsk` to decide.
  return effectiveToolDecision(decisions.get(toolKey(connectorId, name)), group, alwaysAsk);
}

export function groupDecision(
  connectorId: string,
  tools: readonly ConnectorTool[],
  decisions: ToolDecisions,
): ToolDecision | 'mixed' {
  // The set folds equal decisions into one: allow, allow gives one entry, while allow, ask gives
  // two and so `mixed`.
  const [only, ...others] = new Set(tools.map((tool) => decisionOfTool(connectorId, tool, decisions)));
  // Without tools there is no first entry, and the answer is `mixed` too.
  return only && others.length === 0 ? only : 'mixed';
}

export const matchesQuery = ({ name, description }: ConnectorTool, query: string) =>
  `${name} ${description ?? ''}`.toLowerCase().includes(query.trim().toLowerCase());
