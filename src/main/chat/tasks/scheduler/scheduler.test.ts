/*
 * Runs the scheduler against a fake clock and checks which turns it starts, what it stores and
 * what it tells the chats. Most tests open it over a held store with prepared tasks, move time on,
 * answer the pending start and tell it engine events. Two ways of moving time matter: advancing
 * the timers stands for an application that is running, while setting the system time makes the
 * clock jump without any timer firing, as after a sleep. Starts stay pending until they are
 * answered, so a test can change things in between.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { temporaryFolder } from '../../../engine/test-engine.ts';
import { createTestLog } from '../../../server/test-log.ts';
import type { HeadlessResult } from '../../turns/headless-turns.ts';
import type { ScheduledTask } from '../scheduled-task.ts';
import { testTask } from '../test-tasks.ts';
import { fileTaskStore } from './file-task-store.ts';
import type { NewTask, TaskWhen } from './task-requests.ts';
import { heldStore, openTestScheduler, refused, STARTED } from './test-scheduler.ts';

/**
 * Nine in the morning in local time, as Date counts months from zero. The cron cases depend on
 * that hour: "30 9 * * *" comes due 30 minutes later.
 */
const NOW = new Date(2026, 2, 2, 9).getTime();
const SECOND = 1000;
const MINUTE = 60 * SECOND;
const HOUR = 60 * MINUTE;
const DAY = 24 * HOUR;

beforeEach(() => void vi.useFakeTimers({ now: NOW }));
afterEach(() => void vi.useRealTimers());

/**
 * The title is the id, so that notes and prompts show which task they are about.
 */
const once = (id: string, runAt: number, fields: Partial<ScheduledTask> = {}) =>
  testTask(id, { schedule: { kind: 'once', runAt }, nextRunAt: runAt, title: id, ...fields });

/**
 * The expiry lies six days ahead, out of the way of tests that don't set their own.
 */
const everyTenMinutes = (id: string, nextRunAt: number, fields: Partial<ScheduledTask> = {}) =>
  testTask(id, {
    schedule: { kind: 'cron', expression: '*/10 * * * *', everyMinutes: 10 },
    createdAt: nextRunAt - 10 * MINUTE,
    expiresAt: NOW + 6 * DAY,
    nextRunAt,
    ...fields,
  });

/**
 * Title and prompt carry white space on purpose: create is expected to trim it.
 */
const newTask = (when: TaskWhen, fields: Partial<NewTask> = {}): NewTask => ({
  sessionID: 'chat',
  directory: '/chats/one',
  modelID: 'a-model',
  title: ' Сводка ',
  prompt: ' Собери сводку\n',
  when,
  ...fields,
});

// Uses a real file, since the second scheduler must learn of the run from nothing but what the
// first one wrote.
test('a run that the application did not survive is marked in the file, and its prompt is not sent again', async () => {
  const file = join(temporaryFolder(), 'scheduled-tasks.json');
  const open = () => openTestScheduler(fileTaskStore(file, createTestLog().logger));
  const first = await open();
  const created = first.scheduler.create(newTask({ kind: 'after', minutes: 5 }));
  expect(created).toMatchObject({ ok: true, task: { title: 'Сводка', prompt: 'Собери сводку' } });
  expect(await first.untilNextTurn()).toBe(5 * MINUTE);
  // The mark is on disk while the start is still unanswered. Written any later, a crash in between
  // would leave no trace, and the prompt could be sent twice.
  expect(readFileSync(file, 'utf8')).toContain('"outcome": "starting"');
  first.scheduler.dispose();

  const second = await open();
  expect(second.scheduler.list()).toMatchObject([
    { status: 'failed', lastRun: { reason: expect.stringContaining('неизвестно, успела ли задача начаться') } },
  ]);
  // The time of the run has passed and its outcome is unknown, so the task is reported as failed
  // rather than tried again.
  expect(await second.untilNextTurn()).toBeNull();
});

