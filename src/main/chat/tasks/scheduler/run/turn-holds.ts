import { isLive, type ScheduledTask } from '../../scheduled-task.ts';
import { MINUTE_MS } from '../../task-limits.ts';
import { releaseNotes } from '../missed-notes.ts';
import type { SchedulerCore, TurnHold } from '../scheduler-state.ts';
import { findTask } from '../task-list.ts';

// A run holds its chat until its turn ends: other runs of the chat wait for it, but not for ever.

const TURN_HOLD_MAX_MS = 30 * MINUTE_MS;

/** The run that others have to wait for. */
export function holdInForce({ state, clock }: SchedulerCore, sessionID: string): TurnHold | null {
  const hold = state.turns.get(sessionID);
  return hold && clock.now() - hold.since < TURN_HOLD_MAX_MS ? hold : null;
}

export function hasTurn({ state }: SchedulerCore, { id, sessionID }: ScheduledTask): boolean {
  return state.turns.get(sessionID)?.taskId === id;
}

/** Gives the hold that the run has taken over. */
export function takeTurn({ state, clock }: SchedulerCore, { id, sessionID }: ScheduledTask): TurnHold | null {
  const earlier = state.turns.get(sessionID) ?? null;
  if (!earlier) state.permissions.watch(sessionID);
  state.turns.set(sessionID, { taskId: id, since: clock.now() });
  return earlier;
}

export function releaseTurn(core: SchedulerCore, task: ScheduledTask): void {
  if (!hasTurn(core, task)) return;
  core.state.turns.delete(task.sessionID);
  core.state.permissions.unwatch(task.sessionID);
  releaseNotes(core);
}

/** The run didn't start: the chat is again that of the earlier one, if there still is one. */
export function returnTurn(core: SchedulerCore, task: ScheduledTask, takenFrom: TurnHold | null): void {
  const earlier = takenFrom && findTask(core, takenFrom.taskId);
  if (earlier && isLive(earlier) && hasTurn(core, task)) core.state.turns.set(task.sessionID, takenFrom);
  else releaseTurn(core, task);
}
