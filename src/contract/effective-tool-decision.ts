import type { ConnectorToolGroup, ToolDecision } from './connectors.ts';

// Apart from the schemas, which the interface page does without.

function defaultToolDecision(group: ConnectorToolGroup): ToolDecision {
  return group === 'read' ? 'allow' : 'ask';
}

/** What holds for a connector's tool, by what the person and the administrator have decided. */
export function effectiveToolDecision(
  stored: ToolDecision | null | undefined,
  group: ConnectorToolGroup,
  alwaysAsk: boolean,
): ToolDecision {
  const decision = stored ?? defaultToolDecision(group);
  return decision === 'allow' && alwaysAsk ? 'ask' : decision;
}
