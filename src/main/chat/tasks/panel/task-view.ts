/*
 * Puts a task into the words and actions that the window shows. `taskView` looks up the status in
 * fixed tables and leaves the next run, the last run and the end to helpers, which give null when
 * there is nothing to tell. Everything is worked out from the task and the `now` passed in, so the
 * same input is told the same way.
 */
import type { TaskCommandName, TaskStatus, TaskView } from '../../../../shared/task-board.ts';
import type { ScheduledTask, TaskRun } from '../scheduled-task.ts';
import { describeDate, describeMoment, describeSchedule } from '../timing/describe-schedule.ts';

const STATUS_LABELS: Readonly<Record<TaskStatus, string>> = {
  active: 'активна',
  running: 'выполняется',
  paused: 'на паузе',
  'awaiting-permission': 'ждёт разрешения',
  done: 'выполнена',
  failed: 'не удалось',
  missed: 'пропущена',
  expired: 'истекла',
};

const ACTIONS: Readonly<Record<TaskStatus, readonly TaskCommandName[]>> = {
  active: ['stop'],
  running: ['stop'],
  paused: ['stop'],
  'awaiting-permission': ['stop'],
  done: ['remove'],
  failed: ['remove'],
  missed: ['remove'],
  expired: ['extend', 'remove'],
};

const RUN_WORDS: Readonly<Record<TaskRun['outcome'], string>> = {
  started: 'запущена',
  starting: 'запускается',
  deferred: 'запуск отложен',
  failed: 'не удалось запустить',
  'ended-with-error': 'закончилась ошибкой',
  interrupted: 'прервана',
  missed: 'пропущена',
};

export function taskView(task: ScheduledTask, now: number): TaskView {
  const { id, title, schedule, status } = task;
  return {
    id,
    title,
    schedule: describeSchedule(schedule, now),
    status,
    statusLabel: STATUS_LABELS[status],
    next: nextOf(task, now),
    last: lastOf(task, now),
    expires: expiresOf(task, now),
    actions: ACTIONS[status],
  };
}

function nextOf({ status, nextRunAt }: ScheduledTask, now: number): string | null {
  // A paused task may still hold a `nextRunAt`, so the status decides as well as the moment.
  if (status !== 'active' || nextRunAt === null) return null;
  return nextRunAt <= now ? 'сейчас' : describeMoment(nextRunAt, now);
}

function lastOf({ lastRun }: ScheduledTask, now: number): string | null {
  if (!lastRun) return null;
  const { at, outcome, reason, late } = lastRun;
  // Lateness changes the words of a started run alone; with other outcomes the flag has no effect.
  const words = outcome === 'started' && late ? 'запущена с опозданием' : RUN_WORDS[outcome];
  const told = `${words} ${describeMoment(at, now)}`;
  // Only a missed run gives its reason: other reasons stay out of the window, even when the run
  // has one.
  return outcome === 'missed' && reason ? `${told}: ${reason}` : told;
}

/** Always with a date: «до» doesn't go with «через 5 минут». */
function expiresOf({ status, expiresAt }: ScheduledTask, now: number): string | null {
  return expiresAt === null || status === 'expired' ? null : `действует до ${describeDate(expiresAt, now)}`;
}
