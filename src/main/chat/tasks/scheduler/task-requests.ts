import { randomUUID } from 'node:crypto';
import { type Refusal, type Result, refusal, success } from '../../../../shared/result.ts';
import { nextRunOf } from '../schedule/next-run.ts';
import { NEVER_RUNS, scheduleFor } from '../schedule/schedule-for.ts';
import { isLive, type NewTask, type ScheduledTask } from '../scheduled-task.ts';
import { MAX_ACTIVE_TASKS, MAX_PROMPT_CHARS, MAX_TITLE_CHARS, RECURRING_LIFETIME_MS } from '../task-limits.ts';
import { letGo } from './advance-task.ts';
import { armForNextRun } from './run/task-timers.ts';
import type { SchedulerCore } from './scheduler-state.ts';
import { commitTasks, findTask, withTask } from './task-list.ts';

// What the agent and the person ask for. A refusal is for the model, or for the window.

const NOT_SAVED = refusal(
  'Orvanta could not save the task, so nothing was changed. Tell the person and try again later.',
);
const UNAVAILABLE = refusal(
  'Scheduled tasks are unavailable right now: their storage could not be read. Tell the person.',
);
const NO_SUCH_TASK = refusal('There is no such task in this chat');
const LIMIT = refusal(
  `The limit of ${MAX_ACTIVE_TASKS} active tasks is reached. Tell the person, and offer to delete one of the existing tasks (the list shows them) before creating another.`,
);
const TITLE = refusal(`The title must be 1-${MAX_TITLE_CHARS} characters`);
const PROMPT = refusal(`The prompt must be 1-${MAX_PROMPT_CHARS} characters`);

export function createTask(
  core: SchedulerCore,
  { sessionID, directory, modelID, when, ...texts }: NewTask,
): { readonly ok: true; readonly task: ScheduledTask } | Refusal {
  const { state, clock } = core;
  if (state.phase !== 'open') return UNAVAILABLE;
  const title = texts.title.trim();
  const prompt = texts.prompt.trim();
  if (title === '' || title.length > MAX_TITLE_CHARS) return TITLE;
  if (prompt === '' || prompt.length > MAX_PROMPT_CHARS) return PROMPT;
  const createdAt = clock.now();
  const timing = scheduleFor(when, createdAt);
  if (!timing.ok) return timing;
  if (state.tasks.filter(isLive).length >= MAX_ACTIVE_TASKS) return LIMIT;

  const { schedule, expiresAt, nextRunAt } = timing.value;
  const id = core.newId?.() ?? randomUUID().slice(0, 8);
  const task: ScheduledTask = {
    id,
    sessionID,
    directory,
    modelID,
    title,
    prompt,
    schedule,
    status: 'active',
    createdAt,
    expiresAt,
    nextRunAt,
    lastRun: null,
  };
  if (!commitTasks(core, [...state.tasks, task])) return NOT_SAVED;
  armForNextRun(core, task);
  return { ok: true, task };
}

/** A turn that the task has started goes on. */
export function removeTask(core: SchedulerCore, sessionID: string, id: string): Result<null> {
  const found = taskOfChat(core, sessionID, id);
  if (!found.ok) return found;
  const rest = core.state.tasks.filter((task) => task !== found.value);
  if (!commitTasks(core, rest)) return NOT_SAVED;
  letGo(core, found.value);
  return success(null);
}

export function extendTask(core: SchedulerCore, sessionID: string, id: string): Result<null> {
  const found = taskOfChat(core, sessionID, id);
  if (!found.ok) return found;
  const task = found.value;
  if (task.schedule.kind === 'once' || !(isLive(task) || task.status === 'expired')) {
    return refusal('Only a recurring task can be extended');
  }
  const now = core.clock.now();
  const nextRunAt = nextRunOf(task, now);
  if (nextRunAt === null) return refusal(NEVER_RUNS);
  const expiresAt = now + RECURRING_LIFETIME_MS;
  const extended: ScheduledTask =
    task.status === 'expired' ? { ...task, status: 'active', expiresAt, nextRunAt } : { ...task, expiresAt };
  if (!commitTasks(core, withTask(core, extended))) return NOT_SAVED;
  // The old timer rings at the old expiry.
  if (extended.status === 'active') armForNextRun(core, extended);
  return success(null);
}

export function pauseTask(core: SchedulerCore, sessionID: string, id: string): Result<null> {
  const found = taskOfChat(core, sessionID, id);
  if (!found.ok) return found;
  if (found.value.status !== 'active') return refusal('Only an active task can be paused');
  if (core.state.starts.has(id)) return refusal('The task is running right now; try again in a moment');
  const paused: ScheduledTask = { ...found.value, status: 'paused', nextRunAt: null };
  if (!commitTasks(core, withTask(core, paused))) return NOT_SAVED;
  return success(null);
}

export function resumeTask(core: SchedulerCore, sessionID: string, id: string): Result<null> {
  const found = taskOfChat(core, sessionID, id);
  if (!found.ok) return found;
  const task = found.value;
  if (task.status !== 'paused') return refusal('Only a paused task can be resumed');
  const now = core.clock.now();
  const nextRunAt = task.schedule.kind === 'once' ? Math.max(task.schedule.runAt, now) : nextRunOf(task, now);
  if (nextRunAt === null) return refusal(NEVER_RUNS);
  const resumed: ScheduledTask = { ...task, status: 'active', nextRunAt, pausedFor: undefined };
  if (!commitTasks(core, withTask(core, resumed))) return NOT_SAVED;
  armForNextRun(core, resumed);
  return success(null);
}

function taskOfChat(core: SchedulerCore, sessionID: string, id: string): Result<ScheduledTask> {
  if (core.state.phase !== 'open') return UNAVAILABLE;
  const task = findTask(core, id);
  return task?.sessionID === sessionID ? success(task) : NO_SUCH_TASK;
}
