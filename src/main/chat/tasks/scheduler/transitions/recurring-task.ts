import { isPutOff, LATE_MS, latenessOf, nextRunOf } from '../../schedule/next-run.ts';
import type { ScheduledTask } from '../../scheduled-task.ts';
import { MISSED_REASONS, missedRun, runAfter } from './run-outcomes.ts';
import type { TaskTransitions } from './task-transitions.ts';

/** Runs until it expires. Its runs show only in its last one: it is "active" again as soon as one has started. */
export const recurringTask: TaskTransitions = {
  resting: 'active',
  due: (task, now) => unlessTooLate(task, MISSED_REASONS.asleep, now),
  started: (task, lastRun, isAsking) =>
    movedOn({ ...task, status: isAsking ? 'awaiting-permission' : 'active', lastRun }, lastRun.at),
  needsConsent: (task, lastRun) => ({ ...task, status: 'awaiting-permission', lastRun }),
  refused: (task, lastRun) => movedOn({ ...task, lastRun }, lastRun.at),
  answered,
  ended(task, how, now) {
    const wasAsking = task.status === 'awaiting-permission';
    if (!wasAsking && (task.status !== 'active' || how === 'lost')) return task;
    const rested = wasAsking ? answered(task, now) : task;
    const lastRun = runAfter(rested, how, now);
    if (how === 'lost') return movedOn({ ...rested, lastRun }, now);
    if (lastRun === rested.lastRun) return rested;
    // The next run may have waited for this one. Its record gives way, so it is due from now on, not late.
    return { ...rested, lastRun, nextRunAt: isPutOff(rested) ? now : rested.nextRunAt };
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

/** Nothing ran while the person was asked. */
function answered(task: ScheduledTask, now: number): ScheduledTask {
  return unlessTooLate({ ...task, status: 'active' }, MISSED_REASONS.asking, now);
}

function unlessTooLate(task: ScheduledTask, reason: string, now: number): ScheduledTask {
  if (latenessOf(task, now) <= LATE_MS || isPutOff(task)) return task;
  return movedOn({ ...task, lastRun: missedRun(now, reason) }, now);
}

/** Without a next run the task has come to its end, whatever its expiry says. */
function movedOn(task: ScheduledTask, now: number): ScheduledTask {
  const nextRunAt = nextRunOf(task, now);
  return nextRunAt === null ? expired(task) : { ...task, nextRunAt };
}

export function expired(task: ScheduledTask): ScheduledTask {
  return { ...task, status: 'expired', nextRunAt: null, pausedFor: undefined };
}