// The mark protects against a second start, so a run whose mark can't be saved has to wait. Once
// there is room, the next retry starts it, at most 15 seconds later.
test('no turn starts while its mark cannot be written', async () => {
  const store = heldStore(once('task', NOW + MINUTE));
  const { turns, pass, untilNextTurn } = await openTestScheduler(store);
  store.isFull = true;
  await pass(5 * MINUTE);
  expect(turns).toEqual([]);
  store.isFull = false;
  expect(await untilNextTurn()).toBeLessThanOrEqual(15 * SECOND);
});

test('after two days without the application, each task is brought up to date', async () => {
  const { scheduler, turns, notes, answer } = await openTestScheduler(
    heldStore(
      once('вчерашняя', NOW - 25 * HOUR),
      once('сегодняшняя', NOW - 23 * HOUR, { sessionID: 'other' }),
      everyTenMinutes('late', NOW - 5 * MINUTE),
      everyTenMinutes('just now', NOW - MINUTE),
      everyTenMinutes('interrupted', NOW - 5 * MINUTE, { lastRun: { at: NOW - DAY, outcome: 'interrupted' } }),
      everyTenMinutes('odd', NOW - 5 * MINUTE, { status: 'running' }),
    ),
  );
  // The task that is 25 hours late is dropped, while the one that is 23 hours late still runs. The
  // second note is about "odd", which keeps the default title and was stored as running.
  expect(notes).toEqual([
    'Задача «вчерашняя» пропущена: приложение было закрыто',
    'Задача «Сводка» не выполнена: ассистент остановился, пока задача выполнялась',
  ]);
  expect(turns).toEqual([
    {
      sessionID: 'other',
      directory: '/chats/one',
      modelID: 'a-model',
      text: 'Сработала отложенная задача «сегодняшняя».\nЗадача выполняется с опозданием: её время уже прошло.\n\nСобери сводку',
      note: { kind: 'task-fired', label: 'Сработала задача «сегодняшняя»' },
    },
  ]);
  await answer(STARTED);
  // A recurring task never catches up: "late", five minutes overdue, is marked as missed and moves
  // to its next slot, NOW + 5 minutes. "just now", a single minute overdue, moves to NOW + 9
  // minutes without a mark. "interrupted" keeps the outcome it had.
  expect(scheduler.list()).toMatchObject([
    { id: 'сегодняшняя', status: 'running', lastRun: { outcome: 'started', late: true } },
    { id: 'late', nextRunAt: NOW + 5 * MINUTE, lastRun: { outcome: 'missed', reason: 'приложение было закрыто' } },
    { id: 'just now', nextRunAt: NOW + 9 * MINUTE, lastRun: null },
    { id: 'interrupted', nextRunAt: NOW + 5 * MINUTE, lastRun: { outcome: 'interrupted' } },
    { id: 'odd', status: 'failed', nextRunAt: null },
  ]);
});

test('after the computer has slept, what is too late is left out and told', async () => {
  const { scheduler, turns, notes, pass } = await openTestScheduler(
    heldStore(
      once('одна', NOW + MINUTE),
      once('другая', NOW + 3 * HOUR, { sessionID: 'other' }),
      everyTenMinutes('recurring', NOW + MINUTE),
    ),
  );
  // One task is now almost 26 hours late and is dropped; the other is 23 hours late and still
  // runs. The second one's own timer has three hours to go, so the jump must be noticed without
  // it.
  vi.setSystemTime(NOW + 26 * HOUR);
  await pass(MINUTE);
  expect(notes).toEqual(['Задача «одна» пропущена: компьютер был выключен или спал']);
  expect(turns.map(({ text }) => text)).toEqual([expect.stringContaining('с опозданием')]);
  expect(scheduler.list('chat')).toMatchObject([
    { id: 'recurring', lastRun: { outcome: 'missed', reason: 'компьютер был выключен или спал' } },
  ]);
});

