/*
 * Runs a task through a real sequence of events on a fake clock and compares what becomes of it
 * with a table row. A row names a situation, which is a list of causes, and one more cause;
 * happen() opens a scheduler, lets the task come due and applies them in order. outcome() then
 * reads the status, the last run and the time until the next turn. One table is for a one-time
 * task and one for a recurring task, so the same situation can be compared between them.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { TaskStatus } from '../../../../shared/task-board.ts';
import type { ScheduledTask, TaskRun } from '../scheduled-task.ts';
import { testTask } from '../test-tasks.ts';
import { heldStore, openTestScheduler, refused, STARTED, type TestScheduler } from './test-scheduler.ts';

/**
 * Months count from zero, so this is 2 March 2026, 9:00 UTC.
 */
const NOW = Date.UTC(2026, 2, 2, 9);
const SECOND = 1000;
const MINUTE = 60 * SECOND;

// The clock starts a second early, so the scheduler is already open when the task comes due.
// Started at NOW or later, the run could be treated as one to catch up with.
beforeEach(() => void vi.useFakeTimers({ now: NOW - SECOND }));
// The fake clock is global, and would otherwise leak from one test into the next.
afterEach(() => void vi.useRealTimers());

// Both are due now; the recurring one again in ten minutes.
const ONCE = testTask('task', { schedule: { kind: 'once', runAt: NOW }, createdAt: NOW - MINUTE, nextRunAt: NOW });
/**
 * Created one interval before NOW, so the run at NOW is its first. The expiry lies a week away,
 * far beyond the minutes that the rows let pass, so no row ends in "expired".
 */
const RECURRING = testTask('task', {
  schedule: { kind: 'cron', expression: '*/10 * * * *', everyMinutes: 10 },
  createdAt: NOW - 10 * MINUTE,
  expiresAt: NOW + 7 * 24 * 60 * MINUTE,
  nextRunAt: NOW,
});

/**
 * The store travels with the scene because a restart needs it: what it holds is all that the next
 * scheduler learns of the last one.
 */
interface Scene extends TestScheduler {
  readonly store: ReturnType<typeof heldStore>;
}

/**
 * Serves both the first start and the restart. After a restart the store holds whatever the
 * earlier scheduler saved, not the task as the test made it.
 */
async function open(store: ReturnType<typeof heldStore>): Promise<Scene> {
  return { ...(await openTestScheduler(store)), store };
}

/**
 * The keys appear in the rows and in the test titles. A cause may give back a new scene, as the
 * restart does; one that gives back nothing leaves the present scene in use.
 */
const CAUSES = {
  'the turn is started': ({ answer }) => answer(STARTED),
  'the turn is started, and asks at once': async (scene) => {
    // The events overtake the answer to the start: the question is there before the scheduler
    // hears that its run was accepted. The rows expect "awaiting-permission", so the question must
    // not be lost while the start is pending.
    scene.tell('session.status', { status: { type: 'busy' } });
    CAUSES['the person is asked'](scene);
    await scene.answer(STARTED);
  },
  'the turn is started, and fails at once': async (scene) => {
    scene.tell('session.status', { status: { type: 'busy' } });
    // The error and the end of the turn both come before the start is answered. The error must
    // win: the one-time row expects "failed", although an idle session alone would make the task
    // "done".
    CAUSES['the turn fails'](scene);
    CAUSES['the turn ends'](scene);
    await scene.answer(STARTED);
  },
  'chat-busy': ({ answer }) => answer(refused('chat-busy')),
  'engine-busy': ({ answer }) => answer(refused('engine-busy')),
  'engine-not-ready': ({ answer }) => answer(refused('engine-not-ready')),
  // Treated as passing, like the busy and not-ready answers above: the task stays active and the
  // same run is tried again after 15 seconds.
  unavailable: ({ answer }) => answer(refused('unavailable')),
  'no-session-token': ({ answer }) => answer(refused('no-session-token')),
  'needs-consent': ({ answer }) => answer(refused('needs-consent')),
  'no-chat': ({ answer }) => answer(refused('no-chat')),
  // The one refusal that is recorded as a failed run. The other kinds leave the outcome
  // "deferred", even where the task itself fails, as with "no-chat".
  refused: ({ answer }) => answer(refused('refused')),
  'a minute passes': ({ pass }) => pass(MINUTE),
  'a quarter of an hour passes': ({ pass }) => pass(15 * MINUTE),
  'the person is asked': ({ tell, scheduler }) => {
    // The id has to match the requestID in "the person answers", or the reply would belong to
    // another question.
    tell('permission.asked', { id: 'permission' });
    scheduler.permissionShown('permission');
  },
  'the person answers': ({ tell }) => tell('permission.replied', { requestID: 'permission' }),
  'the turn ends': ({ tell }) => tell('session.idle'),
  'the turn fails': ({ tell }) => tell('session.error', { error: { name: 'ProviderError' } }),
  'the turn is stopped': ({ tell }) => tell('session.error', { error: { name: 'MessageAbortedError' } }),
  'the engine is lost': ({ scheduler }) => scheduler.engineLost(),
  'events are missed': ({ scheduler }) => scheduler.streamGap(new Set(['chat'])),
  'events are missed of a turn that goes on': ({ scheduler }) => scheduler.streamGap(new Set()),
  'the person signs out': ({ scheduler }) => scheduler.pauseAll(),
  'the person signs in': ({ scheduler }) => scheduler.resumeAll(),
  'it is paused': ({ scheduler }) => void scheduler.pause('chat', 'task'),
  'it is resumed': ({ scheduler }) => void scheduler.resume('chat', 'task'),
  'it is extended': ({ scheduler }) => void scheduler.extend('chat', 'task'),
  'the application is killed, and started': ({ scheduler, store }) => {
    // Disposing first keeps two schedulers from working on one store. The fake clock doesn't move
    // in between, so the restart comes at the very moment of the kill and no run grows late
    // through it.
    scheduler.dispose();
    return open(store);
  },
} satisfies Record<string, (scene: Scene) => unknown>;
/**
 * Taken from the keys, so a misspelt cause in a situation or a row is a type error.
 */
