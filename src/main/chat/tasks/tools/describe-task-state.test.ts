/*
 * Checks how a task's state is worded at one fixed moment, from its status, its next run and the
 * outcome of its last run.
 */
import { expect, test } from 'vitest';
import type { ScheduledTask } from '../scheduled-task.ts';
import { testTask } from '../test-tasks.ts';
import { describeTaskState } from './describe-task-state.ts';

const NOW = new Date('2025-03-04T18:00').getTime();
/**
 * Ahead of NOW, so the state speaks of the next run and not of one that is due.
 */
const soon = NOW + 60_000;
const reason = 'приложение было закрыто';

// A case gives just the fields that matter to it; the weekday schedule in the fourth one comes
// from the test task itself.
test.each<[Partial<ScheduledTask>, string]>([
  [{ nextRunAt: NOW }, 'время пришло, запускается'],
  [{ nextRunAt: NOW, lastRun: { at: NOW, outcome: 'deferred' } }, 'время пришло, ждёт возможности запуститься'],
  [{ status: 'missed', lastRun: { at: NOW, outcome: 'missed', reason } }, `пропущена: ${reason}`],
  [
    { nextRunAt: soon, lastRun: { at: NOW, outcome: 'missed', reason } },
    `по будням в 9:00, следующий раз через 1 минуту; прошлый раз пропущен: ${reason}`,
  ],
  [{ status: 'failed', lastRun: { at: NOW, outcome: 'failed' } }, 'не удалось запустить'],
  [{ status: 'failed', lastRun: { at: NOW, outcome: 'ended-with-error' } }, 'запустилась, но закончилась ошибкой'],
  [
    { status: 'paused', lastRun: { at: NOW, outcome: 'ended-with-error' } },
    'на паузе; прошлый раз закончилась ошибкой',
  ],
  [
    { status: 'running', lastRun: { at: NOW, outcome: 'started', late: true } },
    'выполняется; прошлый раз выполнена с опозданием',
  ],
])('%o stands as "%s"', (fields, state) => {
  expect(describeTaskState(testTask('t', fields), NOW)).toBe(state);
});
