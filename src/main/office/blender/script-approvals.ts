import { createHash } from 'node:crypto';

const APPROVAL_MS = 600_000;

/** The Blender scripts that the person has approved: each runs once, soon, and in the very text that was read. */
export interface ScriptApprovals {
  grant(script: string): void;
  revoke(script: string): void;
  /** Uses the approval up. */
  take(script: string): boolean;
  /** Blender could not take the script: the approval holds for the next attempt. */
  keep(script: string): void;
  isKept(script: string): boolean;
}

export function createScriptApprovals(now: () => number = Date.now): ScriptApprovals {
  const approvals = new Map<string, { readonly until: number; readonly isKept: boolean }>();
  const digest = (script: string) => createHash('sha256').update(script).digest('hex');
  const valid = (key: string) => {
    const approval = approvals.get(key);
    return approval && now() < approval.until ? approval : null;
  };
  return {
    grant: (script) => void approvals.set(digest(script), { until: now() + APPROVAL_MS, isKept: false }),
    revoke: (script) => void approvals.delete(digest(script)),
    take(script) {
      const key = digest(script);
      const isApproved = valid(key) !== null;
      approvals.delete(key);
      return isApproved;
    },
    keep(script) {
      const key = digest(script);
      const approval = valid(key);
      if (approval) approvals.set(key, { ...approval, isKept: true });
    },
    isKept: (script) => valid(digest(script))?.isKept === true,
  };
}
