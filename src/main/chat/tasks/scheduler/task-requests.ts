/*
 * Turns a request to create, extend, pause or resume a task into the record that should follow, or
 * into a refusal. Nothing is saved or changed in place: the caller passes in the time and the
 * present tasks, and gets back a new record. A new task has its texts checked first, then its
 * timing, then the number of live tasks; the other requests check the status of an existing record
 * before they copy it with new fields.
 */
import type { SessionRef } from '../../../../shared/engine-session.ts';
import { type Result, refusal, success } from '../../../../shared/result.ts';
import {
  MAX_ACTIVE_TASKS,
  MAX_PROMPT_CHARS,
  MAX_TITLE_CHARS,
  MINUTE_MS,
  RECURRING_LIFETIME_MS,
} from '../../../tools/task-limits.ts';
import { isLive, type ScheduledTask } from '../scheduled-task.ts';
import { cronEvery, nextAfter, parseCron } from '../timing/cron-schedule.ts';
import { expiryOf, nextRunOf } from '../timing/next-run.ts';
import { wallClockAt } from '../timing/wall-clock.ts';

// What the agent and the person ask for, as the record that it makes. A refusal is for the model, or for the window.

const TITLE = refusal(`The title must be 1-${MAX_TITLE_CHARS} characters`);
const PROMPT = refusal(`The prompt must be 1-${MAX_PROMPT_CHARS} characters`);
const DELAY = refusal('The delay must be a whole number of minutes, at least 1');
const PAST = refusal('That moment has already passed');
const TOO_FAR = refusal('That moment lies further ahead than dates reach');
const INTERVAL = refusal(
  'The interval must be a whole number of minutes, at least 1: the shortest interval is one minute',
);
const LONG_INTERVAL = refusal(
  'The interval is not shorter than the 7 days a recurring task lives, so it would never run. Pick a shorter interval, or a one-time task with inMinutes or time.',
);
const NEVER_RUNS = refusal('That schedule never runs');
const LIMIT = refusal(
  `The limit of ${MAX_ACTIVE_TASKS} active tasks is reached. Tell the person, and offer to delete one of the existing tasks (the list shows them) before creating another.`,
);

/** When the agent wants a task to run. */
export type TaskWhen =
  | { readonly kind: 'after'; readonly minutes: number }
  | { readonly kind: 'at'; readonly at: number }
  | { readonly kind: 'every'; readonly minutes: number }
  | { readonly kind: 'cron'; readonly expression: string };

export interface NewTask extends SessionRef {
  readonly modelID: string;
  readonly title: string;
  readonly prompt: string;
  readonly when: TaskWhen;
}

/** All of the new task but its id. */
export function madeTask(
  asked: NewTask,
  tasks: readonly ScheduledTask[],
  createdAt: number,
): Result<Omit<ScheduledTask, 'id'>> {
  const { sessionID, directory, modelID } = asked;
  const title = asked.title.trim();
  const prompt = asked.prompt.trim();
  // Lengths count after trimming, so a title of nothing but spaces is refused as empty.
  if (title === '' || title.length > MAX_TITLE_CHARS) return TITLE;
  if (prompt === '' || prompt.length > MAX_PROMPT_CHARS) return PROMPT;
  const timing = timingOf(asked.when, createdAt);
  if (!timing.ok) return timing;
  // The new task is not in the list yet, so a list already at the limit has no room for it. Tasks
  // that are no longer live don't count.
  if (tasks.filter(isLive).length >= MAX_ACTIVE_TASKS) return LIMIT;
  const { schedule, expiresAt, nextRunAt } = timing.value;
  return success({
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
  });
}

type Timing = Pick<ScheduledTask, 'schedule' | 'nextRunAt' | 'expiresAt'>;

function timingOf(when: TaskWhen, now: number): Result<Timing> {
  switch (when.kind) {
    case 'after':
      // Number.isInteger also turns away NaN and Infinity. A huge whole number gets through, and
      // is left to the range check in once().
      return Number.isInteger(when.minutes) && when.minutes >= 1 ? once(now + when.minutes * MINUTE_MS) : DELAY;
    case 'at':
      // A moment equal to now is refused as past, and so is NaN, which compares false.
      return when.at > now ? once(when.at) : PAST;
    case 'every': {
      const expression = cronEvery(when.minutes);
      if (!expression) return INTERVAL;
      const interval = when.minutes * MINUTE_MS;
      // An interval of 10080 minutes is exactly seven days and is refused, since the task would
      // expire no later than its first run; 10079 gets past this check.
      if (interval >= RECURRING_LIFETIME_MS) return LONG_INTERVAL;
      // The first run comes a full interval after the request, not at the next match of the
      // expression: asked at 9:03 for every 10 minutes, it is due at 9:13.
      return success(recurring({ kind: 'cron', expression, everyMinutes: when.minutes }, now + interval, now));
    }
    case 'cron': {
      const cron = parseCron(when.expression);
      if (!cron.ok) return cron;
      const nextRunAt = nextAfter(cron.value, now);
      if (nextRunAt === null) return NEVER_RUNS;
      return success(recurring({ kind: 'cron', expression: cron.value.expression }, nextRunAt, now));
    }
  }
}

function once(runAt: number): Result<Timing> {
  // NaN here means that the moment has no wall clock time, as with a delay of far too many
  // minutes.
  if (Number.isNaN(wallClockAt(runAt))) return TOO_FAR;
  return success({ schedule: { kind: 'once', runAt }, nextRunAt: runAt, expiresAt: null });
}

function recurring(schedule: ScheduledTask['schedule'], nextRunAt: number, now: number): Timing {
  return { schedule, nextRunAt, expiresAt: expiryOf(nextRunAt, now) };
}

export function extendedTask(task: ScheduledTask, now: number): Result<ScheduledTask> {
  if (task.schedule.kind === 'once' || !(isLive(task) || task.status === 'expired')) {
    return refusal('Only a recurring task can be extended');
  }
  const nextRunAt = nextRunOf(task, now);
  if (nextRunAt === null) return NEVER_RUNS;
  const expiresAt = expiryOf(nextRunAt, now);
  // An expired task has lost its next run, so it gets one and becomes active. A live one keeps its
  // status and next run; only its expiry moves.
  return success(
    task.status === 'expired' ? { ...task, status: 'active', expiresAt, nextRunAt } : { ...task, expiresAt },
  );
}

export function pausedTask(task: ScheduledTask, isStarting: boolean): Result<ScheduledTask> {
  if (task.status !== 'active') return refusal('Only an active task can be paused');
  if (isStarting) return refusal('The task is running right now; try again in a moment');
  // Without a next run nothing can come due during the pause; resuming works it out again from the
  // schedule, which stays.
  return success({ ...task, status: 'paused', nextRunAt: null });
}

export function resumedTask(task: ScheduledTask, now: number): Result<ScheduledTask> {
  if (task.status !== 'paused') return refusal('Only a paused task can be resumed');
  // A one-time task set for 9:00 and resumed at 9:20 is due at once, at 9:20; resumed at 8:50 it
  // keeps 9:00. A recurring task skips what it missed and takes its next run after now.
  const nextRunAt = task.schedule.kind === 'once' ? Math.max(task.schedule.runAt, now) : nextRunOf(task, now);
  if (nextRunAt === null) return NEVER_RUNS;
  return success({ ...task, status: 'active', nextRunAt, pausedFor: undefined });
}
