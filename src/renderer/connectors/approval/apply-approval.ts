import { callAdmin, mayBeDone } from '../../organisation/call-admin.ts';
import { SESSION_GONE } from '../../wording/catalogue-refusals.ts';
import type { ApprovalOutcome } from '../../wording/tool-approval.ts';
import type { ConnectorToolRecord } from '../connector-records.ts';

/** One after another, each for what it says now; those that fail hold nobody up. */
export async function applyApproval(
  connectorId: string,
  tools: readonly ConnectorToolRecord[],
  approve: boolean,
  onStep: (finished: number) => void,
): Promise<ApprovalOutcome & { readonly applied: boolean }> {
  const failures: { readonly name: string; readonly message: string }[] = [];
  let done = 0;
  let applied = false;
  for (const [index, { id, name, contentHash }] of tools.entries()) {
    const result = await callAdmin('connectorToolPatch', {
      params: { id: connectorId, toolId: id },
      body: approve ? { approved: true, contentHash } : { approved: false },
    });
    applied ||= mayBeDone(result);
    if (result.ok) done += 1;
    else failures.push({ name, message: result.message });
    // Whoever signs in next must not go on with it.
    if (!result.ok && result.message === SESSION_GONE) break;
    onStep(index + 1);
  }
  return { done, failures, applied };
}