test('a task that came to nothing stays in the list until its chat knows, also if the application is killed', async () => {
  const store = heldStore(once('одна', NOW + MINUTE), once('другая', NOW, { sessionID: 'other' }));
  const attempts: number[] = [];
  // push gives the new length, which is never below zero, so the chat is always said not to have
  // taken the note.
  const first = await openTestScheduler(store, { noteToChat: async () => attempts.push(Date.now()) < 0 });
  await first.answer(refused('refused'));
  vi.setSystemTime(NOW + 26 * HOUR);
  await first.pass(MINUTE);
  // Three tries for two notes: the failed task's note is tried again along with that of the missed
  // one.
  expect(attempts).toHaveLength(3);
  expect(store.tasks).toMatchObject([{ status: 'missed' }, { status: 'failed' }]);
  first.scheduler.dispose();

  const next = await openTestScheduler(store);
  expect(next.notes).toEqual([
    'Задача «одна» пропущена: компьютер был выключен или спал',
    'Задача «другая» не выполнена: because refused',
  ]);
  // Once its chat knows, a missed task leaves the list, while a failed one stays.
  expect(store.tasks).toMatchObject([{ id: 'другая' }]);
  await next.pass(HOUR);
  // The failed task that stays is not told a second time.
  expect(next.notes).toHaveLength(2);
});

// Both kinds of refusal are tried again and again, but only for a day: after 23 hours the task is
// still listed, after 25 it is gone. The note names what stood in the way, not that the
// application was closed.
test.each([
  ['needs-consent', 'она ждала вашего согласия на правила папки этого чата'],
  ['chat-busy', 'чат был занят или ассистент не отвечал'],
] as const)('a run that gets "%s" for a day is missed, and the chat hears why', async (kind, reason) => {
  const store = heldStore(once('одна', NOW));
  const { notes, scheduler } = await openTestScheduler(store, { startTurn: async () => refused(kind) });
  // Advancing the timers lets every retry happen on the way, unlike a jump of the clock.
  await vi.advanceTimersByTimeAsync(23 * HOUR);
  expect([notes.length, scheduler.list().length]).toEqual([0, 1]);
  await vi.advanceTimersByTimeAsync(2 * HOUR);
  expect([notes, scheduler.list()]).toEqual([[`Задача «одна» пропущена: ${reason}`], []]);
});

// The first run is 29 days ahead, far beyond the usual seven days of a recurring task, so its
// expiry has to make room for it.
test('a task for the 31st lives until its run, and a run that was slept through is followed by the next', async () => {
  const store = heldStore();
  const { scheduler, pass, turns } = await openTestScheduler(store);
  scheduler.create(newTask({ kind: 'cron', expression: '0 9 31 * *' }));
  // The third of April, so the run of 31 March was slept through. April has no 31st, which makes
  // 31 May the next run.
  vi.setSystemTime(new Date(2026, 3, 3));
  await pass(MINUTE);
  expect(turns).toEqual([]);
  expect(store.tasks).toMatchObject([{ status: 'active', lastRun: { outcome: 'missed' } }]);
  vi.setSystemTime(new Date(2026, 4, 31, 8, 59));
  await pass(MINUTE);
  expect(turns).toHaveLength(1);
});

// A cron schedule means local time, an interval doesn't. 18:00 is 15:00 UTC in Moscow but 08:00
// UTC in Vladivostok, so the first task moves; the second stays ten hours after 07:00 UTC.
test('a schedule follows the machine into another time zone from the next minute on', async () => {
  vi.stubEnv('TZ', 'Europe/Moscow');
  onTestFinished(() => void vi.unstubAllEnvs());
  vi.setSystemTime(Date.UTC(2026, 2, 2, 7));
  const store = heldStore();
  const { scheduler, pass, untilNextTurn } = await openTestScheduler(store);
  scheduler.create(newTask({ kind: 'cron', expression: '0 18 * * *' }));
  scheduler.create(newTask({ kind: 'every', minutes: 600 }));
  vi.stubEnv('TZ', 'Asia/Vladivostok');
  await pass(MINUTE);
  expect(store.tasks.map(({ nextRunAt }) => nextRunAt)).toEqual([Date.UTC(2026, 2, 2, 8), Date.UTC(2026, 2, 2, 17)]);
  // One of the 60 minutes up to 08:00 UTC has gone by already.
  expect(await untilNextTurn()).toBe(59 * MINUTE);
});

