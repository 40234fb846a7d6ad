import type { ToolDecision } from '../../contract/connectors.ts';
import { asJsonObject } from '../../contract/json-object.ts';
import { firstText } from '../../shared/first-text.ts';
import { bridge } from '../page-bridge.ts';
import { createObservable, type Observable } from '../state/observable.ts';

/** By connector and tool. */
export type ToolDecisions = ReadonlyMap<string, ToolDecision>;

const DECISIONS = ['allow', 'ask', 'block'] as const satisfies readonly ToolDecision[];

export const toolKey = (connectorId: string, tool: string) => `${connectorId}\0${tool}`;

interface KnownDecisions {
  /** Null until they could be read once. */
  readonly decisions: ToolDecisions | null;
}

/** What the person has decided about the tools of their connectors. */
export interface ToolDecisionList extends Observable<KnownDecisions> {
  reread(): Promise<void>;
  /** Has the server keep that the agent may use the tool unasked; false when it doesn't. */
  allow(connectorId: string, tool: string): Promise<boolean>;
}

export function createToolDecisionList(): ToolDecisionList {
  const list = createObservable<KnownDecisions>({ decisions: null });
  let changes = 0;
  return Object.assign(list, {
    async reread() {
      changes += 1;
      const mine = changes;
      const reply = await bridge().api.request('toolDecisions');
      if (reply.outcome !== 'response' || reply.status !== 200 || mine !== changes) return;
      const decisions = readToolDecisions(reply.body);
      if (decisions) list.set({ decisions });
    },
    async allow(connectorId: string, tool: string) {
      const reply = await bridge().admin.request({
        operation: 'connectorToolDecisionPut',
        params: { id: connectorId },
        body: { tool, decision: 'allow' },
      });
      if (reply.outcome !== 'response' || reply.status !== 200) return false;
      // A list that was asked for before doesn't know of it.
      changes += 1;
      const { decisions } = list.state;
      if (decisions) list.set({ decisions: new Map(decisions).set(toolKey(connectorId, tool), 'allow') });
      return true;
    },
  });
}

/** Null when the server's answer can't be read. */
function readToolDecisions(body: unknown): ToolDecisions | null {
  const { decisions } = asJsonObject(body);
  if (!Array.isArray(decisions)) return null;
  return new Map(
    decisions.map(asJsonObject).flatMap(({ connectorId, tool, decision: given }) => {
      const [id, name] = [firstText(connectorId), firstText(tool)];
      const decision = DECISIONS.find((known) => known === given);
      return id !== null && name !== null && decision ? [[toolKey(id, name), decision] as const] : [];
    }),
  );
}
