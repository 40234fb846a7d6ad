/*
 * Turns the chat's answer to a start into the task's next record and its next timer. The task is
 * looked up again by id, because it may have been removed, extended or expired while the start was
 * pending. An expired task only gets its last run noted, a lack of consent leads into a wait with
 * its own delays, and any other answer ends such a wait.
 */
import { type HeadlessResult, PASSING_REFUSALS } from '../../../turns/start-turn.ts';
import type { ScheduledTask, TaskRun } from '../../scheduled-task.ts';
import { advance } from '../advance-task.ts';
import type { SchedulerCore } from '../scheduler-state.ts';
import { findTask } from '../task-list.ts';
import { MISSED_REASONS } from '../transitions/run-outcomes.ts';
import { transitionsOf } from '../transitions/task-transitions.ts';
import { beginConsentWait, endConsentWait, nextConsentDelay } from './consent-waits.ts';
import { arm, armForNextRun, RETRY_MS } from './task-timers.ts';

interface StartedRun {
  /** The task's last run before this one. */
  readonly before: TaskRun | null;
  readonly isLate: boolean;
}

/** Records what the chat has answered to a run, on the task as it is now: it may have changed during the start. */
export function settleStart(core: SchedulerCore, id: string, answer: HeadlessResult, run: StartedRun): void {
  const task = findTask(core, id);
  if (!answer.ok) core.logger.warn('tasks: the turn was not started', { id, kind: answer.kind });
  if (!task) return;
  const lastRun = runOf(answer, core.clock.now(), run.isLate);
  if (task.status === 'expired') advance(core, { ...task, lastRun });
  else if (!answer.ok && answer.kind === 'needs-consent') waitForConsent(core, task, lastRun, run.before);
  else {
    // Has to come before endConsentWait: settledTask reads the wait to tell whether the status
    // must go back to active.
    const settled = settledTask(core, task, answer, lastRun);
    endConsentWait(core, task);
    advance(core, settled);
    // A passing refusal is tried again after RETRY_MS, 15 seconds, or at the expiry if that is
    // sooner.
    if (!answer.ok && PASSING_REFUSALS.has(answer.kind)) arm(core, settled, RETRY_MS);
    else armForNextRun(core, settled);
  }
}

function runOf(answer: HeadlessResult, at: number, isLate: boolean): TaskRun {
  if (answer.ok) return { at, outcome: 'started', ...(isLate && { late: true }) };
  // Only a plain refusal counts as failed; other refusals put the run off.
  return { at, outcome: answer.kind === 'refused' ? 'failed' : 'deferred', reason: answer.reason };
}

/** A retry that changes nothing leaves no trace. */
function waitForConsent(core: SchedulerCore, task: ScheduledTask, lastRun: TaskRun, before: TaskRun | null): void {
  const isWaiting = core.state.consentWaits.has(task.id);
  // On a retry the earlier last run is put back, so its time stays that of the first refusal.
  const waiting = isWaiting ? { ...task, lastRun: before } : transitionsOf(task).needsConsent(task, lastRun);
  // The wait must be recorded before arm, which passes over a task awaiting permission that has
  // none.
  beginConsentWait(core, task);
  advance(core, waiting);
  arm(core, waiting, nextConsentDelay(core, task));
}

function settledTask(
  { state }: SchedulerCore,
  task: ScheduledTask,
  answer: HeadlessResult,
  lastRun: TaskRun,
): ScheduledTask {
  const transitions = transitionsOf(task);
  const ready: ScheduledTask = state.consentWaits.has(task.id) ? { ...task, status: 'active' } : task;
  // The turn may have shown the person a request before its answer came.
  if (answer.ok) return transitions.started(ready, lastRun, state.permissions.waiting(task.sessionID));
  if (PASSING_REFUSALS.has(answer.kind)) return { ...ready, lastRun };
  if (answer.kind !== 'no-session-token') return transitions.refused(ready, lastRun);
  const reason = MISSED_REASONS['signed-out'];
  return { ...ready, status: 'paused', lastRun: { ...lastRun, reason }, pausedFor: 'sign-out' };
}
