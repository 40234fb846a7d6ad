/*
 * Decides what happens to a task when its moment comes: nothing, its expiry, a step onward without
 * a run, a delay or a start. The order of the checks matters, since the hold on the chat is looked
 * at only for a run that is still due, and the mark of the start has to be stored before the run
 * begins.
 */
import { isPutOff } from '../../schedule/next-run.ts';
import type { ScheduledTask } from '../../scheduled-task.ts';
import { advance, expire, hasExpired } from '../advance-task.ts';
import type { SchedulerCore } from '../scheduler-state.ts';
import { commitTasks, findTask, withTask } from '../task-list.ts';
import { transitionsOf } from '../transitions/task-transitions.ts';
import { startRun } from './start-run.ts';
import { arm, armForNextRun, clearTimer, isFireable, RETRY_MS } from './task-timers.ts';
import { holdInForce } from './turn-holds.ts';

/** Runs a task whose moment has come. */
export async function fireTask(core: SchedulerCore, id: string): Promise<void> {
  const { state, clock } = core;
  const task = findTask(core, id);
  if (state.phase !== 'open' || !task || !isFireable(core, task)) return;
  const now = clock.now();
  if (hasExpired(task, now)) return expire(core, task);
  // A start under way answers for this task, so a second call must not mark it again.
  if (state.starts.has(id)) return;
  clearTimer(core, id);

  const due = transitionsOf(task).due(task, now, state.openedAt);
  // The same object back means that the run may go ahead; a changed one is stored in its place,
  // and nothing is started.
  if (due !== task) {
    advance(core, due);
    return armForNextRun(core, due);
  }
  const hold = holdInForce(core, task.sessionID);
  if (hold) return putOff(core, task, hold.taskId);

  const marked: ScheduledTask = { ...task, lastRun: { at: now, outcome: 'starting' } };
  // A run without its mark could be started a second time after a restart.
  if (!commitTasks(core, withTask(core, marked))) return arm(core, task, RETRY_MS);
  // The mark has replaced the last run, so the earlier one is handed over separately.
  await startRun(core, marked, task.lastRun);
}

/** While a run waits, its first record stays. */
function putOff(core: SchedulerCore, task: ScheduledTask, holder: string): void {
  const reason =
    holder === task.id
      ? 'The previous run of this task is still going'
      : 'The chat is busy with another scheduled task';
  // Later tries skip the record, so its time stays that of the first delay.
  if (!isPutOff(task)) {
    advance(core, { ...task, lastRun: { at: core.clock.now(), outcome: 'deferred', reason } });
  }
  arm(core, task, RETRY_MS);
}
