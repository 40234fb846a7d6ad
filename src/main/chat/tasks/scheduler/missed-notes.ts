import type { SessionRef } from '../../../../shared/chat-session.ts';
import { messageOf } from '../../../../shared/message-of.ts';
import type { Logger } from '../../../log/logger.ts';
import type { ScheduledTask } from '../scheduled-task.ts';
import { CLOSED_REASON } from './task-transitions.ts';

export interface MissedNote extends SessionRef {
  readonly text: string;
}

interface MissedNotesDeps {
  noteToChat?(note: MissedNote): Promise<boolean>;
  /** The task whose run the chat is busy with. */
  holderOf(sessionID: string): string | null;
  readonly logger: Logger;
}

/** Tells the chats of runs that they never got; not while another run is at work there. */
export interface MissedNotes {
  tell(task: ScheduledTask): void;
  /** Sends what has waited for chats that are free now. */
  release(): void;
  forgetChat(sessionID: string): void;
}

export function createMissedNotes({ noteToChat, holderOf, logger }: MissedNotesDeps): MissedNotes {
  /** By chat. */
  const held = new Map<string, readonly MissedNote[]>();

  async function send(notes: readonly MissedNote[]): Promise<void> {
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

  return {
    tell({ id, sessionID, directory, title, lastRun }) {
      const reason = lastRun?.reason ?? CLOSED_REASON;
      const note = { sessionID, directory, text: `Задача «${title}» пропущена: ${reason}` };
      const holder = holderOf(sessionID);
      if (holder !== null && holder !== id) held.set(sessionID, [...(held.get(sessionID) ?? []), note]);
      else void send([note]);
    },
    release() {
      for (const [sessionID, notes] of held) {
        if (holderOf(sessionID) !== null) continue;
        held.delete(sessionID);
        void send(notes);
      }
    },
    forgetChat: (sessionID) => void held.delete(sessionID),
  };
}
