import { latenessOf } from '../../schedule/next-run.ts';
import type { ScheduledTask } from '../../scheduled-task.ts';
import type { SchedulerCore } from '../scheduler-state.ts';

/** For a start that was put off. */
export const RETRY_MS = 15_000;
/** A timer can't run longer; what lies further ahead is waited for in pieces. */
const MAX_TIMER_MS = 2 ** 31 - 1;

/** Whether a run of the task may start when its moment comes. */
export function isFireable({ state }: SchedulerCore, { id, status }: ScheduledTask): boolean {
  return status === 'active' || (status === 'awaiting-permission' && state.consentWaits.has(id));
}

/** Has the task looked at after the delay, or at its expiry if that comes first. */
export function arm(core: SchedulerCore, task: ScheduledTask, delayMs: number): void {
  if (core.state.phase !== 'open' || !isFireable(core, task)) return;
  clearTimer(core, task.id);
  const now = core.clock.now();
  const untilExpiry = task.expiresAt === null ? Number.POSITIVE_INFINITY : Math.max(task.expiresAt - now, 0);
  waitUntil(core, task.id, now + Math.min(delayMs, untilExpiry));
}

export function armForNextRun(core: SchedulerCore, task: ScheduledTask): void {
  arm(core, task, Math.max(-latenessOf(task, core.clock.now()), 0));
}

export function clearTimer({ state, clock }: SchedulerCore, id: string): void {
  clock.clearTimeout(state.timers.get(id));
  state.timers.delete(id);
}

function waitUntil(core: SchedulerCore, id: string, target: number): void {
  const { state, clock } = core;
  const ring = () => {
    state.timers.delete(id);
    // Also after the clock was set back.
    if (clock.now() < target) waitUntil(core, id, target);
    else core.fire(id);
  };
  state.timers.set(id, clock.setTimeout(ring, Math.min(target - clock.now(), MAX_TIMER_MS)));
}
