import { messageOf } from '../../../../shared/message-of.ts';
import type { ScheduledTask } from '../scheduled-task.ts';
import type { SchedulerCore } from './scheduler-state.ts';

export function findTask({ state }: SchedulerCore, id: string): ScheduledTask | undefined {
  return state.tasks.find((task) => task.id === id);
}

/** The list with this record in place of the task's old one. */
export function withTask({ state }: SchedulerCore, task: ScheduledTask): readonly ScheduledTask[] {
  return state.tasks.map((old) => (old.id === task.id ? task : old));
}

/** For what somebody asks: the list counts only once it is in the file. */
export function commitTasks(core: SchedulerCore, tasks: readonly ScheduledTask[]): boolean {
  if (!save(core, tasks)) return false;
  core.state.tasks = tasks;
  core.state.listeners.tell();
  return true;
}

/** For what has happened: it has, whether it could be written or not. */
export function recordTasks(core: SchedulerCore, tasks: readonly ScheduledTask[]): void {
  core.state.tasks = tasks;
  save(core, tasks);
  core.state.listeners.tell();
}

function save({ state, store, logger }: SchedulerCore, tasks: readonly ScheduledTask[]): boolean {
  // After that the file may be another scheduler's.
  if (state.phase !== 'open') return false;
  try {
    store.save(tasks);
    return true;
  } catch (error) {
    logger.error('tasks: the store could not be written', { error: messageOf(error) });
    return false;
  }
}
