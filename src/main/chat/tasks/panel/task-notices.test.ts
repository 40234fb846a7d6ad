/*
 * Checks which notices watchTaskNotices gives when the scheduler's tasks change or time goes by.
 * The helper watch sets up fake timers and a held list of tasks; become replaces that list and so
 * sets off a comparison with the state before. Notices for the window and for the system are kept
 * apart, since the second depend on focus.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import type { TaskNotice } from '../../../../shared/task-board.ts';
import { realClock } from '../../../time/clock.ts';
import type { ScheduledTask } from '../scheduled-task.ts';
import { heldTasks, testTask } from '../test-tasks.ts';
import { watchTaskNotices } from './task-notices.ts';

/**
 * Without an offset this is read as local time, so the wording "завтра в 19:00" further down holds
 * in whatever zone the tests run.
 */
const NOW = new Date('2025-03-04T18:00').getTime();
const HOUR_MS = 3_600_000;

function watch(...tasks: readonly ScheduledTask[]) {
  // Has to come before watchTaskNotices, which reads the clock and sets its first timer straight
  // away.
  vi.useFakeTimers({ now: NOW });
  onTestFinished(() => void vi.useRealTimers());
  const scheduler = heldTasks(...tasks);
  const inWindow: TaskNotice[] = [];
  const bySystem: string[] = [];
  let isFocused = false;
  const stop = watchTaskNotices({
    scheduler,
    clock: realClock,
    toWindow: (notice) => inWindow.push(notice),
    focused: () => isFocused,
    system: ({ kind }) => bySystem.push(kind),
  });
  onTestFinished(stop);
  return {
    become: scheduler.become,
    stop,
    bySystem,
    focus() {
      isFocused = true;
    },
    // Reading empties the list, so each expectation covers just what came since the last reading.
    // The system's list is not emptied.
    heard: () => inWindow.splice(0),
    kinds: () => inWindow.splice(0).map(({ kind }) => kind),
  };
}

const once = { schedule: { kind: 'once', runAt: NOW }, expiresAt: null } as const;

test('a one-time task tells that it runs, waits, and is done', () => {
  const { become, heard, kinds, bySystem, focus } = watch();
  const task = testTask('t', once);
  const started = { at: NOW, outcome: 'started' } as const;
  // A task not seen before is no news, and neither is the outcome 'starting'. The notice comes
  // when the outcome turns to 'started', though the time of the run stays the same.
  become(task);
  become({ ...task, lastRun: { at: NOW, outcome: 'starting' } });
  expect(kinds()).toEqual([]);
  become({ ...task, status: 'running', lastRun: started });
  expect(heard()).toEqual([
    { kind: 'fired', sessionID: 'chat', taskId: 't', heading: 'Сработала задача', text: '«Сводка»' },
  ]);
  become({ ...task, status: 'awaiting-permission', lastRun: started });
  become({ ...task, status: 'running', lastRun: started });
  focus();
  become({ ...task, status: 'done', lastRun: started });
  become();
  expect(heard().map(({ heading, text }) => [heading, text])).toEqual([
    ['Задача ждёт разрешения', '«Сводка»: откройте чат и ответьте на вопрос.'],
    ['Задача выполнена', '«Сводка»'],
  ]);
  // The start of a run is not passed to the system, and the completion came after the window got
  // focus.
  expect(bySystem).toEqual(['awaiting-permission']);
});

test('a run that was stopped completes nothing, and a failure is told once', () => {
  const { become, kinds } = watch(testTask('stopped', once), testTask('failed', once), testTask('again'));
  become(
    testTask('stopped', { ...once, status: 'done', lastRun: { at: NOW, outcome: 'interrupted' } }),
    testTask('failed', { ...once, status: 'failed', lastRun: { at: NOW, outcome: 'failed' } }),
    testTask('again', { lastRun: { at: NOW, outcome: 'ended-with-error' } }),
  );
  // The task named failed changes both its status and its outcome, which still makes one notice.
  // The other is from the recurring task, whose status didn't change.
  expect(kinds()).toEqual(['failed', 'failed']);
});

test('a task that was missed is told with the reason, and at every start until its chat knows', () => {
  const lastRun = { at: NOW, outcome: 'missed', reason: 'приложение было закрыто' } as const;
  const missed = testTask('t', { ...once, status: 'missed', lastRun, untold: true });
  const text = '«Сводка»: приложение было закрыто.';
  expect(watch(missed).heard()).toMatchObject([{ kind: 'failed', text }]);
  const { become, heard } = watch(testTask('t', once));
  become(missed);
  // Clearing the mark changes neither status nor last run, so nothing is told a second time.
  become({ ...missed, untold: undefined });
  expect(heard()).toMatchObject([{ kind: 'failed', text }]);
});

test('a recurring task is told at each of its runs', () => {
  const ranAt = (at: number) => testTask('t', { lastRun: { at, outcome: 'started' } });
  const { become, kinds } = watch(ranAt(1));
  // Runs are told apart by their time: the same time again is no new run, while 2 and 3 are one
  // each.
  become(ranAt(1));
  become(ranAt(2));
  become(ranAt(3));
  expect(kinds()).toEqual(['fired', 'fired']);
});

test('the last day of a recurring task is told once, and again after an extension', () => {
  const ending = (id: string, hours: number) => testTask(id, { expiresAt: NOW + hours * HOUR_MS });
  const { become, heard, kinds, stop } = watch(ending('near', 23), ending('far', 25));
  // The task with 23 hours left was marked as warned at the start without a notice. The other has
  // 25 hours and comes within the 24-hour window exactly at the check after one hour, so a
  // millisecond earlier there is nothing.
  vi.advanceTimersByTime(HOUR_MS - 1);
  expect(kinds()).toEqual([]);
  vi.advanceTimersByTime(HOUR_MS);
  expect(heard()).toEqual([
    {
      kind: 'expiring',
      sessionID: 'chat',
      taskId: 'far',
      heading: 'Задача скоро истечёт',
      text: '«Сводка» перестанет срабатывать завтра в 19:00. Продлите её, если она ещё нужна.',
    },
  ]);
  // Extending to 48 hours gives a new expiry, so the task is warned again when 24 hours have
  // passed. The other keeps its expiry and stays quiet.
  become(ending('near', 48), ending('far', 25));
  vi.advanceTimersByTime(24 * HOUR_MS);
  expect(heard().map(({ taskId }) => taskId)).toEqual(['near']);
  become(ending('near', 72), ending('far', 25));
  stop();
  // The expiry at 72 hours would be warned of at hour 48, which falls within this stretch; the
  // silence shows that stopping clears the timer.
  vi.advanceTimersByTime(48 * HOUR_MS);
  expect(kinds()).toEqual([]);
});
