/*
 * Gives the status changes of a task that runs a single time. Each function leaves the task it
 * gets untouched and returns a changed copy, or the same object when nothing changes; tooLate
 * returns null while the run may still start.
 */
import type { ScheduledTask } from '../scheduled-task.ts';
import { DAY_MS } from '../task-limits.ts';
import { latenessOf } from './next-run.ts';
import { MISSED_REASONS } from './run-reasons.ts';
import { missedRun, runAfter, type TaskTransitions } from './task-transitions.ts';

const ONCE_LATE_LIMIT_MS = DAY_MS;

/** Runs once. "Done" and "missed" end it, and it leaves the list; "failed" stays until somebody removes it. */
export const oneTimeTask: TaskTransitions = {
  resting: 'running',
  tooLate(task, now, openedAt) {
    const lateness = latenessOf(task, now);
    if (lateness <= ONCE_LATE_LIMIT_MS) return null;
    // Subtracting the lateness gives back the moment the run was due. Due on Monday and opened on
    // Wednesday, the app was closed; due after the opening, the computer slept.
    return missed(task, now - lateness < openedAt ? MISSED_REASONS.closed : MISSED_REASONS.asleep, now);
  },
  started: (task, lastRun, isAsking) => ({
    ...task,
    status: isAsking ? 'awaiting-permission' : 'running',
    nextRunAt: null,
    lastRun,
  }),
  needsConsent: (task, lastRun) => ({ ...task, status: 'awaiting-permission', nextRunAt: null, lastRun }),
  refused: (task, lastRun) => ({ ...task, status: 'failed', nextRunAt: null, lastRun }),
  ended(task, how, now) {
    // A late word of an end can't overwrite a result: a task that was cut off stays "failed".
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
  caughtUp: (task, reason, now) => (latenessOf(task, now) > ONCE_LATE_LIMIT_MS ? missed(task, reason, now) : task),
};

function missed(task: ScheduledTask, reason: string, now: number): ScheduledTask {
  return { ...task, status: 'missed', nextRunAt: null, lastRun: missedRun(now, reason) };
}
