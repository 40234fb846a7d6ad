import { randomUUID } from 'node:crypto';
import { asJsonObject } from '../../../../contract/json-object.ts';
import type { Dispose } from '../../../../platform/listeners.ts';
import type { EngineEvent } from '../../../../shared/engine-event.ts';
import type { SessionRef } from '../../../../shared/engine-session.ts';
import { messageOf } from '../../../../shared/message-of.ts';
import { type Refusal, type Result, refusal, success } from '../../../../shared/result.ts';
import type { Logger } from '../../../log/logger.ts';
import type { Clock } from '../../../time/clock.ts';
import { MINUTE_MS } from '../../../tools/task-limits.ts';
import { PASSING_REFUSALS, type StartTurn } from '../../turns/headless-turns.ts';
import { isLive, type ScheduledTask } from '../scheduled-task.ts';
import { isLateRun, isPutOff, latenessOf } from '../timing/next-run.ts';
import { readTimeZoneAnew } from '../timing/wall-clock.ts';
import type { TaskStore } from './file-task-store.ts';
import { createMissedNotes, type MissedNote } from './missed-notes.ts';
import { createRunningTasks } from './running-tasks.ts';
import { createTaskList } from './task-list.ts';
import { extendedTask, madeTask, type NewTask, pausedTask, resumedTask } from './task-requests.ts';
import {
  type AnsweredStart,
  afterRestart,
  afterStart,
  afterTurnChange,
  atExpiry,
  comeDue,
  hasExpired,
  isFinished,
  onWallClock,
  putOff,
  signedIn,
  signedOut,
  type TurnChange,
} from './task-transitions.ts';
import { type ConsentWait, createWaitingTasks } from './waiting-tasks.ts';

const SWEEP_MS = MINUTE_MS;

const NOT_SAVED = refusal(
  'Orvanta could not save the task, so nothing was changed. Tell the person and try again later.',
);
const UNAVAILABLE = refusal(
  'Scheduled tasks are unavailable right now: their storage could not be read. Tell the person.',
);
const NO_SUCH_TASK = refusal('There is no such task in this chat');

export interface SchedulerDeps {
  readonly store: TaskStore;
  readonly clock: Clock;
  readonly startTurn: StartTurn;
  readonly logger: Logger;
  /** A chat has a task that waits for the person's consent to a folder, or no longer. */
  onConsentWaiting?(sessionID: string, wait: ConsentWait | null): void;
  /** Puts a note into a chat that nobody answers. Tells whether the engine took it. */
  noteToChat(note: MissedNote): Promise<boolean>;
  abortTurn?(session: SessionRef): Promise<unknown>;
  newId?(): string;
}

/** Sends prompts to their chats when their time has come. Refusals are for the model. */
export interface Scheduler {
  start(): void;
  dispose(): void;
  /** Of one chat, or of all. */
  list(sessionID?: string): readonly ScheduledTask[];
  /** Whether the tasks could be read. */
  isOpen(): boolean;
  /** For the model: refused where the tasks aren't known. */
  tasksOf(sessionID: string): Result<readonly ScheduledTask[]>;
  /** Whether the task's run is what its chat is busy with, or is about to be. */
  holdsTurn(id: string): boolean;
  onChange(listener: () => void): Dispose;

  create(task: NewTask): { readonly ok: true; readonly task: ScheduledTask } | Refusal;
  /** A turn that the task has started goes on. */
  remove(sessionID: string, id: string): Result<null>;
  extend(sessionID: string, id: string): Result<null>;
  pause(sessionID: string, id: string): Result<null>;
  resume(sessionID: string, id: string): Result<null>;
  /** The person leaves, and comes back. Runs that have begun are left alone. */
  pauseAll(): void;
  resumeAll(): void;
  /** The chat is gone. */
  removeSession(sessionID: string): void;

  observe(event: EngineEvent): void;
  /** The person sees the request now. */
  permissionShown(permissionID: string): void;
  /** The chats whose tasks wait until the person agrees to their folders' rules. */
  consentWaits(): readonly ConsentWait[];
  consentGiven(): void;
  engineLost(): void;
  /** The engine's events of a while went unheard, and these chats are at rest now. */
  streamGap(resting: ReadonlySet<string>): void;
}