// The jump lands exactly on the due time while the task's timer still has nine minutes to go. The
// deferred run before must not make the check take the task for one that already has a retry
// coming.
test('a task is found due after a sleep, also when its run before was put off', async () => {
  const lastRun = { at: NOW - HOUR, outcome: 'deferred' } as const;
  const { turns, pass } = await openTestScheduler(heldStore(everyTenMinutes('task', NOW + 9 * MINUTE, { lastRun })));
  vi.setSystemTime(NOW + 9 * MINUTE);
  await pass(MINUTE);
  expect(turns).toHaveLength(1);
});

test('two tasks of one chat that are due in the same minute run one after the other', async () => {
  const { scheduler, turns, tell, answer, pass, untilNextTurn } = await openTestScheduler(
    heldStore(once('first', NOW + MINUTE), once('second', NOW + MINUTE)),
  );
  await pass(MINUTE);
  await answer(STARTED);
  tell('session.status', { status: { type: 'busy' } });
  // Retries of the second task come and go in these five minutes, and none may start a turn while
  // the first holds the chat.
  await pass(5 * MINUTE);
  expect(turns).toHaveLength(1);
  expect(scheduler.list()).toMatchObject([
    { id: 'first', status: 'running' },
    { id: 'second', lastRun: { at: NOW + MINUTE, reason: 'The chat is busy with another scheduled task' } },
  ]);
  expect(scheduler.list().map(({ id }) => scheduler.holdsTurn(id))).toEqual([true, false]);

  tell('session.idle');
  expect(await untilNextTurn()).toBeLessThanOrEqual(15 * SECOND);
  // The prompt has no late note, though the run starts some five minutes after its time: it was
  // put off, not slept through.
  expect(turns[1]?.text).toBe('Сработала отложенная задача «second».\n\nСобери сводку');
});

// The extension comes between the mark and the answer. The answer must be recorded on the extended
// task: writing back the one the run began with would undo the new expiry.
test('a task that is extended while its run starts runs once, and keeps its new expiry', async () => {
  const { scheduler, turns, answer, pass } = await openTestScheduler(heldStore(everyTenMinutes('task', NOW + MINUTE)));
  await pass(MINUTE);
  expect(scheduler.extend('chat', 'task')).toMatchObject({ ok: true });
  await pass(SECOND);
  await answer(STARTED);
  await pass(5 * MINUTE);
  expect(turns).toHaveLength(1);
  // Seven days count from the moment of the extension, NOW + 1 minute, and the next slot is ten
  // minutes after the one that ran.
  expect(scheduler.list()).toMatchObject([
    { expiresAt: NOW + MINUTE + 7 * DAY, nextRunAt: NOW + 11 * MINUTE, lastRun: { outcome: 'started' } },
  ]);
});

// The timer was set for the expiry at 5 minutes, which comes before the run at 8. Extending has to
// set it anew.
test('a task that is extended shortly before its end runs at its own time', async () => {
  const store = heldStore(everyTenMinutes('task', NOW + 8 * MINUTE, { expiresAt: NOW + 5 * MINUTE }));
  const { scheduler, untilNextTurn } = await openTestScheduler(store);
  scheduler.extend('chat', 'task');
  expect(await untilNextTurn()).toBe(8 * MINUTE);
});

// The next run would be at 8 minutes, so only a timer set for the earlier expiry can end the task
// after 90 seconds.
test('a recurring task ends at the moment of its expiry', async () => {
  const store = heldStore(everyTenMinutes('task', NOW + 8 * MINUTE, { expiresAt: NOW + 90 * SECOND }));
  const { scheduler, pass } = await openTestScheduler(store);
  await pass(90 * SECOND);
  expect(scheduler.list()).toMatchObject([{ status: 'expired', nextRunAt: null }]);
});

// With the clock at NOW - 30 minutes, the old ten-minute timer rings at NOW - 20. The run is still
// 30 minutes off then, so it is waited for again: 40 minutes in all.
test('a task waits for its moment by the clock, which may be set back', async () => {
  const { untilNextTurn } = await openTestScheduler(heldStore(once('task', NOW + 10 * MINUTE)));
  vi.setSystemTime(NOW - 30 * MINUTE);
  expect(await untilNextTurn()).toBe(40 * MINUTE);
});

