import type { EngineEvent } from '../../../../../shared/engine-event.ts';
import { turnStatusOf } from '../../../../../shared/turn-status.ts';
import { advance } from '../advance-task.ts';
import { releaseNotes } from '../missed-notes.ts';
import type { RunStart, SchedulerCore } from '../scheduler-state.ts';
import { findTask } from '../task-list.ts';
import { type TurnEnd, transitionsOf } from '../transitions/task-transitions.ts';
import type { PermissionChange } from './permission-watch.ts';
import { armForNextRun } from './task-timers.ts';
import { releaseTurn } from './turn-holds.ts';

/** Learns from the engine how the runs go on. */
export function followEvent(core: SchedulerCore, event: EngineEvent): void {
  const { turns, starts, permissions } = core.state;
  if (turnStatusOf(event) === 'busy') {
    const start = starts.get(turns.get(event.sessionID ?? '')?.taskId ?? '');
    if (start) start.isBusy = true;
  }
  followChange(core, permissions.apply(event));
}

export function followChange(core: SchedulerCore, change: PermissionChange | null): void {
  const { state, clock } = core;
  const { turns, starts, consentWaits } = state;
  const hold = change && turns.get(change.root);
  if (!hold) return;
  const start = starts.get(hold.taskId);
  if (start) {
    if (change.kind === 'ended') endDuringStart(core, hold.taskId, start, change.how);
    return;
  }
  const task = findTask(core, hold.taskId);
  if (!task) return;
  if (change.kind === 'ended') {
    releaseTurn(core, task);
    endRun(core, task.id, change.how);
    return;
  }
  const transitions = transitionsOf(task);
  if (change.kind === 'asked' && task.status === transitions.resting) {
    advance(core, { ...task, status: 'awaiting-permission' });
  }
  if (change.kind === 'cleared' && task.status === 'awaiting-permission' && !consentWaits.has(task.id)) {
    const answered = transitions.answered(task, clock.now());
    advance(core, answered);
    armForNextRun(core, answered);
  }
}

/** Before the new turn is seen at work, an end is that of the run whose hold was taken over. */
function endDuringStart(core: SchedulerCore, id: string, start: RunStart, how: TurnEnd): void {
  // After an error the engine tells that the chat rests.
  if (start.isBusy) start.ended ??= how;
  else endEarlierRun(core, id, start, how);
}

export function endEarlierRun(core: SchedulerCore, id: string, start: RunStart, how: TurnEnd): void {
  const earlier = start.takenFrom?.taskId;
  start.takenFrom = null;
  // The task's own earlier run has been followed by the new one already.
  if (earlier && earlier !== id) endRun(core, earlier, how);
}

export function endRun(core: SchedulerCore, id: string, how: TurnEnd): void {
  const task = findTask(core, id);
  if (!task || core.state.consentWaits.has(id)) return;
  const ended = transitionsOf(task).ended(task, how, core.clock.now());
  if (ended === task) return;
  advance(core, ended);
  armForNextRun(core, ended);
}

/** Nobody will hear how the runs under way end: the engine is gone, or its word of them was missed. */
export function loseTurns(core: SchedulerCore, how: 'lost' | 'idle'): void {
  const { turns, starts, permissions } = core.state;
  const holds = [...turns];
  permissions.reset();
  for (const [sessionID, { taskId }] of holds) {
    // The engine may be restarting for the very turn that is being started: that one is still to be followed.
    if (starts.has(taskId)) permissions.watch(sessionID);
    else turns.delete(sessionID);
  }
  releaseNotes(core);
  for (const [, { taskId }] of holds) {
    const start = starts.get(taskId);
    if (start) endDuringStart(core, taskId, start, how);
    else endRun(core, taskId, how);
  }
}
