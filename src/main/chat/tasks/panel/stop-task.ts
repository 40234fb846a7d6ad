import { messageOf } from '../../../../shared/message-of.ts';
import type { Refusal } from '../../../../shared/result.ts';
import type { Logger } from '../../../log/logger.ts';
import type { Clock } from '../../../time/clock.ts';
import type { ChatController } from '../../chat-controller.ts';
import type { HeadlessResult } from '../../turns/start-turn.ts';
import type { Scheduler } from '../scheduler/scheduler.ts';
import { describeSchedule } from '../wording/describe-schedule.ts';
import { sendTaskNote } from './stop-note.ts';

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
  if (scheduler.holdsTurn(id)) {
    const session = { sessionID, directory: task.directory };
    // The task is removed whatever comes of these.
    await chat().rejectPendingPermissions(session);
    await chat().abortUntilIdle(session, () => scheduler.holdsTurn(id));
  }
  const removed = scheduler.remove(sessionID, id);
  if (!removed.ok) return find() ? removed : ALREADY_GONE;

  const text = `Вы остановили задачу «${task.title}» (${describeSchedule(task.schedule, clock.now())})`;
  const noted = sendTaskNote(deps, task, text).catch((error: unknown): HeadlessResult => {
    const reason = messageOf(error);
    logger.warn('tasks: the stop note failed', { id, error: reason });
    return { ok: false, kind: 'refused', reason };
  });
  return { ok: true, noted };
}