type Cause = keyof typeof CAUSES;

/** What has happened to a task whose moment came, until the row's own cause. */
const SITUATIONS = {
  starting: [],
  running: ['the turn is started'],
  asking: ['the turn is started', 'the person is asked'],
  'running for long': ['the turn is started', 'a quarter of an hour passes'],
  'asking for long': ['the turn is started', 'the person is asked', 'a quarter of an hour passes'],
  'waiting for consent': ['needs-consent'],
  'trying again for consent': ['needs-consent', 'a minute passes'],
  'put off': ['chat-busy'],
  'signed out': ['chat-busy', 'the person signs out'],
  'signed out without consent': ['needs-consent', 'the person signs out'],
  'paused by hand': ['chat-busy', 'it is paused'],
} satisfies Record<string, readonly Cause[]>;

/** When the next turn is started; or none is, and the task stays in the list or leaves it. */
type Then = number | 'stays' | 'leaves';
/**
 * The four places after the cause stand in the order of the array that outcome() returns. A number
 * in the last place is in milliseconds, counted from the row's own cause and not from NOW.
 */
type Row = readonly [
  situation: keyof typeof SITUATIONS,
  cause: Cause,
  status: TaskStatus,
  lastRun: TaskRun['outcome'],
  reason: string | undefined,
  then: Then,
];

/**
 * The store holds this one task from the start, so the scheduler loads it as it would after any
 * launch.
 */
async function happen(task: ScheduledTask, causes: readonly Cause[]): Promise<Scene> {
  let scene = await open(heldStore(task));
  // Brings the clock to NOW, where the task comes due and its start waits for an answer. That is
  // why the situation "starting" needs no causes.
  await scene.pass(SECOND);
  for (const cause of causes) {
    // Awaited one by one, because each cause builds on the state that the one before has left.
    const next: unknown = await CAUSES[cause](scene);
    // Any truthy result is taken for the new scene. The causes that call pause, resume and extend
    // therefore discard their results with void; without it, a result could replace the scene and
    // break the causes after it.
    if (next) scene = next as Scene;
    // The engine tells of the turn once it has begun.
    if (cause === 'the turn is started') scene.tell('session.status', { status: { type: 'busy' } });
  }
  return scene;
}

async function outcome(task: ScheduledTask, situation: Row[0], cause: Cause) {
  // Taken from the scene that comes back, so after a restart the new scheduler is questioned and
  // not the disposed one.
  const { seen, scheduler, untilNextTurn } = await happen(task, [...SITUATIONS[situation], cause]);
  const [listed] = scheduler.list();
  // A finished one-time task is no longer in the list, so its status and last run come from the
  // record seen last.
  const { status, lastRun } = listed ?? seen.at(-1) ?? task;
  // The ?? matters: 0 means that the next turn starts at once, and || would turn it into "stays".
  // A task that has left the list is not waited for.
  const then = listed ? ((await untilNextTurn()) ?? 'stays') : 'leaves';
  return [status, lastRun?.outcome, lastRun?.reason, then];
}

/**
 * These texts are written out here, not imported, so a change to the wording that the person reads
 * makes rows fail.
 */
const CUT_OFF = 'ассистент остановился, пока задача выполнялась';
/**
 * Expected when the application ends before the start was answered; CUT_OFF is for a run that was
 * known to have begun.
 */
