/*
 * Gives the record that follows each event in the life of a task with a single run. No transition
 * writes to the task it was given: it returns a copy, or the same object when nothing changes. A
 * start, a refusal or a cut-off clears `nextRunAt`, so `ended` needn't touch it.
 */
import { latenessOf } from '../../schedule/next-run.ts';
import type { ScheduledTask } from '../../scheduled-task.ts';
import { DAY_MS } from '../../task-limits.ts';
import { MISSED_REASONS, missedRun, runAfter } from './run-outcomes.ts';
import type { TaskTransitions } from './task-transitions.ts';

/**
 * A run that is exactly a day late still goes ahead.
 */
const ONCE_LATE_LIMIT_MS = DAY_MS;

/** Runs once. "Done" and "missed" end it, and it leaves the list; "failed" stays until somebody removes it. */
export const oneTimeTask: TaskTransitions = {
  resting: 'running',
  due(task, now, openedAt) {
    // Now less the lateness is the moment the run was due. Due on Monday at 10:00 with the app
    // opened on Wednesday at 9:00, it fell before `openedAt`, so the app was closed.
    const wasClosed = now - latenessOf(task, now) < openedAt;
    return unlessTooLate(task, wasClosed ? MISSED_REASONS.closed : MISSED_REASONS.asleep, now);
  },
  started: (task, lastRun, isAsking) => ({
    ...task,
    status: isAsking ? 'awaiting-permission' : 'running',
    nextRunAt: null,
    lastRun,
  }),
  needsConsent: (task, lastRun) => ({ ...task, status: 'awaiting-permission', nextRunAt: null, lastRun }),
  refused: (task, lastRun) => ({ ...task, status: 'failed', nextRunAt: null, lastRun }),
  answered: (task) => ({ ...task, status: 'running' }),
  ended(task, how, now) {
    // An end that arrives after the task is settled must not overwrite its result.
    if (task.status !== 'running' && task.status !== 'awaiting-permission') return task;
    const status = how === 'error' || how === 'lost' ? 'failed' : 'done';
    return { ...task, status, lastRun: runAfter(task, how, now) };
  },
  cutOff: (task, reason, now) => ({
    ...task,
    status: 'failed',
    nextRunAt: null,
    lastRun: { at: now, outcome: 'interrupted', reason },
  }),
  caughtUp: unlessTooLate,
};

function unlessTooLate(task: ScheduledTask, reason: string, now: number): ScheduledTask {
  if (latenessOf(task, now) <= ONCE_LATE_LIMIT_MS) return task;
  return { ...task, status: 'missed', nextRunAt: null, lastRun: missedRun(now, reason) };
}
