/*
 * Answers the agent's tool calls that create, list and delete scheduled tasks. The body is checked
 * against the schema first, then the tool's name picks the branch, and the scheduler does the work
 * for the calling session. Wrong arguments and the scheduler's refusals become an `error` in an
 * ordinary 200 answer, so that the model can read them and correct itself. The time is read once
 * per call, so the moment asked for and the words about it are counted from the same instant.
 */
import { z } from 'zod';
import type { JsonObject } from '../../../../contract/json-object.ts';
import { TASK_CREATE, TASK_DELETE, TASK_LIST } from '../../../../contract/tool-names.ts';
import { pluralRu } from '../../../../shared/plural-ru.ts';
import { type Result, refusal, success } from '../../../../shared/result.ts';
import { answerJson, type Route } from '../../../loopback/loopback-endpoint.ts';
import type { Clock } from '../../../time/clock.ts';
import { chatSessionIdSchema, readPluginCall } from '../../../tools/endpoint/read-plugin-call.ts';
import { DAY_MS } from '../../../tools/task-limits.ts';
import type { ScheduledTask } from '../scheduled-task.ts';
import type { Scheduler } from '../scheduler/scheduler.ts';
import type { TaskWhen } from '../scheduler/task-requests.ts';
import { describeMoment, describeSchedule } from '../timing/describe-schedule.ts';
import { atClock } from '../timing/wall-clock.ts';
import { describeTaskState } from './describe-task-state.ts';

/**
 * Holds for the whole call, so a long prompt shares it with the other fields.
 */
const MAX_TASKS_BODY_BYTES = 32_768;
const TEMPORARY_CHAT =
  'This chat is temporary, and scheduled tasks never run in such a chat. Tell the person, and offer to set the task up in an ordinary chat.';
const NO_MODEL = 'Orvanta could not tell which model this chat uses. Try again in a moment.';

/**
 * Without a readable session, directory and tool the call is refused as a whole. A missing or
 * empty model becomes null and malformed arguments become an empty record, so that such a call
 * still reaches its tool, which can say what is wrong.
 */
const callSchema = z.object({
  sessionID: chatSessionIdSchema,
  directory: z.string().min(1),
  model: z.string().min(1).nullable().catch(null),
  tool: z.string(),
  args: z.record(z.string(), z.unknown()).catch({}),
});

type TasksCall = z.infer<typeof callSchema>;

interface TaskToolsDeps {
  readonly scheduler: Pick<Scheduler, 'create' | 'tasksOf' | 'remove'>;
  readonly clock: Pick<Clock, 'now'>;
  isTemporary(sessionID: string): boolean;
}

/** Where the agent's tools for scheduled tasks are answered. */
export function createTasksRoute(deps: TaskToolsDeps): Route {
  const rules = { schema: callSchema, limitBytes: MAX_TASKS_BODY_BYTES, unreadable: 'invalid_tasks_call' };
  return {
    async handle(request, response) {
      // An unreadable call gives nothing here and has been answered during the reading, with 400
      // or 413, so a second answer must not be written.
      const call = await readPluginCall(request, response, rules);
      if (call) answerJson(response, 200, answerTasksCall(deps, call));
    },
  };
}

/** Russian lines that the model passes on, or an English refusal for the model itself. */
type TasksAnswer = { readonly output: string } | { readonly error: string };

