/*
 * Turns the task list into JSON text and back, checking on the way in that the records have the
 * right shape. Reading goes from text to a plain object, then through the version check and the
 * schemas; writing puts the current version beside the records. Both work on text alone and leave
 * the disk to their caller.
 */
import { z } from 'zod';
import { jsonObjectIn } from '../../../../shared/json-object-in.ts';
import { TASK_STATUSES } from '../../../../shared/scheduled-task.ts';
import { parseCron } from '../schedule/parse-cron.ts';
import { type ScheduledTask, TASK_OUTCOMES } from '../scheduled-task.ts';

const TASKS_SCHEMA_VERSION = 2;

const text = z.string().min(1);
const moment = z.number();

/**
 * A cron expression that doesn't parse fails the whole record, whereas an everyMinutes of 0 or 2.5
 * is merely dropped.
 */
const scheduleSchema = z.discriminatedUnion('kind', [
  z.object({ kind: z.literal('once'), runAt: moment }),
  z.object({
    kind: z.literal('cron'),
    expression: text.refine((expression) => parseCron(expression).ok),
    everyMinutes: z.int().min(1).optional().catch(undefined),
  }),
]);

const runSchema = z.object({
  at: moment,
  outcome: z.enum(TASK_OUTCOMES),
  reason: z.string().optional().catch(undefined),
  late: z.literal(true).optional().catch(undefined),
});

/** The keys are written in this order. */
const taskSchema = z.object({
  id: text,
  sessionID: text,
  directory: text,
  modelID: text,
  title: text,
  prompt: text,
  schedule: scheduleSchema,
  status: z.enum(TASK_STATUSES),
  createdAt: moment,
  expiresAt: moment.nullable(),
  nextRunAt: moment.nullable(),
  lastRun: runSchema.nullable(),
  pausedFor: z.literal('sign-out').optional().catch(undefined),
});

const tasksSchema = z.array(taskSchema);

/** One damaged record makes the whole file unreadable: it is kept aside, and nothing of it is lost unseen. */
export function parseTasks(fileText: string): readonly ScheduledTask[] | 'unreadable' | 'newer' {
  const { schemaVersion, tasks } = jsonObjectIn(fileText) ?? {};
  if (typeof schemaVersion !== 'number' || !Array.isArray(tasks)) return 'unreadable';
  // Checked before the records: a version 3 file may hold shapes that these schemas reject, and
  // would then count as unreadable. Version 1 passes on to the same schemas.
  if (schemaVersion > TASKS_SCHEMA_VERSION) return 'newer';
  return tasksSchema.safeParse(tasks).data ?? 'unreadable';
}

export function serializeTasks(tasks: readonly ScheduledTask[]): string {
  return `${JSON.stringify({ schemaVersion: TASKS_SCHEMA_VERSION, tasks }, null, 2)}\n`;
}
