/*
 * Takes a chat's tasks off the list, after dropping its turn, its permission watch and its held
 * notes.
 */
import { letGo } from './advance-task.ts';
import type { SchedulerCore } from './scheduler-state.ts';
import { recordTasks } from './task-list.ts';

/** The chat is gone, and its tasks with it. */
export function forgetChat(core: SchedulerCore, sessionID: string): void {
  const { tasks, turns, heldNotes, permissions } = core.state;
  const gone = tasks.filter((task) => task.sessionID === sessionID);
  // A chat without tasks ends here, so nothing is recorded for it.
  if (gone.length === 0) return;
  turns.delete(sessionID);
  permissions.unwatch(sessionID);
  heldNotes.delete(sessionID);
  for (const task of gone) letGo(core, task);
  recordTasks(
    core,
    tasks.filter((task) => task.sessionID !== sessionID),
  );
}
