import { createContext } from 'react';
import type { ToolDecision, ToolDecisionInput } from '../../contract/connectors.ts';
import { asJsonObject } from '../../contract/json-object.ts';
import { firstText } from '../../shared/first-text.ts';
import { type AdminResult, callAdmin, mayBeDone } from '../organisation/call-admin.ts';
import { bridge } from '../page-bridge.ts';
import { createObservable, type Observable } from '../state/observable.ts';

/** By connector and tool. */
export type ToolDecisions = ReadonlyMap<string, ToolDecision>;

const DECISIONS = ['allow', 'ask', 'block'] as const satisfies readonly ToolDecision[];

export const toolKey = (connectorId: string, tool: string) => `${connectorId}\0${tool}`;

interface KnownDecisions {
  /** Null until they could be read once. */
  readonly decisions: ToolDecisions | null;
  /** The latest reading failed. What was known before it stays. */
  readonly isStale: boolean;
}

/** What the person has decided about the tools of their connectors. */
export interface ToolDecisionList extends Observable<KnownDecisions> {
  /** Never fails otherwise than by what is then known. */
  reread(): Promise<void>;
  /** Has the server keep a decision about one tool, or about a whole group: one after another, so that the last holds. */
  decide(connectorId: string, decision: ToolDecisionInput): Promise<AdminResult>;
}

export function createToolDecisionList(): ToolDecisionList {
  const list = createObservable<KnownDecisions>({ decisions: null, isStale: false });
  let changes = 0;
  async function reread(): Promise<void> {
    changes += 1;
    const mine = changes;
    const reply = await bridge()
      .api.request('toolDecisions')
      .catch(() => null);
    if (mine !== changes) return;
    const decisions = reply?.outcome === 'response' && reply.status === 200 ? readToolDecisions(reply.body) : null;
    list.set(decisions ? { decisions, isStale: false } : { isStale: true });
  }
  async function keep(connectorId: string, decision: ToolDecisionInput): Promise<AdminResult> {
    const result = await callAdmin('connectorToolDecisionPut', { params: { id: connectorId }, body: decision });
    const known = list.state.decisions;
    const changed = result.ok ? readToolDecisions(result.value) : null;
    if (known && changed) {
      // A list that was asked for before doesn't know of it.
      changes += 1;
      list.set({ decisions: new Map([...known, ...changed]) });
    } else if (mayBeDone(result)) {
      await reread();
      const { decisions, isStale } = list.state;
      const isKept = 'tool' in decision && decisions?.get(toolKey(connectorId, decision.tool)) === decision.decision;
      if (isKept && !isStale) return { ok: true, value: null, status: 200 };
    }
    return result;
  }
  let latest: Promise<unknown> = Promise.resolve();
  return Object.assign(list, {
    reread,
    decide(connectorId: string, decision: ToolDecisionInput) {
      const kept = latest.then(() => keep(connectorId, decision));
      latest = kept;
      return kept;
    },
  });
}

/** The one list of the window: what is decided in the settings holds for the agent's next call. */
export const ToolDecisionsContext = createContext(createToolDecisionList());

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
