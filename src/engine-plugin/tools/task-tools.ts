/*
 * Defines the tools with which the model creates, lists and deletes scheduled tasks of a chat. The
 * definitions hold only wording and argument schemas; their execute functions all lead to one
 * shared function. It finds the chat behind the calling session, looks up the model, sends the
 * tool's name and arguments to the application and hands the output text back as it came.
 */
import type { JsonObject } from '../../contract/json-object.ts';
import { TASK_CREATE, TASK_DELETE, TASK_LIST } from '../../contract/tool-names.ts';
import { callRoute, type ToolHost } from '../calls/ask-application.ts';
import { chatOf, originOf } from '../engine-conversations.ts';
import type { SchemaBuilder, ToolContext, ToolDefinition } from '../engine-interface.ts';
import type { PluginSettings } from '../plugin-settings.ts';

/**
 * The two limits are only quoted here, not enforced. With maxActive 10 and lifetimeDays 7 the text
 * says "runs for 7 days" and "At most 10 active tasks".
 */
const createDescription = ({ maxActive, lifetimeDays }: PluginSettings['tasks']) =>
  [
    'Schedules a task for this chat, one-time or recurring: at the chosen moment Orvanta sends the prompt into this same chat as a new message, and you answer it as if the person had just written it.',
    'Use it when the person asks for something later or on a schedule: «напомни через 20 минут», «сделай в 18:00», «проверяй каждый час», «по будням в 9 присылай сводку».',
    'The task runs only while Orvanta is running on this computer.',
    'Give exactly one of inMinutes or time (one-time), or everyMinutes or cron (recurring).',
    `A recurring task runs for ${lifetimeDays} days, or until its first run if that comes later, and then expires; the shortest interval is one minute. At most ${maxActive} active tasks are allowed: at the limit the call is refused with a reason, which you explain to the person.`,
    'Each run of a recurring task asks for a one-line answer and no extra tools when nothing has changed, so say in the prompt what to check and what counts as a change.',
    'The prompt must make sense on its own, without this conversation.',
    "After the call tell the person, in their language, the task's title and when it runs, in the answer's wording.",
  ].join(' ');

const CREATE_FROM_SUBTASK =
  "A deferred task can only be created from the chat itself, not from a subtask. Ask the person's chat to create it.";

export function taskTools(z: SchemaBuilder, host: ToolHost, url: string): Record<string, ToolDefinition> {
  // Shared by inMinutes and everyMinutes, so 0, negative numbers and fractions fail in both. In
  // zod, describe returns a new schema, so the two descriptions do not overwrite each other.
  const minutes = z.number().int().min(1).optional();
  // Fixes the tool's name now and leaves the arguments and context to the engine, so the three
  // definitions differ only in the name they send.
  const run = (tool: string) => (args: JsonObject, context: ToolContext) => callTasks(host, url, tool, args, context);
  // The four ways to set the moment are all optional in the schema; that exactly one must be given
  // is said in the description.
  return {
    [TASK_CREATE]: {
      description: createDescription(host.settings.tasks),
      args: {
        title: z.string().describe("A short name of the task in the person's language, up to 80 characters."),
        prompt: z.string().describe('What to do when the task runs, written as a complete instruction.'),
        inMinutes: minutes.describe('Run this many whole minutes from now (at least 1).'),
        time: z
          .string()
          .optional()
          .describe(
            'A clock time on this computer in 24-hour form HH:MM. Without date it means today, or tomorrow when that time has passed.',
          ),
        date: z.string().optional().describe('With time: the calendar day in the form YYYY-MM-DD.'),
        everyMinutes: minutes.describe(
          'Recurring: every this many minutes, counted from the moment of creation (made at 13:23 with 5, it runs at 13:28, 13:33 and so on). Any whole number from 1; whole hours are 60, 120 and so on. For a fixed time of day or week use cron instead.',
        ),
        cron: z
          .string()
          .optional()
          .describe(
            'Recurring: a five-field schedule in this computer\'s local time (minute, hour, day of month, month, day of week), e.g. "0 9 * * 1-5" for weekdays at 9:00. Numbers, *, ranges, lists and steps such as */5 are allowed; day of week 0 or 7 is Sunday.',
          ),
      },
      execute: run(TASK_CREATE),
    },
    [TASK_LIST]: {
      description: 'List the deferred tasks of this chat with their ids, when each runs and its state.',
      args: {},
      execute: run(TASK_LIST),
    },
    [TASK_DELETE]: {
      description: 'Delete a deferred task of this chat by the id from the list, so it does not run.',
      args: { id: z.string().describe('The task id as shown by the list.') },
      execute: run(TASK_DELETE),
    },
  };
}

async function callTasks(host: ToolHost, url: string, tool: string, args: JsonObject, context: ToolContext) {
  const { directory, abort } = context;
  // For a call from a subtask this is the id of the chat, not of the calling session, so a list or
  // a deletion asked for there concerns the tasks of the chat.
  const sessionID = await chatOf(host.client, context.sessionID, abort);
  // Different ids mean that a subtask is calling. Only creation is refused, and the check stands
  // before callRoute so that a refused call sends nothing to the application.
  if (tool === TASK_CREATE && sessionID !== context.sessionID) throw new Error(CREATE_FROM_SUBTASK);
  // Takes the caller's own context, not the chat id found above.
  const { model } = await originOf(host.client, context);
  const { output } = await callRoute(host, { url, tool, body: { sessionID, directory, model, tool, args }, abort });
  return output;
}
