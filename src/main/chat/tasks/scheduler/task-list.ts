import { createListeners, type Dispose } from '../../../../platform/listeners.ts';
import { messageOf } from '../../../../shared/message-of.ts';
import type { Logger } from '../../../log/logger.ts';
import type { ScheduledTask } from '../scheduled-task.ts';
import type { TaskStore } from './file-task-store.ts';

/** The account's tasks, in the order of their file. Records and list are replaced, never changed. */
export interface TaskList {
  /** Reads the file. Until it could be read the list is empty, and nothing is written over the file. */
  open(): boolean;
  isOpen(): boolean;
  /** From now on the file may be another scheduler's. */
  close(): void;
  all(): readonly ScheduledTask[];
  find(id: string): ScheduledTask | undefined;
  /** The list with this record in place of the task's old one. */
  with(task: ScheduledTask): readonly ScheduledTask[];
  /** For what somebody asks: the list counts only once it is in the file. */
  commit(tasks: readonly ScheduledTask[]): boolean;
  /** For what has happened: it has, whether it could be written or not. */
  record(tasks: readonly ScheduledTask[]): void;
  onChange(listener: () => void): Dispose;
}

export function createTaskList(store: TaskStore, logger: Logger): TaskList {
  const listeners = createListeners((error) => logger.error('tasks: a listener failed', { error: messageOf(error) }));
  let tasks: readonly ScheduledTask[] = [];
  let isOpen = false;

  function save(changed: readonly ScheduledTask[]): boolean {
    if (!isOpen) return false;
    try {
      store.save(changed);
      return true;
    } catch (error) {
      logger.error('tasks: the store could not be written', { error: messageOf(error) });
      return false;
    }
  }

  function replace(changed: readonly ScheduledTask[]): void {
    tasks = changed;
    listeners.tell();
  }

  return {
    open() {
      try {
        tasks = store.load();
        isOpen = true;
      } catch (error) {
        logger.error('tasks: the store could not be read; tasks are unavailable', { error: messageOf(error) });
      }
      return isOpen;
    },
    isOpen: () => isOpen,
    close() {
      isOpen = false;
    },
    all: () => tasks,
    find: (id) => tasks.find((task) => task.id === id),
    with: (changed) => tasks.map((task) => (task.id === changed.id ? changed : task)),
    commit(changed) {
      const isSaved = save(changed);
      if (isSaved) replace(changed);
      return isSaved;
    },
    record(changed) {
      save(changed);
      replace(changed);
    },
    onChange: listeners.add,
  };
}
