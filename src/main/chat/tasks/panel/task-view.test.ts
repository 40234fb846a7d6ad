/*
 * Checks the words a task is shown with, all told from one fixed moment. `view` fills a test task
 * with the given fields and passes it through `taskView`, so a case names just what matters to it.
 */
import { expect, test } from 'vitest';
import type { ScheduledTask } from '../scheduled-task.ts';
import { testTask } from '../test-tasks.ts';
import { taskView } from './task-view.ts';

/**
 * Without a zone suffix this is read as local time, so labels such as "18:00" hold in whatever
 * zone the tests run.
 */
const NOW = new Date('2025-03-04T18:00').getTime();
const HOUR_MS = 3_600_000;
const view = (fields: Partial<ScheduledTask>) => taskView(testTask('t', fields), NOW);

test('a recurring task tells when it runs, how it went and how long it lasts', () => {
  const lastRun = { at: NOW - HOUR_MS, outcome: 'started' } as const;
  expect(view({ nextRunAt: NOW + 5 * 60_000, expiresAt: NOW + 24 * HOUR_MS, lastRun })).toEqual({
    id: 't',
    title: 'Сводка',
    schedule: 'по будням в 9:00',
    status: 'active',
    statusLabel: 'активна',
    next: 'через 5 минут',
    last: 'запущена сегодня в 17:00',
    expires: 'действует до завтра в 18:00',
    actions: ['stop'],
  });
  expect(view({ expiresAt: NOW + HOUR_MS / 2 }).expires).toBe('действует до сегодня в 18:30');
});

test('a run is announced only while the task waits for it', () => {
  // A run due exactly now already counts as due, and isn't told as a moment ahead.
  expect(view({ nextRunAt: NOW }).next).toBe('сейчас');
  expect(view({ nextRunAt: NOW + HOUR_MS, status: 'paused' }).next).toBeNull();
  expect(view({ expiresAt: NOW, status: 'expired' })).toMatchObject({ expires: null, actions: ['extend', 'remove'] });
});

// Each row overrides a run that started at `NOW`. The reason is told for a missed run, but left
// out for a failed one.
test.each<[Partial<ScheduledTask['lastRun']>, string]>([
  [{ outcome: 'started', late: true }, 'запущена с опозданием сегодня в 18:00'],
  [{ outcome: 'missed' }, 'пропущена сегодня в 18:00'],
  [{ outcome: 'missed', reason: 'приложение было закрыто' }, 'пропущена сегодня в 18:00: приложение было закрыто'],
  [{ outcome: 'failed', reason: 'For the log' }, 'не удалось запустить сегодня в 18:00'],
])('the last run %o is told as "%s"', (run, last) => {
  expect(view({ lastRun: { at: NOW, outcome: 'started', ...run } }).last).toBe(last);
});
