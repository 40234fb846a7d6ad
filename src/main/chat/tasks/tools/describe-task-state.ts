/*
 * Turns a task's status, next run and last outcome into one Russian phrase. The status gives the
 * base, but an active task is described by its schedule or by what it waits for. The last run then
 * adds a remark, or replaces the base where it tells more.
 */
import type { TaskStatus } from '../../../../shared/task-board.ts';
import type { ScheduledTask } from '../scheduled-task.ts';
import { describeMoment, describeSchedule } from '../timing/describe-schedule.ts';

/**
 * An active task has no fixed word. The type leaves out that status alone, so a new one doesn't
 * compile until it has words here.
 */
const STATUS_WORDS: Readonly<Record<Exclude<TaskStatus, 'active'>, string>> = {
  running: 'выполняется',
  paused: 'на паузе',
  'awaiting-permission': 'ждёт разрешения',
  done: 'выполнена',
  failed: 'не удалось запустить',
  missed: 'пропущена',
  expired: 'истекла',
};

/** How a task stands, in the words that the model passes on. */
export function describeTaskState(task: ScheduledTask, now: number): string {
  const { status, lastRun } = task;
  const state = status === 'active' ? waitingState(task, now) : STATUS_WORDS[status];
  // For a missed task the reason follows its word directly; under another status it must first be
  // said that the previous run is meant.
  if (lastRun?.outcome === 'missed' && lastRun.reason) {
    return `${state}${status === 'missed' ? '' : '; прошлый раз пропущен'}: ${lastRun.reason}`;
  }
  if (lastRun?.outcome === 'ended-with-error') {
    // The word for a failed status says that the task didn't start, which is untrue of a run that
    // ended with an error.
    return status === 'failed' ? 'запустилась, но закончилась ошибкой' : `${state}; прошлый раз закончилась ошибкой`;
  }
  return lastRun?.outcome === 'started' && lastRun.late ? `${state}; прошлый раз выполнена с опозданием` : state;
}

function waitingState({ schedule, nextRunAt, lastRun }: ScheduledTask, now: number): string {
  // A run due exactly now counts as due, and so does a missing next run.
  if (nextRunAt !== null && nextRunAt > now) {
    const next = describeMoment(nextRunAt, now);
    return schedule.kind === 'cron' ? `${describeSchedule(schedule, now)}, следующий раз ${next}` : `сработает ${next}`;
  }
  return lastRun?.outcome === 'deferred' ? 'время пришло, ждёт возможности запуститься' : 'время пришло, запускается';
}
