/*
 * Carries out one call of the scheduled task tools: it creates, lists or deletes tasks through the
 * scheduler. The tool's name picks the branch, and creating first turns the arguments into a time
 * and then asks the scheduler. Expected refusals come back as an error text for the model and
 * aren't thrown; success comes back as a line for the person.
 */
import type { JsonObject } from '../../../contract/json-object.ts';
import { TASK_CREATE, TASK_DELETE, TASK_LIST } from '../../../contract/tool-names.ts';
import { pluralRu } from '../../../shared/plural-ru.ts';
import type { ScheduledTask } from '../../chat/tasks/scheduled-task.ts';
import type { Scheduler } from '../../chat/tasks/scheduler/scheduler.ts';
import { DAY_MS, RECURRING_LIFETIME_MS } from '../../chat/tasks/task-limits.ts';
import { describeMoment } from '../../chat/tasks/wording/describe-moment.ts';
import { describeSchedule } from '../../chat/tasks/wording/describe-schedule.ts';
import type { Clock } from '../../time/clock.ts';
import { stateOf } from './state-of.ts';
import { whenOf } from './when-of.ts';

const TEMPORARY_CHAT =
  'This chat is temporary, and scheduled tasks never run in such a chat. Tell the person, and offer to set the task up in an ordinary chat.';
const NO_MODEL = 'Orvanta could not tell which model this chat uses. Try again in a moment.';

export interface TaskToolsDeps {
  readonly scheduler: Pick<Scheduler, 'create' | 'list' | 'remove'>;
  readonly clock: Pick<Clock, 'now'>;
  isTemporary(sessionID: string): boolean;
}

interface TasksCall {
  readonly sessionID: string;
  readonly directory: string;
  readonly model: string | null;
  readonly tool: string;
  readonly args: JsonObject;
}

/** Russian lines that the model passes on, or an English refusal for the model itself. */
type TasksAnswer = { readonly output: string } | { readonly error: string };

export function answerTasksCall(deps: TaskToolsDeps, call: TasksCall): TasksAnswer {
  const { scheduler, clock } = deps;
  const { sessionID, tool, args } = call;
  // Read once, so that the time worked out for a task and the wording of the answer start from the
  // same moment.
  const now = clock.now();
  switch (tool) {
    case TASK_CREATE:
      return create(deps, call, now);
    case TASK_LIST: {
      const lines = scheduler.list(sessionID).map((task) => `${task.id} — «${task.title}» — ${stateOf(task, now)}`);
      // No tasks give an empty string, which is falsy, so the sentence takes its place.
      return { output: lines.join('\n') || 'В этом чате нет отложенных задач.' };
    }
    case TASK_DELETE: {
      // The arguments come from the model unchecked, so the type is tested before the scheduler
      // sees the id.
      if (typeof args.id !== 'string') return { error: 'id must be a string' };
      const removed = scheduler.remove(sessionID, args.id);
      return removed.ok ? { output: 'Задача удалена.' } : { error: removed.reason };
    }
    default:
      return { error: 'Unknown tool' };
  }
}

/**
 * The temporary chat is refused first, since no correction of the arguments would help there. For
 * title and prompt only the type is tested here: an empty string goes on to the scheduler, whose
 * own refusal is passed back.
 */
function create({ scheduler, isTemporary }: TaskToolsDeps, call: TasksCall, now: number): TasksAnswer {
  const { sessionID, directory, model: modelID, args } = call;
  const { title, prompt } = args;
  if (isTemporary(sessionID)) return { error: TEMPORARY_CHAT };
  if (typeof title !== 'string' || typeof prompt !== 'string') return { error: 'title and prompt must be strings' };
  // The route turns a missing or unreadable model into null, so that listing and deleting still
  // work without one.
  if (modelID === null) return { error: NO_MODEL };
  const when = whenOf(args, now);
  if (!when.ok) return { error: when.reason };
  const created = scheduler.create({ sessionID, directory, modelID, title, prompt, when: when.value });
  return created.ok ? { output: confirmation(created.task, now) } : { error: created.reason };
}

function confirmation({ id, title, schedule, nextRunAt }: ScheduledTask, now: number): string {
  // Without a next run, the present moment is described instead.
  const next = describeMoment(nextRunAt ?? now, now);
  if (schedule.kind === 'once') return `Задача «${title}» поставлена: сработает ${next} (id ${id}).`;
  // The lifetime is worded from the constant: seven days give 7 and the third form, «7 дней».
  const days = Math.round(RECURRING_LIFETIME_MS / DAY_MS);
  const lifetime = `${days} ${pluralRu(days, ['день', 'дня', 'дней'])}`;
  return `Регулярная задача «${title}» поставлена: ${describeSchedule(schedule, now)}, ближайший раз ${next} (id ${id}). Действует ${lifetime}, потом истекает.`;
}