// Waiting for the stored moment would take 5 hours and 10 minutes. A short interval is planned
// afresh instead: ten minutes, and up to one more until the change is noticed.
test('a task that repeats every few minutes goes on when a clock that was hours ahead is put right', async () => {
  const { untilNextTurn } = await openTestScheduler(heldStore(everyTenMinutes('task', NOW + 10 * MINUTE)));
  vi.setSystemTime(NOW - 5 * 60 * MINUTE);
  expect(await untilNextTurn()).toBeLessThanOrEqual(11 * MINUTE);
});

// The expiry comes one second after the start, and the answer only minutes later. It may add the
// last run but not bring the task back to life, so exactly one change is told and the chat is not
// held.
test('a task that expires while its run starts stays expired, and knows of the run', async () => {
  const expiresAt = NOW + MINUTE + SECOND;
  const store = heldStore(everyTenMinutes('task', NOW + MINUTE, { expiresAt }));
  const { scheduler, seen, answer, pass, untilNextTurn } = await openTestScheduler(store);
  await pass(3 * MINUTE);
  const told = seen.length;
  await answer(STARTED);
  expect(seen.slice(told)).toMatchObject([{ status: 'expired', nextRunAt: null, lastRun: { outcome: 'started' } }]);
  expect(scheduler.holdsTurn('task')).toBe(false);
  expect(await untilNextTurn()).toBeNull();
});

// There is no 31 February, so opening the scheduler already ends the task, and an extension would
// have no run to lead to.
test('a recurring task whose schedule has no next run expires, and cannot be extended', async () => {
  const schedule = { kind: 'cron', expression: '0 0 31 2 *' } as const;
  const { scheduler, turns } = await openTestScheduler(heldStore(testTask('task', { schedule })));
  expect(scheduler.list()).toMatchObject([{ status: 'expired' }]);
  expect(scheduler.extend('chat', 'task')).toEqual({ ok: false, reason: 'That schedule never runs' });
  expect(turns).toEqual([]);
});

test('the turn of a task that was removed during its start is stopped', async () => {
  const { scheduler, aborted, answer, pass } = await openTestScheduler(heldStore(once('task', NOW + MINUTE)));
  await pass(MINUTE);
  // A chat can remove only its own tasks.
  expect(scheduler.remove('other', 'task')).toMatchObject({ ok: false });
  expect(scheduler.remove('chat', 'task')).toMatchObject({ ok: true });
  await answer(STARTED);
  // The chat accepted the turn after its task was gone. Nothing would follow that turn any more,
  // so it is aborted.
  expect(aborted).toEqual(['chat']);
  expect(scheduler.list()).toEqual([]);
});

test('a run that holds its chat for half an hour gives way, and gets the chat back if the next one fails', async () => {
  const { scheduler, answer, tell, pass, untilNextTurn } = await openTestScheduler(
    heldStore(once('long', NOW + MINUTE), once('next', NOW + 2 * MINUTE)),
  );
  await pass(MINUTE);
  await answer(STARTED);
  tell('session.status', { status: { type: 'busy' } });
  // The hold began with the run at NOW + 1 minute and lasts 30 minutes, although the second task
  // was due a minute after it.
  expect(await untilNextTurn()).toBe(30 * MINUTE);
  await answer(refused('chat-busy'));
  // The refused run returns the hold it took over, as the long turn is still going on.
  expect(scheduler.holdsTurn('long')).toBe(true);

  // An end that comes before the new turn is seen at work is the old one's, however often it is told.
  await untilNextTurn();
  tell('session.error', { error: { name: 'ProviderError' } });
  tell('session.idle');
  await answer(STARTED);
  // The new turn hasn't been seen at work yet, so this idle can't be its end.
  tell('session.idle');
  expect(scheduler.list()).toMatchObject([
    { id: 'long', status: 'failed' },
    { id: 'next', status: 'running' },
  ]);
  tell('session.status', { status: { type: 'busy' } });
  tell('session.idle');
  // Busy and then idle make a full turn of the second task, which is done and leaves the list. The
  // failed one stays.
  expect(scheduler.list()).toMatchObject([{ id: 'long' }]);
});

