/*
 * Tells a chat that its task was stopped and has the agent react: the note is posted first, and a
 * hidden turn with the reply prompt is started once that has worked. Both steps are retry loops
 * over the same mayTry, so they share one deadline and one abort signal and rest equally long
 * between attempts. A refusal in either step is logged and handed back as the result.
 */
import { messageOf } from '../../../../shared/message-of.ts';
import type { Logger } from '../../../log/logger.ts';
import { type Clock, pause } from '../../../time/clock.ts';
import type { ChatController } from '../../chat-controller.ts';
import { type HeadlessRefusal, type HeadlessResult, PASSING_REFUSALS } from '../../turns/start-turn.ts';
import type { ScheduledTask } from '../scheduled-task.ts';
import { MINUTE_MS } from '../task-limits.ts';

const RETRY_MS = 2000;
/** For the note and the agent's reply together. */
const WAIT_MS = 15 * MINUTE_MS;

/** Who has signed out may be back in time. */
const WAIT_AGAIN: ReadonlySet<HeadlessRefusal> = new Set([...PASSING_REFUSALS, 'no-session-token']);

export interface StopNoteDeps {
  /**
   * Called anew at each attempt, so a loop that runs for minutes doesn't hold on to one
   * controller.
   */
  chat(): Pick<ChatController, 'sessionStatus' | 'postNote' | 'startTurn'>;
  readonly clock: Clock;
  readonly logger: Logger;
  readonly signal: AbortSignal;
}

/** Puts the note into the task's chat once it rests, and has the agent answer it. */
export async function sendTaskNote(deps: StopNoteDeps, task: ScheduledTask, text: string): Promise<HeadlessResult> {
  const { clock, signal, logger } = deps;
  const { id } = task;
  const deadline = clock.now() + WAIT_MS;
  // Looked at between attempts: a call under way is not cut short. If the note takes 14 of the 15
  // minutes, one is left for the reply.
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
  { chat, clock, logger, signal }: StopNoteDeps,
  { id, sessionID, directory }: ScheduledTask,
  text: string,
  mayTry: () => boolean,
): Promise<boolean> {
  while (mayTry()) {
    try {
      const status = await chat().sessionStatus({ sessionID, directory });
      const isIdle = status.ok && status.value === 'idle';
      // A busy chat, a refused status and a note that was not taken all lead to the same pause and
      // another attempt. A busy chat leaves no line in the log; an exception does.
      if (isIdle && (await chat().postNote({ sessionID, directory, text, kind: 'task-stopped' }))) return true;
    } catch (error) {
      logger.warn('tasks: the stop note is waiting for the engine', { id, error: messageOf(error) });
    }
    await pause(RETRY_MS, signal, clock);
  }
  return false;
}

async function replied(
  { chat, clock, signal }: StopNoteDeps,
  { title, sessionID, directory, modelID }: ScheduledTask,
  text: string,
  mayTry: () => boolean,
): Promise<HeadlessResult> {
  const turn = { sessionID, directory, modelID, text: replyPrompt(text, title), hidden: true };
  // Returned as it is when the note has used up the time or the signal was aborted, so that no
  // turn was tried.
  let last: HeadlessResult = { ok: false, kind: 'chat-busy', reason: 'not sent' };
  while (mayTry()) {
    last = await chat().startTurn(turn).catch(unavailable);
    // A kind outside WAIT_AGAIN won't pass by waiting, so it ends the loop at once instead of
    // using up the deadline.
    if (last.ok || !WAIT_AGAIN.has(last.kind)) return last;
    await pause(RETRY_MS, signal, clock);
  }
  return last;
}

const unavailable = (error: unknown): HeadlessResult => ({ ok: false, kind: 'unavailable', reason: messageOf(error) });

const replyPrompt = (note: string, title: string) =>
  `${note}. Ответь человеку одной-двумя короткими фразами: подтверди, что задача «${title}» остановлена, и предложи вернуть её, если нужно, — например, с другим расписанием. Задач не создавай.`;
