import { messageOf } from '../../../../shared/message-of.ts';
import { isLive, type ScheduledTask } from '../scheduled-task.ts';
import { expire, hasExpired, isFinished } from './advance-task.ts';
import { noteMissed } from './missed-notes.ts';
import { beginConsentWait, CONSENT_RETRY_MS, endConsentWait } from './run/consent-waits.ts';
import { arm, armForNextRun, isFireable } from './run/task-timers.ts';
import type { SchedulerCore } from './scheduler-state.ts';
import { recordTasks } from './task-list.ts';
import { oneTimeTask } from './transitions/one-time-task.ts';
import { INTERRUPTED_REASON, MISSED_REASONS, START_UNKNOWN_REASON } from './transitions/run-outcomes.ts';
import { transitionsOf } from './transitions/task-transitions.ts';

// Times in which nothing could run: the application was closed, or the person signed out.

/** Reads the tasks and has them run from now on. False when they can't be read. */
export function openTasks(core: SchedulerCore): boolean {
  const { state, store, clock, logger } = core;
  try {
    state.tasks = store.load();
  } catch (error) {
    logger.error('tasks: the store could not be read; tasks are unavailable', { error: messageOf(error) });
    return false;
  }
  const now = clock.now();
  state.phase = 'open';
  state.openedAt = now;
  changeAll(core, (task) => caughtUp(reconciled(task, now), MISSED_REASONS.closed, now));
  for (const task of state.tasks.filter(isLive)) {
    if (hasExpired(task, now)) expire(core, task);
    else if (task.status !== 'awaiting-permission') armForNextRun(core, task);
    else {
      beginConsentWait(core, task);
      arm(core, task, CONSENT_RETRY_MS);
    }
  }
  return true;
}

/** Runs that have begun are left alone. */
export function pauseForSignOut(core: SchedulerCore): void {
  const { tasks, starts } = core.state;
  const waiting = new Set(tasks.filter((task) => isFireable(core, task) && !starts.has(task.id)));
  changeAll(core, (task) => (waiting.has(task) ? { ...task, status: 'paused', pausedFor: 'sign-out' } : task));
  for (const task of waiting) endConsentWait(core, task);
}

export function resumeAfterSignIn(core: SchedulerCore): void {
  const { state, clock } = core;
  const resumed = new Set(state.tasks.filter(({ pausedFor }) => pausedFor).map(({ id }) => id));
  changeAll(core, (task) => (resumed.has(task.id) ? caughtUp(task, MISSED_REASONS['signed-out'], clock.now()) : task));
  for (const task of state.tasks) if (resumed.has(task.id)) armForNextRun(core, task);
}

/** One change of the whole list. Tasks that it finishes leave. */
function changeAll(core: SchedulerCore, change: (task: ScheduledTask) => ScheduledTask): void {
  const before = core.state.tasks;
  const after = before.map(change);
  const kept = after.filter((task) => !isFinished(task));
  if (kept.length === before.length && kept.every((task, index) => task === before[index])) return;
  for (const [index, task] of after.entries()) {
    if (task.status === 'missed' && task !== before[index]) noteMissed(core, task);
  }
  recordTasks(core, kept);
}

/** Puts right what the last end of the application has left behind. */
function reconciled(task: ScheduledTask, now: number): ScheduledTask {
  const { status, lastRun } = task;
  const { cutOff } = transitionsOf(task);
  if (lastRun?.outcome === 'starting') return cutOff(task, START_UNKNOWN_REASON, now);
  // A recurring task is never "running": a file that says so is not trusted to run it again.
  if (status === 'running') return oneTimeTask.cutOff(task, INTERRUPTED_REASON, now);
  // A run that waits for consent has not begun.
  const wasAsking = status === 'awaiting-permission' && lastRun?.outcome !== 'deferred';
  return wasAsking ? cutOff(task, INTERRUPTED_REASON, now) : task;
}

function caughtUp(task: ScheduledTask, reason: string, now: number): ScheduledTask {
  const { status, pausedFor } = task;
  if (!pausedFor) return status === 'active' ? transitionsOf(task).caughtUp(task, reason, now) : task;
  const resumed: ScheduledTask = { ...task, status: status === 'paused' ? 'active' : status, pausedFor: undefined };
  return caughtUp(resumed, MISSED_REASONS['signed-out'], now);
}