function answerTasksCall(deps: TaskToolsDeps, call: TasksCall): TasksAnswer {
  const { scheduler, clock } = deps;
  const { sessionID, tool, args } = call;
  const now = clock.now();
  switch (tool) {
    case TASK_CREATE:
      return create(deps, call, now);
    case TASK_LIST: {
      const tasks = scheduler.tasksOf(sessionID);
      if (!tasks.ok) return { error: tasks.reason };
      const lines = tasks.value.map((task) => `${task.id} — «${task.title}» — ${describeTaskState(task, now)}`);
      // With no tasks there are no lines to join, and this sentence takes their place.
      return { output: lines.join('\n') || 'В этом чате нет отложенных задач.' };
    }
    case TASK_DELETE: {
      // The schema lets arguments of any type through, so each tool checks its own before using
      // them.
      if (typeof args.id !== 'string') return { error: 'id must be a string' };
      // The session goes along with the id, so that a chat can't delete another chat's task by
      // naming it.
      const removed = scheduler.remove(sessionID, args.id);
      return removed.ok ? { output: 'Задача удалена.' } : { error: removed.reason };
    }
    default:
      return { error: 'Unknown tool' };
  }
}

/**
 * The temporary chat is checked first: no corrected argument would help there, so the model isn't
 * asked for one. Nothing reaches the scheduler until title, prompt, model and time have the right
 * form.
 */
function create({ scheduler, isTemporary }: TaskToolsDeps, call: TasksCall, now: number): TasksAnswer {
  const { sessionID, directory, model: modelID, args } = call;
  const { title, prompt } = args;
  if (isTemporary(sessionID)) return { error: TEMPORARY_CHAT };
  if (typeof title !== 'string' || typeof prompt !== 'string') return { error: 'title and prompt must be strings' };
  if (modelID === null) return { error: NO_MODEL };
  const when = whenOf(args, now);
  if (!when.ok) return { error: when.reason };
  // A time of the right form can still be refused here: at 19:00, a time of 18:00 with today's
  // date is a valid moment that has already passed.
  const created = scheduler.create({ sessionID, directory, modelID, title, prompt, when: when.value });
  return created.ok ? { output: confirmation(created.task, now) } : { error: created.reason };
}

function confirmation({ id, title, schedule, nextRunAt, expiresAt }: ScheduledTask, now: number): string {
  const next = describeMoment(nextRunAt ?? now, now);
  if (schedule.kind === 'once') return `Задача «${title}» поставлена: сработает ${next} (id ${id}).`;
  // Rounded to whole days, so an expiry that is 7 days less a few milliseconds away still reads as
  // 7.
  const days = Math.round(((expiresAt ?? now) - now) / DAY_MS);
  const lifetime = `${days} ${pluralRu(days, ['день', 'дня', 'дней'])}`;
  return `Регулярная задача «${title}» поставлена: ${describeSchedule(schedule, now)}, ближайший раз ${next} (id ${id}). Действует ${lifetime}, потом истекает.`;
}

/** When the model wants the task to run. Whether that is possible is for the scheduler to say. */
function whenOf(args: JsonObject, now: number): Result<TaskWhen> {
  const { inMinutes, time, cron, everyMinutes, date } = args;
  // Only undefined counts as absent, so a null beside a number makes two. A date alone makes none,
  // since it just says on which day `time` is meant.
  if ([inMinutes, time, cron, everyMinutes].filter((given) => given !== undefined).length !== 1) {
    return refusal('Give exactly one of inMinutes, time, cron or everyMinutes');
  }
  if (inMinutes !== undefined) {
    if (typeof inMinutes !== 'number') return refusal('inMinutes must be a number');
    return success({ kind: 'after', minutes: inMinutes });
  }
  if (everyMinutes !== undefined) {
    if (typeof everyMinutes !== 'number') return refusal('everyMinutes must be a number');
    return success({ kind: 'every', minutes: everyMinutes });
  }
  if (cron !== undefined) {
    if (typeof cron !== 'string') return refusal('cron must be a string');
    return success({ kind: 'cron', expression: cron });
  }
  // The three others are ruled out by now, so `time` is the one that was given.
  if (typeof time !== 'string') return refusal('time must be a string like 18:00');
  const at = atClock(now, time, typeof date === 'string' ? date : undefined);
  // Null may come from the clock or from the date, so the refusal names the form of both.
  return at === null ? refusal('time must be HH:MM and date YYYY-MM-DD') : success({ kind: 'at', at });
}
