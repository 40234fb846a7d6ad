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
  const expiries = new Map<string, number>();
  const kept = new Set<string>();
  const digest = (script: string) => createHash('sha256').update(script).digest('hex');
  const holds = (key: string) => now() < (expiries.get(key) ?? 0);
  const forget = (key: string) => {
    expiries.delete(key);
    kept.delete(key);
  };
  return {
    grant: (script) => void expiries.set(digest(script), now() + APPROVAL_MS),
    revoke: (script) => void forget(digest(script)),
    take(script) {
      const key = digest(script);
      const isApproved = holds(key);
      forget(key);
      return isApproved;
    },
    keep: (script) => void kept.add(digest(script)),
    isKept: (script) => kept.has(digest(script)) && holds(digest(script)),
  };
}
