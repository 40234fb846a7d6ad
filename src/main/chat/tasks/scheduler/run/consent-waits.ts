import type { ScheduledTask } from '../../scheduled-task.ts';
import { MINUTE_MS } from '../../task-limits.ts';
import type { SchedulerCore } from '../scheduler-state.ts';

// A task whose chat's folder has rules of its own waits until the person agrees to them.

export const CONSENT_RETRY_MS = MINUTE_MS;
const CONSENT_RETRY_MAX_MS = 15 * MINUTE_MS;

export function beginConsentWait(core: SchedulerCore, { id, sessionID }: ScheduledTask): void {
  const { consentWaits } = core.state;
  if (consentWaits.has(id)) return;
  const isFirst = !hasWaiting(core, sessionID);
  consentWaits.set(id, { sessionID, retries: 0 });
  if (isFirst) core.onConsentWaiting?.(sessionID, true);
}

export function endConsentWait(core: SchedulerCore, { id, sessionID }: ScheduledTask): void {
  if (core.state.consentWaits.delete(id) && !hasWaiting(core, sessionID)) core.onConsentWaiting?.(sessionID, false);
}

/** How long until the waiting task tries again; each time longer. */
export function nextConsentDelay({ state }: SchedulerCore, { id, sessionID }: ScheduledTask): number {
  const retries = state.consentWaits.get(id)?.retries ?? 0;
  state.consentWaits.set(id, { sessionID, retries: retries + 1 });
  return Math.min(CONSENT_RETRY_MS * 2 ** retries, CONSENT_RETRY_MAX_MS);
}

function hasWaiting({ state }: SchedulerCore, sessionID: string): boolean {
  return [...state.consentWaits.values()].some((wait) => wait.sessionID === sessionID);
}
