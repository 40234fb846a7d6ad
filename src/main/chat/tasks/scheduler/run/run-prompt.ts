/*
 * Builds the message that a fired task sends to its chat: the text depends on the kind of
 * schedule, and a note labels the turn with the task's title.
 */
import type { HeadlessTurn } from '../../../turns/start-turn.ts';
import type { ScheduledTask } from '../../scheduled-task.ts';

const LATE_NOTE = 'Задача выполняется с опозданием: её время уже прошло.';
const QUIET_WHEN_UNCHANGED =
  'Если с прошлого раза ничего не изменилось, ответь одной короткой строкой и не вызывай лишних инструментов.';

/** The turn that a run starts in the task's chat. */
export function turnFor(task: ScheduledTask, isLate: boolean): HeadlessTurn {
  const { sessionID, directory, modelID, title } = task;
  const note = { kind: 'task-fired', label: `Сработала задача «${title}»` };
  return { sessionID, directory, modelID, text: promptFor(task, isLate), note };
}

function promptFor({ schedule, title, prompt }: ScheduledTask, isLate: boolean): string {
  if (schedule.kind === 'cron') {
    return `Сработала регулярная задача «${title}».\n\n${prompt}\n\n${QUIET_WHEN_UNCHANGED}`;
  }
  return `Сработала отложенная задача «${title}».${isLate ? `\n${LATE_NOTE}` : ''}\n\n${prompt}`;
}
