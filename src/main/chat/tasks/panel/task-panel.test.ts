/*
 * Drives the task panel with a real scheduler, fake timers and a chat made of stubs. The helper
 * openPanel makes one recurring task and puts what reaches the chat into a single list, so a test
 * can check the order of runs, rejections, aborts and notes as well as their content. Stopping
 * resolves before the chat has been told; the tests therefore move the clock on to let the note
 * and the reply follow. A test may replace single chat methods, and such a replacement no longer
 * records its calls unless it does so itself.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import type { ChatResult } from '../../../../shared/chat-result.ts';
import { refusal, success } from '../../../../shared/result.ts';
import type { TaskStatus } from '../../../../shared/task-board.ts';
import { createTestLog } from '../../../server/test-log.ts';
import { realClock } from '../../../time/clock.ts';
import type { HeadlessRefusal, HeadlessResult, HeadlessTurn } from '../../turns/headless-turns.ts';
import { createScheduler } from '../scheduler/scheduler.ts';
import { heldTasks, testTask } from '../test-tasks.ts';
import type { StopServices } from './stop-task.ts';
import { createTaskPanel } from './task-panel.ts';

const CHAT = { sessionID: 'chat', directory: '/chats/one' };
const NOTE = { ...CHAT, kind: 'task-stopped', text: 'Вы остановили задачу «Сводка» (каждые 5 минут)' };
const TASK = { ...CHAT, modelID: 'a-model', title: 'Сводка', prompt: 'Собери сводку' };
/**
 * Stands for a reply that doesn't settle, so a test can end while the turn is still open.
 */
const NEVER = new Promise<never>(() => {});
const MINUTE_MS = 60_000;

/** A chat with a task for every five minutes. */
function openPanel(chat: Partial<ReturnType<StopServices['chat']>> = {}) {
  vi.useFakeTimers({ now: new Date('2025-03-04T18:00') });
  onTestFinished(() => void vi.useRealTimers());
  const { logger, lines } = createTestLog();
  const calls: unknown[] = [];
  const account = new AbortController();
  const startTurn = async ({ text, hidden }: HeadlessTurn): Promise<HeadlessResult> => {
    // Hidden turns are the agent's replies to a stop note; the others are runs of the task itself.
    calls.push(hidden ? text : 'run');
    return { ok: true };
  };
  const scheduler = createScheduler({
    store: { load: () => [], save() {} },
    clock: realClock,
    // The services are declared further down and read when a turn begins, so a test's own
    // startTurn serves the scheduler too.
    startTurn: (turn) => services.startTurn(turn),
    // The push gives the new length, so the answer is true. A note from the scheduler itself lands
    // in the same list and would break an exact comparison.
    noteToChat: async (note) => calls.push(note) > 0,
    logger,
  });
  scheduler.start();
  onTestFinished(scheduler.dispose);
  const services: ReturnType<StopServices['chat']> = {
    async rejectPendingPermissions(session) {
      calls.push({ reject: session });
      return success(0);
    },
    async abortUntilIdle(session, isStillOurs) {
      // Asking here shows whether the scheduler still held the turn at the moment of the abort.
      // The refusal as default answer lets the tests see that the task is removed all the same.
      calls.push({ abort: session, isStillOurs: isStillOurs?.() });
      return refusal('The turn did not stop');
    },
    sessionStatus: async () => success('idle'),
    async postNote(note) {
      calls.push(note);
      return true;
    },
    startTurn,
    ...chat,
  };
  const panel = createTaskPanel(scheduler, realClock, { chat: () => services, logger, signal: account.signal });
  const made = scheduler.create({ ...TASK, when: { kind: 'every', minutes: 5 } });
  const id = made.ok ? made.task.id : '';
  const stop = () => panel.command({ sessionID: 'chat', id, command: 'stop' });
  return { panel, scheduler, calls, lines, account, stop, id };
}

test('the board begins with what waits for the person, and keeps the order of making within a status', () => {
  const { scheduler } = openPanel();
  const statuses: readonly TaskStatus[] = ['expired', 'active', 'failed', 'paused', 'running', 'awaiting-permission'];
  const tasks = statuses.map((status) => testTask(status, { status }));
  // The held tasks replace the scheduler's own list. The task in chat b comes right after the
  // active one: it shares that status and was made later.
  const panel = createTaskPanel(
    { ...scheduler, ...heldTasks(...tasks, testTask('later', { sessionID: 'b' })) },
    realClock,
  );
  const board = panel.board().scheduled.map(({ id, sessionID }) => `${id} in ${sessionID}`);
  expect(board).toEqual([
    'awaiting-permission in chat',
    'running in chat',
    'active in chat',
    'later in b',
    'paused in chat',
    'failed in chat',
    'expired in chat',
  ]);
  expect(panel.list('b').map(({ id }) => id)).toEqual(['later']);
});

test('a task is stopped at once, and the chat hears of it when it rests', async () => {
  const statuses: ChatResult<'idle' | 'busy'>[] = [success('busy'), refusal('No engine')];
  const { panel, calls, stop } = openPanel({ sessionStatus: async () => statuses.shift() ?? success('idle') });
  // The second stop finds the task gone and still succeeds, without a second note.
  expect(await Promise.all([stop(), stop()])).toEqual([success(null), success(null)]);
  expect(panel.board().scheduled).toEqual([]);
  // The chat was busy at the first look, so nothing has been posted yet.
  expect(calls).toEqual([]);
  // The attempts fall at 0, 2000 and 4000 ms and meet a busy chat, a refusal and then an idle
  // chat. Note and reply both go out at the third.
  await vi.advanceTimersByTimeAsync(4000);
  expect(calls).toEqual([
    NOTE,
    `${NOTE.text}. Ответь человеку одной-двумя короткими фразами: подтверди, что задача «Сводка» остановлена, и предложи вернуть её, если нужно, — например, с другим расписанием. Задач не создавай.`,
  ]);
});