// The busy status makes the idle look like the end of the new turn. The refusal shows that no new
// turn existed, so the end is credited to the long run, which is done and leaves the list.
test('a run that ends while the next one is refused has ended', async () => {
  const { scheduler, answer, tell, untilNextTurn } = await openTestScheduler(
    heldStore(once('long', NOW), once('next', NOW + MINUTE)),
  );
  await answer(STARTED);
  tell('session.status', { status: { type: 'busy' } });
  await untilNextTurn();
  tell('session.status', { status: { type: 'busy' } });
  tell('session.idle');
  await answer(refused('chat-busy'));
  expect(scheduler.list()).toMatchObject([{ id: 'next' }]);
});

// The removed task can no longer be found when the refusal arrives, yet its hold must still go
// back to the run it was taken from.
test('a run keeps its chat when the next one is removed before it has started', async () => {
  const { scheduler, answer, untilNextTurn } = await openTestScheduler(
    heldStore(once('long', NOW), once('next', NOW + MINUTE)),
  );
  await answer(STARTED);
  await untilNextTurn();
  scheduler.remove('chat', 'next');
  await answer(refused('chat-busy'));
  expect(scheduler.holdsTurn('long')).toBe(true);
});

// Both runs are of the same task, so its id can't tell them apart: the idle belongs to the first
// run and must not end the wait of the second.
test('a run that waits for consent goes on waiting when the one before it ends', async () => {
  const { scheduler, answer, tell, pass, untilNextTurn } = await openTestScheduler(
    heldStore(everyTenMinutes('task', NOW + MINUTE)),
  );
  await pass(MINUTE);
  await answer(STARTED);
  tell('session.status', { status: { type: 'busy' } });
  await untilNextTurn();
  await answer(refused('needs-consent'));
  tell('session.idle');
  expect(scheduler.list()).toMatchObject([{ status: 'awaiting-permission', lastRun: { outcome: 'deferred' } }]);
  expect(await untilNextTurn()).toBe(MINUTE);
});

test('the end of a turn is noticed though the engine was restarted for it, or it came before the answer', async () => {
  const { scheduler, seen, answer, tell, pass } = await openTestScheduler(
    heldStore(once('restarted', NOW + MINUTE), once('short', NOW + 2 * MINUTE)),
  );
  await pass(MINUTE);
  // The engine may be restarting for this very start, so the run keeps its chat and is still
  // followed.
  scheduler.engineLost();
  await answer(STARTED);
  tell('session.status', { status: { type: 'busy' } });
  tell('session.idle');
  expect(scheduler.list()).toMatchObject([{ id: 'short' }]);

  await pass(MINUTE);
  tell('session.status', { status: { type: 'busy' } });
  tell('session.idle');
  // Until the answer comes, the end is only remembered: a task can't be done before it is known to
  // have started.
  expect(scheduler.list()).toMatchObject([{ status: 'active' }]);
  await answer(STARTED);
  expect(seen.at(-1)).toMatchObject({ id: 'short', status: 'done', lastRun: { outcome: 'started' } });
  expect(scheduler.list()).toEqual([]);
});

test("a folder's consent is waited for longer and longer, and the window is told once for a chat", async () => {
  const { consentWaits, scheduler, answer, untilNextTurn } = await openTestScheduler(
    heldStore(once('first', NOW), once('second', NOW + 46 * MINUTE)),
  );
  const waits: (number | null)[] = [];
  for (let retry = 0; retry < 6; retry += 1) {
    await answer(refused('needs-consent'));
    waits.push(await untilNextTurn());
  }
  // The delay doubles up to 15 minutes. The six waits add up to 45 minutes, so the second task,
  // due at 46, comes one minute after the last of them.
  expect(waits).toEqual([1, 2, 4, 8, 15, 15].map((minutes) => minutes * MINUTE));
  await answer(refused('needs-consent'));
  // The last run still bears the time of the first refusal, however many retries followed.
  expect(scheduler.list()).toMatchObject([{ lastRun: { at: NOW, outcome: 'deferred' } }, {}]);
  expect(await untilNextTurn()).toBe(MINUTE);
  await answer(refused('needs-consent'));
  expect(consentWaits).toEqual([true]);
  scheduler.remove('chat', 'first');
  // The second task still waits in that chat, so the window is told of the end only when the last
  // wait goes.
  expect(consentWaits).toEqual([true]);
  scheduler.removeSession('chat');
  expect(consentWaits).toEqual([true, false]);
});

