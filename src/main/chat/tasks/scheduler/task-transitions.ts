import { DAY_MS, MINUTE_MS, RECURRING_LIFETIME_MS } from '../../../tools/task-limits.ts';
import { type HeadlessResult, PASSING_REFUSALS } from '../../turns/headless-turns.ts';
import type { ScheduledTask, TaskRun } from '../scheduled-task.ts';
import { expiryOf, isPutOff, LATE_MS, latenessOf, nextRunOf } from '../timing/next-run.ts';

// What becomes of a task. Each function gives the record that follows, and the same one when nothing changes.

/** A one-time run that is later than this is missed. */
const ONCE_LATE_LIMIT_MS = DAY_MS;

// Why a run went as it did; the person reads it.
const CLOSED_REASON = 'приложение было закрыто';
const ASLEEP_REASON = 'компьютер был выключен или спал';
const SIGNED_OUT_REASON = 'вы были не в аккаунте';
const ASKING_REASON = 'задача ждала вашего ответа';
const NO_CONSENT_REASON = 'она ждала вашего согласия на правила папки этого чата';
const PUT_OFF_REASON = 'чат был занят или ассистент не отвечал';
const START_UNKNOWN_REASON = 'ассистент остановился в момент запуска, и неизвестно, успела ли задача начаться';
const INTERRUPTED_REASON = 'ассистент остановился, пока задача выполнялась';
const TURN_FAILED_REASON = 'ход закончился ошибкой';
const TURN_STOPPED_REASON = 'ход остановлен';

/** How the turn of a run came to its end; "lost" with the engine. */
export type TurnEnd = 'idle' | 'deleted' | 'stopped' | 'error' | 'lost';

/** What the turn of a run does after its start: it asks the person, has all its answers, or ends. */
export type TurnChange = 'asked' | 'cleared' | TurnEnd;

export const hasExpired = ({ expiresAt }: ScheduledTask, now: number) => expiresAt !== null && expiresAt <= now;

function expired(task: ScheduledTask): ScheduledTask {
  return { ...task, status: 'expired', nextRunAt: null, pausedFor: undefined };
}

/** A task that runs seldom doesn't end because the computer slept through its run. */
export function atExpiry(task: ScheduledTask, now: number): ScheduledTask {
  const current = task.status === 'active' ? kindOf(task).due(task, now, 0) : task;
  return hasExpired(current, now) ? expired(current) : current;
}

/** Runs on a schedule keep to the clock on the wall, which may show another time zone by now, or have been put right. */
export function onWallClock(task: ScheduledTask, now: number): ScheduledTask {
  const { schedule, createdAt, nextRunAt, lastRun } = task;
  if (schedule.kind === 'once' || nextRunAt === null || nextRunAt <= now) return task;
  if (schedule.everyMinutes) {
    const isTooFar = nextRunAt - now > schedule.everyMinutes * MINUTE_MS;
    return isTooFar ? { ...task, nextRunAt: nextRunOf(task, now) } : task;
  }
  // Found from the last run on, as it was before: from within an hour that the night skips it can't be seen.
  const found = [lastRun?.at ?? createdAt, now].map((after) => nextRunOf(task, after)).find((at) => at && at > now);
  return found && found !== nextRunAt ? { ...task, nextRunAt: found } : task;
}

/** Such a task leaves the list: it has run, or its chat knows that it won't. */
export const isFinished = ({ schedule, status, untold }: ScheduledTask) =>
  schedule.kind === 'once' && (status === 'done' || (status === 'missed' && !untold));

/** The moment has come: if it is too late by now, this run is left out. */
export function comeDue(task: ScheduledTask, now: number, openedAt: number): ScheduledTask {
  return kindOf(task).due(task, now, openedAt);
}

/** The run waits for that of another task, or for its own task's last one. While it waits, its first record stays. */
export function putOff(task: ScheduledTask, holder: string, now: number): ScheduledTask {
  if (isPutOff(task)) return task;
  const reason =
    holder === task.id
      ? 'The previous run of this task is still going'
      : 'The chat is busy with another scheduled task';
  return { ...task, lastRun: { at: now, outcome: 'deferred', reason } };
}

/** How the chat took a run. */
export interface AnsweredStart {
  readonly answer: HeadlessResult;
  /** The task's last run before this one. */
  readonly before: TaskRun | null;
  readonly isLate: boolean;
  /** The turn asks the person already. */
  readonly isAsking: boolean;
}