const START_UNKNOWN = 'ассистент остановился в момент запуска, и неизвестно, успела ли задача начаться';
const TURN_FAILED = 'ход закончился ошибкой';
const SIGNED_OUT = 'вы были не в аккаунте';

// Waiting times grow only for consent: the first refusal is retried after one minute, the second
// after two, while a busy chat is tried again after 15 seconds. A run put off and then resumed
// expects 0, as its moment has passed but lies less than a day back. A row that "leaves" has ended
// as "done"; a failed task stays.
test.each<Row>([
  ['starting', 'the turn is started', 'running', 'started', undefined, 'stays'],
  ['starting', 'the turn is started, and asks at once', 'awaiting-permission', 'started', undefined, 'stays'],
  ['starting', 'the turn is started, and fails at once', 'failed', 'ended-with-error', TURN_FAILED, 'stays'],
  ['starting', 'chat-busy', 'active', 'deferred', 'because chat-busy', 15 * SECOND],
  ['starting', 'engine-busy', 'active', 'deferred', 'because engine-busy', 15 * SECOND],
  ['starting', 'engine-not-ready', 'active', 'deferred', 'because engine-not-ready', 15 * SECOND],
  ['starting', 'unavailable', 'active', 'deferred', 'because unavailable', 15 * SECOND],
  ['starting', 'no-session-token', 'paused', 'deferred', SIGNED_OUT, 'stays'],
  ['starting', 'needs-consent', 'awaiting-permission', 'deferred', 'because needs-consent', MINUTE],
  ['starting', 'no-chat', 'failed', 'deferred', 'because no-chat', 'stays'],
  ['starting', 'refused', 'failed', 'failed', 'because refused', 'stays'],
  ['running', 'the person is asked', 'awaiting-permission', 'started', undefined, 'stays'],
  ['asking', 'the person answers', 'running', 'started', undefined, 'stays'],
  ['running', 'the turn ends', 'done', 'started', undefined, 'leaves'],
  ['asking', 'the turn ends', 'done', 'started', undefined, 'leaves'],
  ['running', 'events are missed of a turn that goes on', 'running', 'started', undefined, 'stays'],
  ['asking', 'events are missed of a turn that goes on', 'awaiting-permission', 'started', undefined, 'stays'],
  ['running', 'events are missed', 'done', 'started', undefined, 'leaves'],
  ['asking', 'the turn is stopped', 'done', 'interrupted', 'ход остановлен', 'leaves'],
  ['running', 'the turn fails', 'failed', 'ended-with-error', TURN_FAILED, 'stays'],
  ['running', 'the engine is lost', 'failed', 'interrupted', CUT_OFF, 'stays'],
  ['asking', 'the engine is lost', 'failed', 'interrupted', CUT_OFF, 'stays'],
  ['trying again for consent', 'needs-consent', 'awaiting-permission', 'deferred', 'because needs-consent', 2 * MINUTE],
  ['trying again for consent', 'the turn is started', 'running', 'started', undefined, 'stays'],
  ['trying again for consent', 'chat-busy', 'active', 'deferred', 'because chat-busy', 15 * SECOND],
  ['waiting for consent', 'the engine is lost', 'awaiting-permission', 'deferred', 'because needs-consent', MINUTE],
  ['put off', 'the person signs out', 'paused', 'deferred', 'because chat-busy', 'stays'],
  ['waiting for consent', 'the person signs out', 'paused', 'deferred', 'because needs-consent', 'stays'],
  ['starting', 'the person signs out', 'active', 'starting', undefined, 'stays'],
  ['running', 'the person signs out', 'running', 'started', undefined, 'stays'],
  ['signed out', 'the person signs in', 'active', 'deferred', 'because chat-busy', 0],
  ['signed out without consent', 'the person signs in', 'active', 'deferred', 'because needs-consent', 0],
  // It runs again already.
  ['signed out', 'the application is killed, and started', 'active', 'starting', undefined, 'stays'],
  ['put off', 'it is paused', 'paused', 'deferred', 'because chat-busy', 'stays'],
  ['paused by hand', 'it is resumed', 'active', 'deferred', 'because chat-busy', 0],
  ['starting', 'the application is killed, and started', 'failed', 'interrupted', START_UNKNOWN, 'stays'],
  ['running', 'the application is killed, and started', 'failed', 'interrupted', CUT_OFF, 'stays'],
  ['asking', 'the application is killed, and started', 'failed', 'interrupted', CUT_OFF, 'stays'],
  [
    'waiting for consent',
    'the application is killed, and started',
    'awaiting-permission',
    'deferred',
    'because needs-consent',
    MINUTE,
  ],
])('a one-time task, %s: %s', async (situation, cause, ...expected) => {
  // The two names fill the title, and what is left of the row is compared as a whole, so a wrong
  // reason fails it as surely as a wrong status.
  expect(await outcome(ONCE, situation, cause)).toEqual(expected);
});