test('the window learns what the person would agree to, and the task runs soon after they have', async () => {
  const consent = { directory: '/chat', weakenings: ['свои навыки'], state: 'skills=1' };
  const held: HeadlessResult = { ok: false, kind: 'needs-consent', reason: '', consent };
  const told: unknown[] = [];
  const { scheduler, answer, untilNextTurn } = await openTestScheduler(heldStore(once('first', NOW)), {
    onConsentWaiting: (_, wait) => told.push(wait?.consent),
  });
  await answer(held);
  expect(await untilNextTurn()).toBe(MINUTE);
  await answer(held);
  expect(scheduler.consentWaits()).toEqual([{ sessionID: 'chat', consent }]);
  scheduler.consentGiven();
  // The second refusal would have meant a wait of two minutes; consent cuts it to a second.
  expect(await untilNextTurn()).toBe(SECOND);
  await answer(STARTED);
  // The repeated refusal with the same consent is not told again, and the end of the wait is told
  // as undefined.
  expect([told, scheduler.consentWaits()]).toEqual([[consent, undefined], []]);
});

test('a chat hears of a missed run only when no other run is at work there', async () => {
  const { notes, answer, tell, pass } = await openTestScheduler(
    heldStore(once('идёт', NOW + MINUTE), once('первая', NOW + 2 * MINUTE), once('вторая', NOW + 2 * MINUTE)),
  );
  await pass(MINUTE);
  await answer(STARTED);
  tell('session.status', { status: { type: 'busy' } });
  vi.setSystemTime(NOW + 26 * HOUR);
  await pass(2 * MINUTE);
  // By now the run has held the chat far longer than half an hour. Other runs need not wait for it
  // any more, but notes do until its turn ends.
  expect(notes).toEqual([]);
  tell('session.idle');
  await pass(0);
  expect(notes).toEqual(
    ['первая', 'вторая'].map((title) => `Задача «${title}» пропущена: компьютер был выключен или спал`),
  );
});

test('a deleted chat takes its tasks with it', async () => {
  const { scheduler, tell, untilNextTurn } = await openTestScheduler(
    heldStore(once('gone', NOW + MINUTE), once('kept', NOW + 2 * HOUR, { sessionID: 'other' })),
  );
  tell('session.deleted', { info: { id: 'chat' } });
  expect(scheduler.list().map(({ id }) => id)).toEqual(['kept']);
  // The kept task is due in two hours, which is further than untilNextTurn looks, so null says
  // only that the deleted chat's task didn't run.
  expect(await untilNextTurn()).toBeNull();
});

// The limit is reached in every case, yet only the last one, otherwise valid, is refused for it: a
// request's own faults come first. 1e12 minutes is a finite number beyond the range of Date, while
// 1e305 overflows to Infinity once turned into milliseconds. 10,080 minutes are exactly seven
// days, already too long.
test.each<[TaskWhen, fields: Partial<NewTask>, reason: string]>([
  [{ kind: 'after', minutes: 0 }, { title: ' ' }, 'The title must be 1-80 characters'],
  [{ kind: 'after', minutes: 5 }, { title: 'я'.repeat(81) }, 'The title must be 1-80 characters'],
  [{ kind: 'after', minutes: 5 }, { prompt: 'я'.repeat(4001) }, 'The prompt must be 1-4000 characters'],
  [{ kind: 'after', minutes: 1.5 }, {}, 'The delay must be a whole number of minutes, at least 1'],
  [{ kind: 'after', minutes: 1e12 }, {}, 'That moment lies further ahead than dates reach'],
  [{ kind: 'after', minutes: 1e305 }, {}, 'That moment lies further ahead than dates reach'],
  [{ kind: 'at', at: NOW }, {}, 'That moment has already passed'],
  [{ kind: 'every', minutes: 0 }, {}, 'The interval must be a whole number of minutes, at least 1'],
  [{ kind: 'every', minutes: 10_080 }, {}, 'The interval is not shorter than the 7 days'],
  [{ kind: 'cron', expression: '* * * *' }, {}, 'A schedule has exactly five fields'],
  [{ kind: 'cron', expression: '0 0 31 2 *' }, {}, 'That schedule never runs'],
  [{ kind: 'cron', expression: '0 9 * * *' }, {}, 'The limit of 10 active tasks is reached'],
])('with ten live tasks, one for %j with %j is refused: %s', async (when, fields, reason) => {
  // Each live task has a chat of its own, so the limit counts across chats.
  const live = Array.from({ length: 10 }, (_, index) => once(`${index}`, NOW + DAY, { sessionID: `chat-${index}` }));
  const store = heldStore(...live, once('over', NOW, { status: 'failed' }));
  const { scheduler } = await openTestScheduler(store);
  expect(scheduler.create(newTask(when, fields))).toEqual({ ok: false, reason: expect.stringContaining(reason) });
  expect(store.tasks).toHaveLength(11);
});

