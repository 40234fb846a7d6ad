import { messageOf } from '../../../../shared/message-of.ts';
import type { ScheduledTask } from '../scheduled-task.ts';
import type { MissedNote, SchedulerCore } from './scheduler-state.ts';
import { MISSED_REASONS } from './transitions/run-outcomes.ts';

/** Tells the chat of a run that it never got; not while another run is at work there. */
export function noteMissed(core: SchedulerCore, { id, sessionID, directory, title, lastRun }: ScheduledTask): void {
  const { turns, heldNotes } = core.state;
  const reason = lastRun?.reason ?? MISSED_REASONS.closed;
  const note = { sessionID, directory, text: `Задача «${title}» пропущена: ${reason}` };
  const hold = turns.get(sessionID);
  if (hold && hold.taskId !== id) heldNotes.set(sessionID, [...(heldNotes.get(sessionID) ?? []), note]);
  else void sendNotes(core, [note]);
}

export function releaseNotes(core: SchedulerCore): void {
  const { turns, heldNotes } = core.state;
  for (const [sessionID, notes] of heldNotes) {
    if (turns.has(sessionID)) continue;
    heldNotes.delete(sessionID);
    void sendNotes(core, notes);
  }
}

async function sendNotes({ noteToChat, logger }: SchedulerCore, notes: readonly MissedNote[]): Promise<void> {
  if (!noteToChat) return;
  // It may start the engine, whose events change the tasks: what is going on here comes first.
  await Promise.resolve();
  for (const note of notes) {
    const { sessionID } = note;
    try {
      if (!(await noteToChat(note))) logger.warn('tasks: the engine refused the missed-task note', { sessionID });
    } catch (error) {
      logger.warn('tasks: the missed-task note did not reach the chat', { sessionID, error: messageOf(error) });
    }
  }
}
