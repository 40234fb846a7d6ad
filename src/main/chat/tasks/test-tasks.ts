/*
 * Supplies tests with ready-made tasks and with a list of them that can be changed and listened
 * to.
 */
import { createListeners } from '../../../platform/listeners.ts';
import type { ScheduledTask } from './scheduled-task.ts';

/**
 * An active task with neither a next run nor an expiry. The given fields are spread last, so they
 * win over the defaults.
 */
export function testTask(id: string, fields: Partial<ScheduledTask> = {}): ScheduledTask {
  return {
    id,
    sessionID: 'chat',
    directory: '/chats/one',
    modelID: 'a-model',
    title: 'Сводка',
    prompt: 'Собери сводку',
    schedule: { kind: 'cron', expression: '0 9 * * 1-5' },
    status: 'active',
    createdAt: 0,
    expiresAt: null,
    nextRunAt: null,
    lastRun: null,
    ...fields,
  };
}

/** The scheduler's list, with what a test puts into it. */
export function heldTasks(...tasks: readonly ScheduledTask[]) {
  const listeners = createListeners();
  let held = tasks;
  return {
    list: (sessionID?: string) => held.filter((task) => sessionID === undefined || task.sessionID === sessionID),
    onChange: listeners.add,
    become(...changed: readonly ScheduledTask[]) {
      // Told after the list is replaced, so a listener that calls `list` already finds the new
      // tasks.
      held = changed;
      listeners.tell();
    },
  };
}
