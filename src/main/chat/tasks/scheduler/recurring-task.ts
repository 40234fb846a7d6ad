import type { ScheduledTask } from '../scheduled-task.ts';
import { latenessOf, nextRunOf } from './next-run.ts';
import { MISSED_REASONS } from './run-reasons.ts';
import { expired, LATE_MS, missedRun, runAfter, type TaskTransitions } from './task-transitions.ts';

/** Runs until it expires. Its runs show only in its last one: it is "active" again as soon as one has started. */
export const recurringTask: TaskTransitions = {
  resting: 'active',
  tooLate(task, now) {
    // What was put off is run however late.
    if (latenessOf(task, now) <= LATE_MS || task.lastRun?.outcome === 'deferred') return null;
    return movedOn({ ...task, lastRun: missedRun(now, MISSED_REASONS.asleep) }, now);
  },
  started: (task, lastRun, isAsking) =>
    movedOn({ ...task, status: isAsking ? 'awaiting-permission' : 'active', lastRun }, lastRun.at),
  needsConsent: (task, lastRun) => ({ ...task, status: 'awaiting-permission', lastRun }),
  refused: (task, lastRun) => movedOn({ ...task, lastRun }, lastRun.at),
  ended(task, how, now) {
    if (task.status !== 'active' && task.status !== 'awaiting-permission') return task;
    const lastRun = runAfter(task, how, now);
    if (how === 'lost') return task.status === 'active' ? task : movedOn({ ...task, status: 'active', lastRun }, now);
    return task.status === 'active' && lastRun === task.lastRun ? task : { ...task, status: 'active', lastRun };
  },
  cutOff(task, reason, now) {
    const cut: ScheduledTask = { ...task, lastRun: { at: now, outcome: 'interrupted', reason } };
    return task.status === 'paused' || task.status === 'expired' ? cut : movedOn({ ...cut, status: 'active' }, now);
  },
  caughtUp(task, reason, now) {
    const lateness = latenessOf(task, now);
    if (lateness < 0) return task;
    const isMissed = lateness > LATE_MS && task.lastRun?.outcome !== 'interrupted';
    return movedOn(isMissed ? { ...task, lastRun: missedRun(now, reason) } : task, now);
  },
};

/** Without a next run the task has come to its end, whatever its expiry says. */
function movedOn(task: ScheduledTask, now: number): ScheduledTask {
  const nextRunAt = nextRunOf(task, now);
  return nextRunAt === null ? expired(task) : { ...task, nextRunAt };
}
