import type { SessionRef } from '../../../../shared/engine-session.ts';
import { messageOf } from '../../../../shared/message-of.ts';
import type { Logger } from '../../../log/logger.ts';
import type { Clock } from '../../../time/clock.ts';
import { MINUTE_MS } from '../../../tools/task-limits.ts';
import type { ScheduledTask } from '../scheduled-task.ts';

const RETRY_MS = MINUTE_MS;
const RETRY_MAX_MS = 60 * MINUTE_MS;

export interface MissedNote extends SessionRef {
  readonly text: string;
}

interface MissedNotesDeps {
  /** Puts a note into a chat that nobody answers. Tells whether the engine took it. */
  noteToChat(note: MissedNote): Promise<boolean>;
  /** The tasks whose chats have yet to be told. */
  untold(): readonly ScheduledTask[];
  onTold(id: string): void;
  /** The task whose run the chat is busy with. */
  holderOf(sessionID: string): string | null;
  readonly clock: Pick<Clock, 'now'>;
  readonly logger: Logger;
}

/** Gives the function that tells chats of tasks that came to nothing, as far as they can be told now. */
export function createMissedNotes(deps: MissedNotesDeps): () => void {
  const { noteToChat, untold, onTold, holderOf, clock, logger } = deps;
  /** By task id, what the chat's refusals lead to. */
  const retries = new Map<string, { readonly at: number; readonly delayMs: number }>();
  let isTelling = false;

  const canBeTold = ({ id, sessionID }: ScheduledTask) =>
    holderOf(sessionID) === null && (retries.get(id)?.at ?? 0) <= clock.now();

  async function post(task: ScheduledTask): Promise<boolean> {
    const { sessionID, directory } = task;
    try {
      const isTaken = await noteToChat({ sessionID, directory, text: noteFor(task) });
      if (!isTaken) logger.warn('tasks: the engine refused the missed-task note', { sessionID });
      return isTaken;
    } catch (error) {
      logger.warn('tasks: the missed-task note did not reach the chat', { sessionID, error: messageOf(error) });
      return false;
    }
  }

  async function tellAll(): Promise<void> {
    // A note may start the engine, whose events change the tasks: what is going on here comes first.
    await Promise.resolve();
    for (let task = untold().find(canBeTold); task; task = untold().find(canBeTold)) {
      const { id } = task;
      if (await post(task)) {
        retries.delete(id);
        onTold(id);
      } else {
        const delayMs = Math.min((retries.get(id)?.delayMs ?? RETRY_MS / 2) * 2, RETRY_MAX_MS);
        retries.set(id, { at: clock.now() + delayMs, delayMs });
      }
    }
    isTelling = false;
  }

  return () => {
    if (isTelling) return;
    isTelling = true;
    void tellAll();
  };
}

function noteFor({ title, status, lastRun }: ScheduledTask): string {
  const outcome = `Задача «${title}» ${status === 'missed' ? 'пропущена' : 'не выполнена'}`;
  return lastRun?.reason ? `${outcome}: ${lastRun.reason}` : outcome;
}