/** With `lackedConsent` the run was tried before, and the person hadn't agreed to the chat's folder. */
export function afterStart(
  task: ScheduledTask,
  start: AnsweredStart,
  lackedConsent: boolean,
  now: number,
): ScheduledTask {
  const { answer } = start;
  const kind = kindOf(task);
  const lastRun = startedRun(start, now);
  if (task.status === 'expired') return { ...task, lastRun };
  if (!answer.ok && answer.kind === 'needs-consent') {
    // A retry that changes nothing leaves no trace.
    return lackedConsent ? { ...task, lastRun: start.before } : kind.needsConsent(task, lastRun);
  }
  const ready: ScheduledTask = lackedConsent ? { ...task, status: 'active' } : task;
  if (answer.ok) return kind.started(ready, lastRun, start.isAsking);
  if (PASSING_REFUSALS.has(answer.kind)) return { ...ready, lastRun };
  if (answer.kind !== 'no-session-token') return kind.refused(ready, lastRun);
  return { ...ready, status: 'paused', lastRun: { ...lastRun, reason: SIGNED_OUT_REASON }, pausedFor: 'sign-out' };
}

function startedRun({ answer, isLate }: AnsweredStart, at: number): TaskRun {
  if (answer.ok) return { at, outcome: 'started', ...(isLate && { late: true }) };
  return { at, outcome: answer.kind === 'refused' ? 'failed' : 'deferred', reason: answer.reason };
}

export function afterTurnChange(task: ScheduledTask, change: TurnChange, now: number): ScheduledTask {
  const kind = kindOf(task);
  if (change === 'asked') return task.status === kind.resting ? { ...task, status: 'awaiting-permission' } : task;
  if (change === 'cleared') return task.status === 'awaiting-permission' ? kind.answered(task, now) : task;
  return kind.ended(task, change, now);
}

/** The application was closed, and has opened again. */
export function afterRestart(task: ScheduledTask, now: number): ScheduledTask {
  return onWallClock(caughtUp(withoutLostRun(task, now), CLOSED_REASON, now), now);
}

export function signedOut(task: ScheduledTask): ScheduledTask {
  return { ...task, status: 'paused', pausedFor: 'sign-out' };
}

export function signedIn(task: ScheduledTask, now: number): ScheduledTask {
  return task.pausedFor ? caughtUp(task, SIGNED_OUT_REASON, now) : task;
}

/** Puts right what the last end of the application has left behind. */
function withoutLostRun(task: ScheduledTask, now: number): ScheduledTask {
  const { status, lastRun } = task;
  const { cutOff } = kindOf(task);
  if (lastRun?.outcome === 'starting') return cutOff(task, START_UNKNOWN_REASON, now);
  // A recurring task is never "running": a file that says so is not trusted to run it again.
  if (status === 'running') return oneTimeTask.cutOff(task, INTERRUPTED_REASON, now);
  // A run that waits for consent has not begun.
  const wasAsking = status === 'awaiting-permission' && lastRun?.outcome !== 'deferred';
  return wasAsking ? cutOff(task, INTERRUPTED_REASON, now) : task;
}

/** After a time in which nothing could run. */
function caughtUp(task: ScheduledTask, reason: string, now: number): ScheduledTask {
  const { status, pausedFor } = task;
  if (!pausedFor) return status === 'active' ? kindOf(task).caughtUp(task, reason, now) : task;
  const resumed: ScheduledTask = { ...task, status: status === 'paused' ? 'active' : status, pausedFor: undefined };
  return caughtUp(resumed, SIGNED_OUT_REASON, now);
}

/** What differs between one-time and recurring tasks. */
interface TaskKind {
  /** The status while a run goes on and asks nothing. */
  readonly resting: 'active' | 'running';
  due(task: ScheduledTask, now: number, openedAt: number): ScheduledTask;
  started(task: ScheduledTask, run: TaskRun, isAsking: boolean): ScheduledTask;
  /** The person has to agree to the chat's folder first. */
  needsConsent(task: ScheduledTask, run: TaskRun): ScheduledTask;
  /** Trying this run again is of no use. */
  refused(task: ScheduledTask, run: TaskRun): ScheduledTask;
  /** The person has answered all that the run asked. */
  answered(task: ScheduledTask, now: number): ScheduledTask;
  ended(task: ScheduledTask, how: TurnEnd, now: number): ScheduledTask;
  /** Nobody saw how the run went on. */
  cutOff(task: ScheduledTask, reason: string, now: number): ScheduledTask;
  caughtUp(task: ScheduledTask, reason: string, now: number): ScheduledTask;
}

function kindOf({ schedule }: ScheduledTask): TaskKind {
  return schedule.kind === 'once' ? oneTimeTask : recurringTask;
}

