import { messageOf } from '../../../../shared/message-of.ts';
import { type Refusal, success } from '../../../../shared/result.ts';
import type { Logger } from '../../../log/logger.ts';
import { type Clock, pause } from '../../../time/clock.ts';
import { MINUTE_MS } from '../../../tools/task-limits.ts';
import type { ChatController } from '../../chat-controller.ts';
import { type HeadlessRefusal, type HeadlessResult, PASSING_REFUSALS } from '../../turns/headless-turns.ts';
import type { ScheduledTask } from '../scheduled-task.ts';
import type { Scheduler } from '../scheduler/scheduler.ts';
import { describeSchedule } from '../timing/describe-schedule.ts';

/** What stopping a task needs besides the scheduler. */
export interface StopServices {
  chat(): Pick<
    ChatController,
    'rejectPendingPermissions' | 'abortUntilIdle' | 'sessionStatus' | 'postNote' | 'startTurn'
  >;
  readonly logger: Logger;
  /** The account goes away: nothing more is said in its chats. */
  readonly signal: AbortSignal;
}

interface StopDeps extends StopServices {
  readonly scheduler: Pick<Scheduler, 'list' | 'holdsTurn' | 'remove'>;
  readonly clock: Clock;
}

interface Stopped {
  readonly ok: true;
  /** What came of telling the chat, which may take a while. */
  readonly noted: Promise<HeadlessResult>;
}

const ALREADY_GONE: Stopped = {
  ok: true,
  noted: Promise.resolve({ ok: false, kind: 'refused', reason: 'The task is already gone' }),
};

/** Stops the task's run, removes the task and has the chat told of it. */
export async function stopTask(deps: StopDeps, sessionID: string, id: string): Promise<Stopped | Refusal> {
  const { scheduler, chat, clock, logger } = deps;
  const find = () => scheduler.list(sessionID).find((task) => task.id === id);
  const task = find();
  if (!task) return ALREADY_GONE;
  // If it were still there when its start is cut off, the person would read that it has failed.
  const isRemoved = task.lastRun?.outcome === 'starting' && scheduler.remove(sessionID, id).ok;
  if (scheduler.holdsTurn(id)) {
    const session = { sessionID, directory: task.directory };
    // The task is removed whatever comes of these.
    await chat().rejectPendingPermissions(session);
    await chat().abortUntilIdle(session, () => scheduler.holdsTurn(id));
  }
  const removed = isRemoved ? success(null) : scheduler.remove(sessionID, id);
  if (!removed.ok) return find() ? removed : ALREADY_GONE;

  const text = `Вы остановили задачу «${task.title}» (${describeSchedule(task.schedule, clock.now())})`;
  const noted = tellChat(deps, task, text).catch((error: unknown): HeadlessResult => {
    const reason = messageOf(error);
    logger.warn('tasks: the stop note failed', { id, error: reason });
    return { ok: false, kind: 'refused', reason };
  });
  return { ok: true, noted };
}

const RETRY_MS = 2000;
/** For the note and the agent's reply together. */
const WAIT_MS = 15 * MINUTE_MS;
/** Who has signed out may be back in time. */
const WAIT_AGAIN: ReadonlySet<HeadlessRefusal> = new Set([...PASSING_REFUSALS, 'no-session-token']);

/** Puts the note into the task's chat once it rests, and has the agent answer it. */
async function tellChat(deps: StopDeps, task: ScheduledTask, text: string): Promise<HeadlessResult> {
  const { clock, signal, logger } = deps;
  const { id } = task;
  const deadline = clock.now() + WAIT_MS;
  const mayTry = () => !signal.aborted && clock.now() < deadline;

  if (!(await posted(deps, task, text, mayTry))) {
    logger.warn('tasks: the stop note did not reach the chat', { id });
    return { ok: false, kind: 'refused', reason: 'The note was not posted' };
  }
  const reply = await replied(deps, task, text, mayTry);
  if (!reply.ok) logger.warn('tasks: the reply to the stop note was not started', { id, kind: reply.kind });
  return reply;
}

async function posted(
  { chat, clock, logger, signal }: StopDeps,
  { id, sessionID, directory }: ScheduledTask,
  text: string,
  mayTry: () => boolean,
): Promise<boolean> {
  while (mayTry()) {
    try {
      const status = await chat().sessionStatus({ sessionID, directory });
      const isIdle = status.ok && status.value === 'idle';
      if (isIdle && (await chat().postNote({ sessionID, directory, text, kind: 'task-stopped' }))) return true;
    } catch (error) {
      logger.warn('tasks: the stop note is waiting for the engine', { id, error: messageOf(error) });
    }
    await pause(RETRY_MS, signal, clock);
  }
  return false;
}

async function replied(
  { chat, clock, signal }: StopDeps,
  { title, sessionID, directory, modelID }: ScheduledTask,
  text: string,
  mayTry: () => boolean,
): Promise<HeadlessResult> {
  const turn = { sessionID, directory, modelID, text: replyPrompt(text, title), hidden: true };
  let last: HeadlessResult = { ok: false, kind: 'chat-busy', reason: 'not sent' };
  while (mayTry()) {
    last = await chat().startTurn(turn).catch(unavailable);
    if (last.ok || !WAIT_AGAIN.has(last.kind)) return last;
    await pause(RETRY_MS, signal, clock);
  }
  return last;
}

const unavailable = (error: unknown): HeadlessResult => ({ ok: false, kind: 'unavailable', reason: messageOf(error) });

const replyPrompt = (note: string, title: string) =>
  `${note}. Ответь человеку одной-двумя короткими фразами: подтверди, что задача «${title}» остановлена, и предложи вернуть её, если нужно, — например, с другим расписанием. Задач не создавай.`;