test('a run that goes on is stopped first, and the task goes even if the run does not end', async () => {
  const { panel, calls, stop } = openPanel();
  await vi.advanceTimersByTimeAsync(5 * MINUTE_MS);
  expect(await stop()).toEqual(success(null));
  expect(panel.list('chat')).toEqual([]);
  // The rejection of open permissions precedes the abort, and the note follows both. The agent's
  // reply comes after these four and is left out.
  expect(calls.slice(0, 4)).toEqual(['run', { reject: CHAT }, { abort: CHAT, isStillOurs: true }, NOTE]);
});

test('a task that is stopped while it starts is told as stopped, and not as failed', async () => {
  let cutOff = (_: HeadlessResult) => {};
  const { panel, scheduler, calls } = openPanel({
    // The start of the run hangs until cutOff is called, which keeps the task in the outcome
    // 'starting' while it is being stopped.
    startTurn: ({ hidden }) => (hidden ? NEVER : new Promise((resolve) => (cutOff = resolve))),
    async abortUntilIdle(_, isStillOurs) {
      if (isStillOurs?.()) cutOff({ ok: false, kind: 'refused', reason: 'Ход остановлен до отправки.' });
      // Gives the scheduler time to take in the refused start before stopTask goes on. A task
      // still in its list would be marked as failed in this gap.
      await vi.advanceTimersByTimeAsync(500);
      return success(null);
    },
  });
  const made = scheduler.create({ ...TASK, when: { kind: 'after', minutes: 1 } });
  await vi.advanceTimersByTimeAsync(MINUTE_MS);
  const seen: TaskStatus[] = [];
  // Collects the statuses of the whole list at each change from here on.
  scheduler.onChange(() => seen.push(...scheduler.list().map(({ status }) => status)));
  const id = made.ok ? made.task.id : '';
  expect(await panel.command({ sessionID: 'chat', id, command: 'stop' })).toEqual(success(null));
  await vi.advanceTimersByTimeAsync(0);
  // One change was seen, the removal, with the five-minute task from openPanel left as the sole
  // active one. A failed status in between would show up here.
  expect([scheduler.holdsTurn(id), seen]).toEqual([false, ['active']]);
  const text = expect.stringMatching(/^Вы остановили задачу «Сводка»/);
  // The pattern leaves the schedule open, as this task runs once and not every five minutes. A
  // scheduler's note about a failure would be a third entry.
  expect(calls).toEqual([{ reject: CHAT }, { ...NOTE, text }]);
});

test('a note that the engine does not take is given up after a quarter of an hour, or with the account', async () => {
  const attempts: number[] = [];
  const postNote = async () => {
    attempts.push(Date.now());
    if (attempts.length === 1) throw new Error('Gone');
    return false;
  };
  const first = openPanel({ postNote });
  await first.stop();
  await vi.advanceTimersByTimeAsync(20 * MINUTE_MS);
  // Attempts start at 0 and come 2000 ms apart while the time is below 900 000, which makes 450.
  // The last is at 898 000.
  expect(attempts).toHaveLength(450);
  // The first attempt throws and is logged; the 449 that merely return false leave no line of
  // their own.
  expect(first.lines).toEqual([
    'tasks: the stop note is waiting for the engine',
    'tasks: the stop note did not reach the chat',
  ]);

  const second = openPanel({ postNote });
  await second.stop();
  second.account.abort();
  // No time needs to pass: the abort ends the pause between two attempts, and the loop then gives
  // up.
  await vi.advanceTimersByTimeAsync(0);
  expect(second.lines).toEqual(['tasks: the stop note did not reach the chat']);
  expect(second.calls).toEqual([]);
});

test('the reply is asked for again while the chat is busy, and not where it can never come', async () => {
  const kinds: HeadlessRefusal[] = ['chat-busy', 'engine-not-ready', 'no-chat', 'chat-busy'];
  const startTurn = async (): Promise<HeadlessResult> => ({ ok: false, kind: kinds.shift() ?? 'refused', reason: '' });
  const { stop, lines } = openPanel({ startTurn });
  await stop();
  await vi.advanceTimersByTimeAsync(MINUTE_MS);
  // The first two kinds are waited out, and 'no-chat' ends the loop at the third call. The entry
  // left over shows that there was no fourth.
  expect(kinds).toEqual(['chat-busy']);
  expect(lines).toEqual(['tasks: the reply to the stop note was not started']);
});

test('a task of another chat is neither extended nor removed', async () => {
  const { panel, id } = openPanel();
  const command = (name: 'extend' | 'remove', sessionID: string) => panel.command({ sessionID, id, command: name });
  const unknown = refusal('There is no such task in this chat');
  expect([await command('extend', 'other'), await command('remove', 'other')]).toEqual([unknown, unknown]);
  // The removal from the right chat succeeds, so the earlier command from the other chat has left
  // the task in place.
  expect([await command('extend', 'chat'), await command('remove', 'chat')]).toEqual([success(null), success(null)]);
});