export function createScheduler(deps: SchedulerDeps): Scheduler {
  const { clock, logger } = deps;
  const list = createTaskList(deps.store, logger);
  const waiting = createWaitingTasks({ ...deps, onMoment: run });
  const running = createRunningTasks({
    ...deps,
    find: list.find,
    onTurnChange: followTurn,
    onChatsFreed: () => tellChats(),
  });
  const tellChats = createMissedNotes({
    ...deps,
    holderOf: running.holderOf,
    untold: () => (list.isOpen() ? list.all().filter(({ untold }) => untold) : []),
    onTold(id) {
      const task = list.find(id);
      if (task) advance({ ...task, untold: undefined });
    },
  });
  let openedAt = 0;
  let sweepTimer: unknown;

  /** A task's moment has come, or its expiry. */
  function run(id: string): void {
    runIfDue(id).catch((error: unknown) => logger.error('tasks: a run failed', { id, error: messageOf(error) }));
  }

  async function runIfDue(id: string): Promise<void> {
    const task = list.find(id);
    if (!list.isOpen() || !task || !waiting.mayRun(task)) return;
    const now = clock.now();
    if (hasExpired(task, now)) return expire(task);
    if (running.isStarting(id)) return;
    waiting.stopTimer(id);

    const due = comeDue(task, now, openedAt);
    if (due !== task) {
      advance(due);
      return waiting.waitForNextRun(due);
    }
    const blocker = running.blockerOf(task.sessionID);
    if (blocker !== null) {
      const delayed = putOff(task, blocker, now);
      if (delayed !== task) advance(delayed);
      return waiting.waitForRetry(task);
    }
    // A run without its mark could be started a second time after a restart.
    const marked: ScheduledTask = { ...task, lastRun: { at: now, outcome: 'starting' } };
    if (!list.commit(list.with(marked))) return waiting.waitForRetry(task);
    const before = task.lastRun;
    const isLate = isLateRun(task, now);
    await running.start(marked, isLate, (answer, isAsking) => settleStart(id, { answer, before, isLate, isAsking }));
  }

  /** Records the chat's answer to a run on the task as it is now: it may have changed during the start. */
  function settleStart(id: string, start: AnsweredStart): void {
    const { answer } = start;
    const task = list.find(id);
    if (!answer.ok) logger.warn('tasks: the turn was not started', { id, kind: answer.kind });
    if (!task) return;
    const settled = afterStart(task, start, waiting.needsConsent(id), clock.now());
    const lacksConsent = !answer.ok && answer.kind === 'needs-consent' && task.status !== 'expired';
    if (lacksConsent) waiting.waitForConsent(settled, answer);
    else waiting.endConsentWait(task);
    advance(settled);
    if (lacksConsent) return;
    if (!answer.ok && PASSING_REFUSALS.has(answer.kind)) waiting.waitForRetry(settled);
    else waiting.waitForNextRun(settled);
  }

  function followTurn(id: string, change: TurnChange): void {
    const task = list.find(id);
    // What is told of a task that waits for consent is of the run before: the new one has not begun.
    if (!task || waiting.needsConsent(id)) return;
    const followed = afterTurnChange(task, change, clock.now());
    if (followed === task) return;
    advance(followed);
    waiting.waitForNextRun(followed);
  }

  /** Records what has become of a task. A finished one is seen so once, and leaves the list. */
  function advance(task: ScheduledTask): void {
    list.record(list.with(task));
    if (isLive(task)) return;
    letGo(task);
    if (isFinished(task)) list.record(list.all().filter(({ id }) => id !== task.id));
    tellChats();
  }

  function expire(task: ScheduledTask): void {
    const after = atExpiry(task, clock.now());
    advance(after);
    waiting.waitForNextRun(after);
  }

  /** One change of the whole list. Tasks that it finishes leave. */
  function advanceAll(change: (task: ScheduledTask) => ScheduledTask): void {
    const before = list.all();
    const after = before.map(change);
    const kept = after.filter((task) => !isFinished(task));
    if (kept.length === before.length && kept.every((task, index) => task === before[index])) return;
    list.record(kept);
    tellChats();
  }

  /** Nothing waits for the task any more. */
  function letGo(task: ScheduledTask): void {
    waiting.stopTimer(task.id);
    waiting.endConsentWait(task);
    running.letGo(task);
  }

  function forgetChat(sessionID: string): void {
    const gone = list.all().filter((task) => task.sessionID === sessionID);
    if (gone.length === 0) return;
    running.forgetChat(sessionID);
    for (const task of gone) letGo(task);
    list.record(list.all().filter((task) => task.sessionID !== sessionID));
  }

  /** Finds what no timer has rung for, as after the clock was set forward. */
  function sweep(): void {
    const now = clock.now();
    tellChats();
    readTimeZoneAnew();
    for (const known of list.all()) {
      const task = onWallClock(known, now);
      if (task !== known) {
        advance(task);
        waiting.waitForNextRun(task);
      }
      if (isLive(task) && hasExpired(task, now)) expire(task);
      else if (task.status === 'active' && latenessOf(task, now) >= 0 && !isPutOff(task)) run(task.id);
    }
  }

  function sweepLater(): void {
    sweepTimer = clock.setTimeout(() => {
      sweepLater();
      sweep();
    }, SWEEP_MS);
  }

  function tasksIn(sessionID?: string): readonly ScheduledTask[] {
    return sessionID === undefined ? list.all() : list.all().filter((task) => task.sessionID === sessionID);
  }

  function taskOfChat(sessionID: string, id: string): Result<ScheduledTask> {
    if (!list.isOpen()) return UNAVAILABLE;
    const task = list.find(id);
    return task?.sessionID === sessionID ? success(task) : NO_SUCH_TASK;
  }

  function changeTask(
    sessionID: string,
    id: string,
    ask: (task: ScheduledTask) => Result<ScheduledTask>,
  ): Result<null> {
    const found = taskOfChat(sessionID, id);
    const changed = found.ok ? ask(found.value) : found;
    if (!changed.ok) return changed;
    const task = changed.value;
    if (!list.commit(list.with(task))) return NOT_SAVED;
    // The old timer rings at the old time or expiry.
    if (task.status === 'active') waiting.waitForNextRun(task);
    return success(null);
  }

  return {
    start() {
      if (!list.open()) return;
      const now = clock.now();
      openedAt = now;
      advanceAll((task) => afterRestart(task, now));
      for (const task of list.all().filter(isLive)) {
        if (hasExpired(task, now)) expire(task);
        else if (task.status === 'awaiting-permission') waiting.waitForConsent(task, null);
        else waiting.waitForNextRun(task);
      }
      tellChats();
      sweepLater();
    },
    dispose() {
      list.close();
      clock.clearTimeout(sweepTimer);
      waiting.dispose();
    },
    list: tasksIn,
    isOpen: list.isOpen,
    tasksOf: (sessionID) => (list.isOpen() ? success(tasksIn(sessionID)) : UNAVAILABLE),
    holdsTurn(id) {
      const task = list.find(id);
      // A start goes on for a moment when its task is removed.
      return running.isStarting(id) || (task !== undefined && running.holdsChat(task));
    },
    onChange: list.onChange,

    create(asked) {
      if (!list.isOpen()) return UNAVAILABLE;
      const made = madeTask(asked, list.all(), clock.now());
      if (!made.ok) return made;
      const task = { id: deps.newId?.() ?? randomUUID().slice(0, 8), ...made.value };
      if (!list.commit([...list.all(), task])) return NOT_SAVED;
      waiting.waitForNextRun(task);
      return { ok: true, task };
    },
    remove(sessionID, id) {
      const found = taskOfChat(sessionID, id);
      if (!found.ok) return found;
      if (!list.commit(list.all().filter((task) => task !== found.value))) return NOT_SAVED;
      letGo(found.value);
      return success(null);
    },
    extend: (sessionID, id) => changeTask(sessionID, id, (task) => extendedTask(task, clock.now())),
    pause: (sessionID, id) => changeTask(sessionID, id, (task) => pausedTask(task, running.isStarting(id))),
    resume: (sessionID, id) => changeTask(sessionID, id, (task) => resumedTask(task, clock.now())),
    pauseAll() {
      const idle = new Set(list.all().filter((task) => waiting.mayRun(task) && !running.isStarting(task.id)));
      advanceAll((task) => (idle.has(task) ? signedOut(task) : task));
      for (const task of idle) waiting.endConsentWait(task);
    },
    resumeAll() {
      const paused = new Set(
        list
          .all()
          .filter(({ pausedFor }) => pausedFor)
          .map(({ id }) => id),
      );
      advanceAll((task) => signedIn(task, clock.now()));
      for (const task of list.all()) if (paused.has(task.id)) waiting.waitForNextRun(task);
    },
    removeSession: forgetChat,

    observe(event) {
      if (event.type === 'session.deleted') {
        const { id } = asJsonObject(event.properties.info);
        const deleted = typeof id === 'string' ? id : event.sessionID;
        if (deleted) forgetChat(deleted);
      }
      running.observe(event);
    },
    permissionShown: running.permissionShown,
    consentWaits: waiting.consentWaits,
    consentGiven: () => list.all().forEach(waiting.consentGiven),
    engineLost: () => running.loseTurns('lost'),
    streamGap: (resting) => running.loseTurns('idle', resting),
  };
}