// These sit just inside the limits: one millisecond ahead is enough, and 10,079 minutes is the
// longest interval. As its first run falls a minute short of seven days, its expiry is set a day
// after that run. One-time tasks don't expire.
test.each<[TaskWhen, nextRunAt: number, expiresAt: number | null]>([
  [{ kind: 'after', minutes: 30 * 24 * 60 }, NOW + 30 * DAY, null],
  [{ kind: 'at', at: NOW + 1 }, NOW + 1, null],
  [{ kind: 'every', minutes: 10_079 }, NOW + 7 * DAY - MINUTE, NOW + 8 * DAY - MINUTE],
  [{ kind: 'cron', expression: '30 9 * * *' }, NOW + 30 * MINUTE, NOW + 7 * DAY],
])('a task for %j is made', async (when, nextRunAt, expiresAt) => {
  const store = heldStore();
  const { scheduler } = await openTestScheduler(store, { newId: () => 'new' });
  scheduler.create(newTask(when));
  expect(store.tasks).toMatchObject([{ id: 'new', status: 'active', nextRunAt, expiresAt, lastRun: null }]);
});

test('what cannot be saved is not done', async () => {
  const store = heldStore(everyTenMinutes('task', NOW + MINUTE));
  const { scheduler, untilNextTurn } = await openTestScheduler(store);
  const before = scheduler.list();
  store.isFull = true;
  const answers = [
    scheduler.create(newTask({ kind: 'after', minutes: 5 })),
    scheduler.remove('chat', 'task'),
    scheduler.extend('chat', 'task'),
    scheduler.pause('chat', 'task'),
  ];
  for (const answer of answers) expect(answer).toMatchObject({ reason: expect.stringContaining('could not save') });
  expect(scheduler.list()).toEqual(before);
  store.isFull = false;
  // The task still runs at its time: neither the removal nor the pause has left anything behind in
  // memory.
  expect(await untilNextTurn()).toBe(MINUTE);
});

// An unreadable store is not an empty one. Saving an empty list over it would lose the tasks, so
// every request is refused and no timer is set.
test('tasks that cannot be read are unavailable, and nothing is written over them', async () => {
  const save = vi.fn();
  const load = () => {
    throw new Error('Permission denied');
  };
  const { scheduler, lines } = await openTestScheduler({ load, save });
  expect(lines).toEqual(['tasks: the store could not be read; tasks are unavailable']);
  const unavailable = { ok: false, reason: expect.stringContaining('unavailable') };
  expect(scheduler.create(newTask({ kind: 'after', minutes: 5 }))).toEqual(unavailable);
  expect(scheduler.tasksOf('chat')).toEqual(unavailable);
  scheduler.pauseAll();
  scheduler.resumeAll();
  expect(save).not.toHaveBeenCalled();
  expect(vi.getTimerCount()).toBe(0);
});

test('an answer that comes after the account has gone changes nothing: the file may be in other hands', async () => {
  const store = heldStore(once('task', NOW + MINUTE));
  const { scheduler, answer, pass } = await openTestScheduler(store);
  await pass(MINUTE);
  scheduler.dispose();
  const atTheEnd = store.tasks;
  await answer(refused('refused'));
  // Compares by identity: even an equal list written anew would fail here.
  expect(store.tasks).toBe(atTheEnd);
  expect(vi.getTimerCount()).toBe(0);
});