// A run whose turn goes on keeps the next ones waiting for half an hour.
test.each<Row>([
  ['starting', 'the turn is started', 'active', 'started', undefined, 30 * MINUTE],
  ['starting', 'the turn is started, and asks at once', 'awaiting-permission', 'started', undefined, 'stays'],
  ['starting', 'chat-busy', 'active', 'deferred', 'because chat-busy', 15 * SECOND],
  ['starting', 'engine-busy', 'active', 'deferred', 'because engine-busy', 15 * SECOND],
  ['starting', 'engine-not-ready', 'active', 'deferred', 'because engine-not-ready', 15 * SECOND],
  ['starting', 'unavailable', 'active', 'deferred', 'because unavailable', 15 * SECOND],
  ['starting', 'no-session-token', 'paused', 'deferred', SIGNED_OUT, 'stays'],
  ['starting', 'needs-consent', 'awaiting-permission', 'deferred', 'because needs-consent', MINUTE],
  ['starting', 'no-chat', 'active', 'deferred', 'because no-chat', 10 * MINUTE],
  ['starting', 'refused', 'active', 'failed', 'because refused', 10 * MINUTE],
  ['running', 'the person is asked', 'awaiting-permission', 'started', undefined, 'stays'],
  ['asking', 'the person answers', 'active', 'started', undefined, 30 * MINUTE],
  ['running', 'the turn ends', 'active', 'started', undefined, 10 * MINUTE],
  ['asking', 'the turn ends', 'active', 'started', undefined, 10 * MINUTE],
  ['asking', 'events are missed', 'active', 'started', undefined, 10 * MINUTE],
  ['asking', 'the turn is stopped', 'active', 'interrupted', 'ход остановлен', 10 * MINUTE],
  ['running', 'the turn fails', 'active', 'ended-with-error', TURN_FAILED, 10 * MINUTE],
  // What came due meanwhile has waited for the run, or was left out while the person was asked.
  ['running for long', 'the turn fails', 'active', 'ended-with-error', TURN_FAILED, 0],
  ['running for long', 'the turn is stopped', 'active', 'interrupted', 'ход остановлен', 0],
  ['asking for long', 'the person answers', 'active', 'missed', 'задача ждала вашего ответа', 15 * MINUTE],
  ['asking for long', 'the turn is stopped', 'active', 'interrupted', 'ход остановлен', 5 * MINUTE],
  ['running', 'the engine is lost', 'active', 'started', undefined, 10 * MINUTE],
  ['asking', 'the engine is lost', 'active', 'interrupted', CUT_OFF, 10 * MINUTE],
  ['trying again for consent', 'needs-consent', 'awaiting-permission', 'deferred', 'because needs-consent', 2 * MINUTE],
  ['trying again for consent', 'the turn is started', 'active', 'started', undefined, 30 * MINUTE],
  ['put off', 'the person signs out', 'paused', 'deferred', 'because chat-busy', 'stays'],
  ['waiting for consent', 'the person signs out', 'paused', 'deferred', 'because needs-consent', 'stays'],
  ['signed out', 'the person signs in', 'active', 'deferred', 'because chat-busy', 10 * MINUTE],
  ['put off', 'it is paused', 'paused', 'deferred', 'because chat-busy', 'stays'],
  ['paused by hand', 'it is resumed', 'active', 'deferred', 'because chat-busy', 10 * MINUTE],
  ['running', 'it is extended', 'active', 'started', undefined, 30 * MINUTE],
  ['starting', 'the application is killed, and started', 'active', 'interrupted', START_UNKNOWN, 10 * MINUTE],
  ['asking', 'the application is killed, and started', 'active', 'interrupted', CUT_OFF, 10 * MINUTE],
  ['running', 'the application is killed, and started', 'active', 'started', undefined, 10 * MINUTE],
  [
    'waiting for consent',
    'the application is killed, and started',
    'awaiting-permission',
    'deferred',
    'because needs-consent',
    MINUTE,
  ],
])('a recurring task, %s: %s', async (situation, cause, ...expected) => {
  // Take a run started at 9:00 and 15 minutes gone. If it fails at 9:15, the run of 9:10 was
  // waiting for it and starts at once: 0. If it was asking and is stopped, the run of 9:10 was
  // left out and the next is at 9:20: 5 minutes. If the person answers instead, the turn goes on
  // and holds the next run back until 9:30: 15 minutes.
  expect(await outcome(RECURRING, situation, cause)).toEqual(expected);
});