/** Runs once. "Done" and "missed" end it, and it leaves the list; "failed" stays until somebody removes it. */
const oneTimeTask: TaskKind = {
  resting: 'running',
  due(task, now, openedAt) {
    return missedIfTooLate(task, reasonOfDelay(task, now, openedAt), now);
  },
  started: (task, lastRun, isAsking) => ({
    ...task,
    status: isAsking ? 'awaiting-permission' : 'running',
    nextRunAt: null,
    lastRun,
  }),
  needsConsent: (task, lastRun) => ({ ...task, status: 'awaiting-permission', nextRunAt: null, lastRun }),
  refused: (task, lastRun) => ({ ...task, status: 'failed', nextRunAt: null, lastRun, untold: true }),
  answered: (task) => ({ ...task, status: 'running' }),
  ended(task, how, now) {
    if (task.status !== 'running' && task.status !== 'awaiting-permission') return task;
    if (how === 'lost') return oneTimeTask.cutOff(task, INTERRUPTED_REASON, now);
    return { ...task, status: how === 'error' ? 'failed' : 'done', lastRun: runAfter(task, how, now) };
  },
  cutOff: (task, reason, now) => ({
    ...task,
    status: 'failed',
    nextRunAt: null,
    lastRun: { at: now, outcome: 'interrupted', reason },
    untold: true,
  }),
  caughtUp: missedIfTooLate,
};

function reasonOfDelay(task: ScheduledTask, now: number, openedAt: number): string {
  if (task.status === 'awaiting-permission') return NO_CONSENT_REASON;
  if (isPutOff(task)) return PUT_OFF_REASON;
  return now - latenessOf(task, now) < openedAt ? CLOSED_REASON : ASLEEP_REASON;
}

function missedIfTooLate(task: ScheduledTask, reason: string, now: number): ScheduledTask {
  if (latenessOf(task, now) <= ONCE_LATE_LIMIT_MS) return task;
  return { ...task, status: 'missed', nextRunAt: null, lastRun: missedRun(now, reason), untold: true };
}

/** Runs until it expires. Its runs show only in its last one: it is "active" again as soon as one has started. */
const recurringTask: TaskKind = {
  resting: 'active',
  due: (task, now) => withoutLateRun(task, ASLEEP_REASON, now),
  started: (task, lastRun, isAsking) =>
    movedOn({ ...task, status: isAsking ? 'awaiting-permission' : 'active', lastRun }, lastRun.at),
  needsConsent: (task, lastRun) => ({ ...task, status: 'awaiting-permission', lastRun }),
  refused: (task, lastRun) => movedOn({ ...task, lastRun }, lastRun.at),
  // Nothing ran while the person was asked.
  answered: (task, now) => withoutLateRun({ ...task, status: 'active' }, ASKING_REASON, now),
  ended(task, how, now) {
    const wasAsking = task.status === 'awaiting-permission';
    if (!wasAsking && (task.status !== 'active' || how === 'lost')) return task;
    const rested = wasAsking ? recurringTask.answered(task, now) : task;
    const lastRun = runAfter(rested, how, now);
    if (how === 'lost') return movedOn({ ...rested, lastRun }, now);
    if (lastRun === rested.lastRun) return rested;
    // The next run may have waited for this one. Its record gives way, so it is due from now on, not late.
    return { ...rested, lastRun, nextRunAt: isPutOff(rested) ? now : rested.nextRunAt };
  },
  cutOff(task, reason, now) {
    const cut: ScheduledTask = { ...task, lastRun: { at: now, outcome: 'interrupted', reason } };
    return task.status === 'paused' || task.status === 'expired' ? cut : movedOn({ ...cut, status: 'active' }, now);
  },
  caughtUp(task, reason, now) {
    const lateness = latenessOf(task, now);
    if (lateness < 0) return task;
    const isMissed = lateness > LATE_MS && task.lastRun?.outcome !== 'interrupted';
    return movedOn(isMissed ? { ...task, lastRun: missedRun(now, reason) } : task, now);
  },
};

function withoutLateRun(task: ScheduledTask, reason: string, now: number): ScheduledTask {
  if (latenessOf(task, now) <= LATE_MS || isPutOff(task)) return task;
  return movedOn({ ...task, lastRun: missedRun(now, reason) }, now);
}

/** Without a next run the task has come to its end, whatever its expiry says. */
function movedOn(task: ScheduledTask, now: number): ScheduledTask {
  const nextRunAt = nextRunOf(task, now);
  if (nextRunAt === null) return expired(task);
  const hasMissedRareRun = task.lastRun?.outcome === 'missed' && nextRunAt - now > RECURRING_LIFETIME_MS;
  return { ...task, nextRunAt, expiresAt: hasMissedRareRun ? expiryOf(nextRunAt, now) : task.expiresAt };
}

function missedRun(now: number, reason: string): TaskRun {
  return { at: now, outcome: 'missed', reason };
}

/** What the end of its turn leaves as the task's last run. */
function runAfter({ lastRun }: ScheduledTask, how: TurnEnd, now: number): TaskRun | null {
  switch (how) {
    case 'error':
      return { at: now, outcome: 'ended-with-error', reason: TURN_FAILED_REASON };
    case 'stopped':
      return { at: now, outcome: 'interrupted', reason: TURN_STOPPED_REASON };
    case 'lost':
      return { at: now, outcome: 'interrupted', reason: INTERRUPTED_REASON };
    case 'idle':
    case 'deleted':
      return lastRun;
  }
}
