import { useCallback, useState } from 'react';
import type { ConnectorToolGroup } from '../../../contract/connectors.ts';
import { toast } from '../../kit/toast-store.ts';
import { callAdmin, lateFailure, mayBeDone } from '../../organisation/call-admin.ts';
import { useShown } from '../../state/use-shown.ts';
import { applyWords, failuresInShort, GROUPS_CONFIRMED, progressWords } from '../../wording/tool-approval.ts';
import type { ConnectorToolRecord } from '../connector-records.ts';
import { applyApproval } from './apply-approval.ts';

export interface ApprovalPlan {
  readonly tools: readonly ConnectorToolRecord[];
  readonly approve: boolean;
}

interface Outcome {
  readonly tone: 'ok' | 'error';
  /** Null where the list itself shows it. */
  readonly words: string | null;
  /** For whoever has gone on elsewhere. */
  readonly failure: string | null;
  /** The chats may have other tools now. */
  readonly applied: boolean;
}

interface ToolChanges {
  /** A change is on its way: no other can begin. */
  readonly busy: boolean;
  readonly progress: string | null;
  /** What came of the latest change. */
  readonly notice: Outcome | null;
  /** A tool as it will be when its change of group is done. */
  readonly regrouped: ConnectorToolRecord | null;
  readonly apply: (plan: ApprovalPlan) => Promise<void>;
  readonly regroup: (tool: ConnectorToolRecord, group: ConnectorToolGroup) => Promise<void>;
  readonly confirmGroups: () => Promise<void>;
}

/** What an administrator does to a connector's tools. It goes on when their list is closed; a toast tells what failed. */
export function useToolChanges(connectorId: string, reread: () => Promise<void>, onApplied: () => void): ToolChanges {
  const [busy, setBusy] = useState(false);
  const [progress, setProgress] = useState<string | null>(null);
  const [notice, setNotice] = useState<Outcome | null>(null);
  const [regrouped, setRegrouped] = useState<ConnectorToolRecord | null>(null);
  const shown = useShown();

  const perform = useCallback(
    async (change: () => Promise<Outcome>) => {
      setBusy(true);
      setNotice(null);
      const outcome = await change();
      setProgress(null);
      setNotice(outcome);
      if (shown.current) await reread();
      else if (outcome.failure !== null) toast({ variant: 'destructive', title: outcome.failure });
      setBusy(false);
      if (outcome.applied) onApplied();
    },
    [reread, onApplied, shown],
  );

  /** One request. */
  const request = useCallback(
    (done: string | null, ...call: Parameters<typeof callAdmin>) =>
      perform(async () => {
        const result = await callAdmin(...call);
        const applied = mayBeDone(result);
        if (result.ok) return { tone: 'ok', words: done, failure: null, applied };
        return { tone: 'error', words: result.message, failure: lateFailure(result), applied };
      }),
    [perform],
  );

  const regroup = useCallback(
    async (tool: ConnectorToolRecord, group: ConnectorToolGroup) => {
      const { id: toolId, contentHash } = tool;
      setRegrouped({ ...tool, group });
      await request(null, 'connectorToolPatch', { params: { id: connectorId, toolId }, body: { group, contentHash } });
      setRegrouped(null);
    },
    [connectorId, request],
  );

  return {
    ...{ busy, progress, notice, regrouped, regroup },
    confirmGroups: () => request(GROUPS_CONFIRMED, 'connectorToolsConfirmGroups', { params: { id: connectorId } }),
    apply: ({ tools, approve }) =>
      perform(async () => {
        const tell = (finished: number) => setProgress(progressWords(finished, tools.length, approve));
        tell(0);
        const { applied, ...outcome } = await applyApproval(connectorId, tools, approve, tell);
        const failure = failuresInShort(outcome);
        return { tone: failure === null ? 'ok' : 'error', words: applyWords(outcome, approve), failure, applied };
      }),
  };
}
