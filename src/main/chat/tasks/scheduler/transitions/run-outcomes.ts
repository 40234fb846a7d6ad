/*
 * Holds the reasons that the person reads and builds the `lastRun` record that a missed or
 * finished run leaves behind.
 */
import type { ScheduledTask, TaskRun } from '../../scheduled-task.ts';
import type { TurnEnd } from './task-transitions.ts';

// Why a run went as it did; the person reads it.

export const MISSED_REASONS = {
  closed: 'приложение было закрыто',
  asleep: 'компьютер был выключен или спал',
  'signed-out': 'вы были не в аккаунте',
  asking: 'задача ждала вашего ответа',
} as const;

export const START_UNKNOWN_REASON = 'приложение закрылось в момент запуска, и неизвестно, успела ли задача начаться';
export const INTERRUPTED_REASON = 'приложение перезапустилось, пока задача выполнялась';
const TURN_FAILED_REASON = 'ход закончился ошибкой';
const TURN_STOPPED_REASON = 'ход остановлен';

export function missedRun(now: number, reason: string): TaskRun {
  return { at: now, outcome: 'missed', reason };
}

/** What the end of its turn leaves as the task's last run. */
export function runAfter({ lastRun }: ScheduledTask, how: TurnEnd, now: number): TaskRun | null {
  // There is no default, so under strict checks the compiler reports a new `TurnEnd` that has no
  // case here.
  switch (how) {
    case 'error':
      return { at: now, outcome: 'ended-with-error', reason: TURN_FAILED_REASON };
    case 'stopped':
      return { at: now, outcome: 'interrupted', reason: TURN_STOPPED_REASON };
    case 'lost':
      return { at: now, outcome: 'interrupted', reason: INTERRUPTED_REASON };
    case 'idle':
    case 'deleted':
      // The very same object, not a copy: `recurringTask.ended` compares by identity to see that
      // nothing changed. The record made at the start of the run thus stays.
      return lastRun;
  }
}
